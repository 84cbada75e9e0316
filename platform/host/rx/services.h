// Services and dictionaries of the running host.
#pragma once

#include "platform/host/rx/object.h"

/// An object that modules offer to each other by name.
class CxRxService : public CxRxObject {
public:
    /// Counts only: nothing is freed at 0.
    void addDependency() { ++dependencies_; }
    void removeDependency() { --dependencies_; }
    int dependencies() const { return dependencies_; }

private:
    int dependencies_ = 0;
};

/// Names to objects that belong to others.
class CxRxDictionary : public CxRxObject {
public:
    /// Null when absent.
    virtual CxRxObject* at(std::string_view name) const;
    void put(std::string_view name, CxRxObject* object);
    void remove(std::string_view name);

private:
    std::map<std::string, CxRxObject*, std::less<>> objects_;
};

/// "ServiceDictionary", "ClassDictionary", "DynamicLinker" and "CxRxEvent" are there from the start.
CxRxDictionary* cxrxSysRegistry();
CxRxDictionary* cxrxServiceDictionary();

/// What stands under the name of T in the service dictionary, else in the system registry; null when missing.
template <class T> T* service() {
    CxRxObject* found = cxrxServiceDictionary()->at(typeKey<T>());
    return dynamic_cast<T*>(found ? found : cxrxSysRegistry()->at(typeKey<T>()));
}
