#include "platform/host/rx/services.h"

#include "platform/common/reset.h"
#include "platform/host/rx/events.h"
#include "platform/host/rx/linker.h"

CxRxObject* CxRxDictionary::at(std::string_view name) const {
    const auto found = objects_.find(name);
    return found == objects_.end() ? nullptr : found->second;
}

void CxRxDictionary::put(std::string_view name, CxRxObject* object) {
    objects_.insert_or_assign(std::string(name), object);
}

void CxRxDictionary::remove(std::string_view name) {
    if (const auto found = objects_.find(name); found != objects_.end()) objects_.erase(found);
}

namespace {

/// All classes that are registered now.
class ClassDictionary : public CxRxDictionary {
public:
    CxRxObject* at(std::string_view name) const override { return cxrxFindCxRxClass(name); }
};

struct ServiceDictionary : CxRxDictionary {};

struct SystemRegistry : CxRxDictionary {
    SystemRegistry() {
        static ClassDictionary classes;
        put("ServiceDictionary", cxrxServiceDictionary());
        put("ClassDictionary", &classes);
        put("DynamicLinker", &CxRxDynamicLinker::host());
        put("CxRxEvent", &CxRxEvent::host());
    }
};

} // namespace

CxRxDictionary* cxrxSysRegistry() { return &globalState<SystemRegistry>(); }
CxRxDictionary* cxrxServiceDictionary() { return &globalState<ServiceDictionary>(); }
