// Services and dictionaries of the running host.
#pragma once

#include "platform/host/rx/object.h"

/// An object that modules offer to each other by name.
class CxRxService : public CxRxObject {
public:
    /// Counts who uses the service: nothing is freed at 0.
    void addDependency() { ++dependencies_; }
    void removeDependency() { --dependencies_; }
    int dependencies() const { return dependencies_; }

private:
    int dependencies_ = 0;
};

/// Leads from names to objects that belong to others.
class CxRxDictionary : public CxRxObject {
public:
    /// The object with this name; null when absent.
    virtual CxRxObject* at(std::string_view name) const;
    void put(std::string_view name, CxRxObject* object);
    void remove(std::string_view name);

private:
    std::map<std::string, CxRxObject*, std::less<>> objects_;
};

/// The root of all names: "ServiceDictionary", "ClassDictionary", "DynamicLinker" and "CxRxEvent" from the start.
CxRxDictionary* cxrxSysRegistry();
CxRxDictionary* cxrxServiceDictionary();

/// What stands under the name of T in the service dictionary, else in the system registry; null when missing.
template <class T> T* service() {
    CxRxObject* found = cxrxServiceDictionary()->at(typeKey<T>());
    return dynamic_cast<T*>(found ? found : cxrxSysRegistry()->at(typeKey<T>()));
}
