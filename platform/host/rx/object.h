// Runtime classes: every object knows its class by the C++ class that it is, so classes declare nothing.
//
// A module registers its classes from a table of `ClassRecord`. Descriptors (`CxRxClass`) live as long as the process:
// registering a name again after its module went fills the same one, so a pointer that was kept stays good.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <typeinfo>
#include <vector>

class CxRxClass;

/// A text in a resource module; number -1: none.
struct ResourceText {
    int32_t number = -1;
    std::string_view module = "RvcRoadway130";
};

class CxRxObject {
public:
    virtual ~CxRxObject() = default;
    /// The class of the object, by its C++ class; null when that is not registered.
    CxRxClass* isA() const;
};

/// What the proxy of an object permits while its module is missing; kept and filed.
enum ProxyFlags : uint32_t {
    proxyErase = 1,
    proxyColor = 4,
    proxyLayer = 8,
    proxyLinetype = 16,
    proxyLinetypeScale = 32,
    proxyVisibility = 64,
    proxyCloning = 128,
    proxyLineweight = 256,
    proxyPlotStyle = 512,
};

/// One row of a class table.
struct ClassRecord {
    std::string_view name;         // that of the C++ class
    std::string_view parent;       // may stand in a later row
    std::string_view dxfName = {}; // drawing objects only
    uint16_t drawingVersion = 25;  // of the host, since which drawings may have such objects; kept for other modules
    uint32_t proxyFlags = 0;
    std::unique_ptr<CxRxObject> (*create)() = nullptr; // make<T>; null for a class that is never made by name
    ResourceText displayName = {}, description = {};
};

template <class T> std::unique_ptr<CxRxObject> make() { return std::make_unique<T>(); }

class CxRxClass : public CxRxObject {
public:
    const std::string& name() const { return name_; }
    /// The row by which the class is registered; all empty but the name while it is not.
    const ClassRecord& record() const { return record_; }
    bool isRegistered() const { return registered_; }
    /// The parent class; null when it is not registered.
    CxRxClass* parent() const { return parent_ && parent_->registered_ ? parent_ : nullptr; }
    /// Whether this is the other class or derives from it. Nothing derives from a class that is not registered.
    bool derivesFrom(const CxRxClass* other) const {
        for (const CxRxClass* each = this; each && each->registered_; each = each->parent_)
            if (each == other) return true;
        return false;
    }
    /// Makes an object of the class; null without a factory.
    std::unique_ptr<CxRxObject> create() const { return record_.create ? record_.create() : nullptr; }
    /// Counts the changes of its objects in drawings: while the number stays, all of them are as they were.
    uint64_t changeCount() const { return changeCount_; }

    /// Adds a protocol extension: one for each protocol; a second one is dropped.
    void addX(const CxRxClass* protocol, std::unique_ptr<CxRxObject> extension);
    std::unique_ptr<CxRxObject> delX(const CxRxClass* protocol);
    /// The extension for a protocol: that of this class, else of the nearest parent that has one.
    CxRxObject* extension(const CxRxClass* protocol) const;

private:
    friend class ClassRegistry;
    friend class ObjectKeeper;
    explicit CxRxClass(std::string name) : name_(std::move(name)) { record_.name = name_; }

    std::string name_, parentName_, dxfName_;
    ClassRecord record_;
    CxRxClass* parent_ = nullptr;
    bool registered_ = false, permanent_ = false;
    uint64_t changeCount_ = 0;
    std::map<const CxRxClass*, std::unique_ptr<CxRxObject>> extensions_;
};

/// Registers a class. The same record again answers the same class; a name that another record has taken ends in the
/// host's abort "Class mismatch".
CxRxClass* registerClass(const ClassRecord& record);
/// Unregisters a class when its module goes. Objects of the class must be gone.
void unregisterClass(CxRxClass* descriptor);
/// The class with exactly this name; null when nobody registered it, or its module went.
CxRxClass* cxrxFindCxRxClass(std::string_view name);

/// The registered classes that derive from this one, by name; the class itself included.
std::vector<CxRxClass*> classesDerivedFrom(const CxRxClass* base);

/// The name of a C++ class as class records have it, the same in every library of the process. An unnamed namespace
/// does not show in it.
std::string typeKey(const std::type_info& type);
template <class T> const std::string& typeKey() {
    static const std::string key = typeKey(typeid(T));
    return key;
}

/// The descriptor of this name, registered or not.
CxRxClass* descriptorNamed(std::string_view name);
template <class T> CxRxClass* descriptorOf() {
    static CxRxClass* const descriptor = descriptorNamed(typeKey<T>());
    return descriptor;
}

/// The class of T; null until it is registered.
template <class T> CxRxClass* desc() {
    CxRxClass* descriptor = descriptorOf<T>();
    return descriptor->isRegistered() ? descriptor : nullptr;
}
