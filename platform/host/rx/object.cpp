#include "platform/host/rx/object.h"

#include "platform/common/command_line.h"
#include "platform/common/reset.h"
#include "platform/host/rx/host_classes.h"

#include <algorithm>
#include <cstdlib>
#include <cxxabi.h>
#include <unordered_map>

namespace {

struct TextHash : std::hash<std::string_view> {
    using is_transparent = void;
};
using ClassesByName = std::unordered_map<std::string, CxRxClass*, TextHash, std::equal_to<>>;

} // namespace

class ClassRegistry {
public:
    static ClassRegistry& all() {
        static ClassRegistry* const registry = new ClassRegistry; // outlives every static object that still asks
        return *registry;
    }

    CxRxClass* named(std::string_view name) {
        if (auto known = byName_.find(name); known != byName_.end()) return known->second;
        return byName_.emplace(name, new CxRxClass(std::string(name))).first->second;
    }

    CxRxClass* ofType(const std::type_info& type) {
        if (auto known = byType_.find(std::string_view(type.name())); known != byType_.end()) return known->second;
        return byType_.emplace(type.name(), named(typeKey(type))).first->second;
    }

    CxRxClass* add(const ClassRecord& record) {
        CxRxClass* entry = named(record.name);
        if (entry->registered_) {
            if (entry->record_.parent != record.parent || entry->record_.create != record.create)
                hostAbort("Class mismatch");
            return entry;
        }
        entry->parentName_ = record.parent;
        entry->dxfName_ = record.dxfName;
        entry->record_ = record;
        entry->record_.name = entry->name_;
        entry->record_.parent = entry->parentName_;
        entry->record_.dxfName = entry->dxfName_;
        entry->parent_ = record.parent.empty() ? nullptr : named(record.parent);
        entry->registered_ = true;
        entry->permanent_ = !isPlatformStarted();
        return entry;
    }

    std::vector<CxRxClass*> derivedFrom(const CxRxClass* base) const {
        std::vector<CxRxClass*> found;
        for (const auto& [name, entry] : byName_)
            if (entry->derivesFrom(base)) found.push_back(entry);
        std::ranges::sort(found, {}, &CxRxClass::name);
        return found;
    }

    static void remove(CxRxClass* entry) {
        entry->extensions_.clear();
        entry->registered_ = false;
        entry->record_ = {};
        entry->record_.name = entry->name_;
        entry->parent_ = nullptr;
    }

private:
    ClassRegistry() {
        for (const ClassRecord& record : hostClasses())
            add(record)->permanent_ = true;
        onPlatformReset([this] {
            for (auto& [name, entry] : byName_)
                if (entry->registered_ && !entry->permanent_) remove(entry);
        });
    }

    ClassesByName byName_, byType_; // byType_: by the compiler's name for the type
};

CxRxClass* CxRxObject::isA() const {
    CxRxClass* known = ClassRegistry::all().ofType(typeid(*this));
    return known->isRegistered() ? known : nullptr;
}

CxRxClass* registerClass(const ClassRecord& record) { return ClassRegistry::all().add(record); }

void unregisterClass(CxRxClass* descriptor) { ClassRegistry::remove(descriptor); }

CxRxClass* descriptorNamed(std::string_view name) { return ClassRegistry::all().named(name); }

CxRxClass* cxrxFindCxRxClass(std::string_view name) {
    CxRxClass* known = descriptorNamed(name);
    return known->isRegistered() ? known : nullptr;
}

std::vector<CxRxClass*> classesDerivedFrom(const CxRxClass* base) { return ClassRegistry::all().derivedFrom(base); }

std::string typeKey(const std::type_info& type) {
    std::unique_ptr<char, void (*)(void*)> readable(abi::__cxa_demangle(type.name(), nullptr, nullptr, nullptr),
                                                    std::free);
    std::string name = readable ? readable.get() : type.name();
    constexpr std::string_view unnamed = "(anonymous namespace)::";
    for (size_t at = name.find(unnamed); at != std::string::npos; at = name.find(unnamed))
        name.erase(at, unnamed.size());
    return name;
}

void CxRxClass::addX(const CxRxClass* protocol, std::unique_ptr<CxRxObject> extension) {
    extensions_.try_emplace(protocol, std::move(extension));
}

std::unique_ptr<CxRxObject> CxRxClass::delX(const CxRxClass* protocol) {
    auto node = extensions_.extract(protocol);
    return node ? std::move(node.mapped()) : nullptr;
}

CxRxObject* CxRxClass::extension(const CxRxClass* protocol) const {
    for (const CxRxClass* each = this; each; each = each->parent())
        if (auto own = each->extensions_.find(protocol); own != each->extensions_.end()) return own->second.get();
    return nullptr;
}
