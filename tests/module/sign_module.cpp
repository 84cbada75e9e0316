// A module with one class and one service.
#include "platform/host/db/database.h"
#include "platform/host/db/entity.h"
#include "platform/host/rx/linker.h"

#include <cstdlib>

namespace {

class ModuleSign : public CxDbEntity {
public:
    std::string text = "Halt";
    void fields(FieldList& file) override {
        CxDbEntity::fields(file);
        file.value(text);
    }
};

/// Counts the drawing messages that came as they should.
class MessageLog : public CxRxService {};

MessageLog* messages = nullptr;

} // namespace

extern "C" int32_t cxrxGetApiVersion() { return std::getenv("SIGN_MODULE_VERSION") ? 0 : hostApiVersion; }

extern "C" int32_t cxrxEntryPoint(int32_t message, void* packet) {
    switch (static_cast<HostMessage>(message)) {
    case HostMessage::load: registerClass({"ModuleSign", "CxDbEntity", "MODULE_SIGN", 25, 0, make<ModuleSign>}); break;
    case HostMessage::startServices:
        if (std::getenv("SIGN_MODULE_FAILS")) return Crvx::eMissingRecord;
        messages = new MessageLog;
        CxRxDynamicLinker::host().registerService("MessageLog", messages);
        break;
    case HostMessage::drawingRead:
    case HostMessage::drawingClosing:
        if (packet == CxDbDatabase::working()) messages->addDependency();
        break;
    case HostMessage::stopServices:
        cxrxServiceDictionary()->remove("MessageLog");
        delete messages;
        break;
    case HostMessage::unload: unregisterClass(desc<ModuleSign>()); break;
    case HostMessage::install: break;
    }
    return 0;
}
