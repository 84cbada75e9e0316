/*
 * Passes the host's messages on to the steps that a module overrides, and does the common work
 * around them. Loading brings in the prerequisites and registers classes before onLoad; unloading
 * calls onUnload first, then removes the classes. An application is listed as started from a
 * successful startServices until stop. While a drawing is read or closed, a StepScope keeps it in
 * a shared set that isInitialising and isClosing look into. The default steps do nothing, and
 * those with a status report eOk.
 */
#include "platform/framework/application.h"

#include "platform/common/reset.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/entity.h"

#include <ranges>
#include <set>

namespace {

struct StartedApplications : std::vector<TesAppDbx*> {};

/// Drawings for which a step of the modules runs.
template <HostMessage step> struct DrawingsIn : std::multiset<const CxDbDatabase*> {};

// Keeps the drawing listed until the scope ends, also by an exception. The set may hold one
// drawing several times, and each scope erases its own entry, so that an inner scope does not end
// an outer one.
template <HostMessage step> class StepScope {
public:
    explicit StepScope(const CxDbDatabase& drawing) : place_(drawings().insert(&drawing)) {}
    ~StepScope() { drawings().erase(place_); }
    StepScope(const StepScope&) = delete;
    StepScope& operator=(const StepScope&) = delete;

private:
    static auto& drawings() { return globalState<DrawingsIn<step>>(); }
    std::multiset<const CxDbDatabase*>::iterator place_;
};

} // namespace

std::string displayName(const CxRxClass* objects) {
    std::string text = resourceText(objects->record().displayName);
    return text.empty() ? objects->name() : text;
}

const std::vector<TesAppDbx*>& startedApplications() { return globalState<StartedApplications>(); }

int32_t TesAppDbx::dispatch(HostMessage message, void* packet) {
    // Only the two drawing messages use the packet; for the others it is never dereferenced.
    auto* drawing = static_cast<CxDbDatabase*>(packet);
    switch (message) {
    case HostMessage::load: return load();
    case HostMessage::install: return registerDisplayRepresentations();
    case HostMessage::startServices: return start();
    case HostMessage::drawingRead: initialise(*drawing); return Crvx::eOk;
    case HostMessage::drawingClosing: {
        const StepScope<HostMessage::drawingClosing> step(*drawing);
        return onDrawingUnload();
    }
    case HostMessage::stopServices: return stop();
    case HostMessage::unload: return unload();
    }
    return Crvx::eNotImplemented;
}

Crvx::ErrorStatus TesAppDbx::load() {
    std::vector<std::string> prerequisites;
    prerequisiteModules(prerequisites);
    // A status other than zero is an error: loading stops before any class of this module is
    // registered.
    for (const std::string& module : prerequisites)
        if (const auto status = CxRxDynamicLinker::host().load(module)) return status;
    for (const ClassRecord& record : classes())
        registerClass(record);
    return onLoad();
}

Crvx::ErrorStatus TesAppDbx::start() {
    const auto status = startServices();
    if (status == Crvx::eOk) globalState<StartedApplications>().push_back(this);
    return status;
}

Crvx::ErrorStatus TesAppDbx::stop() {
    // It leaves the list before its services stop, so that nobody finds it there half stopped.
    std::erase(globalState<StartedApplications>(), this);
    return stopServices();
}

void TesAppDbx::initialise(CxDbDatabase& drawing) {
    const StepScope<HostMessage::drawingRead> step(drawing);
    CxDbObjectIdArray touched;
    initDatabase(&drawing, touched);
    // initDatabase reports what it touched; ids that do not open as an entity are skipped.
    for (const CxDbObjectId id : touched)
        if (auto entity = open<CxDbEntity>(id, Access::read)) entity->recordGraphicsModified();
}

Crvx::ErrorStatus TesAppDbx::unload() {
    const auto status = onUnload();
    // The reverse order removes a class before those listed ahead of it, such as its base. A class
    // that is not found registered is skipped.
    for (const ClassRecord& record : classes() | std::views::reverse)
        if (CxRxClass* registered = cxrxFindCxRxClass(record.name)) unregisterClass(registered);
    return status;
}

bool TesAppDbx::isInitialising(const CxDbDatabase& drawing) {
    return globalState<DrawingsIn<HostMessage::drawingRead>>().contains(&drawing);
}

bool TesAppDbx::isClosing(const CxDbDatabase& drawing) {
    return globalState<DrawingsIn<HostMessage::drawingClosing>>().contains(&drawing);
}

void TesAppDbx::prerequisiteModules(std::vector<std::string>&) {}
std::span<const ClassRecord> TesAppDbx::classes() const { return {}; }
Crvx::ErrorStatus TesAppDbx::onLoad() { return Crvx::eOk; }
Crvx::ErrorStatus TesAppDbx::registerDisplayRepresentations() { return Crvx::eOk; }
Crvx::ErrorStatus TesAppDbx::startServices() { return Crvx::eOk; }
void TesAppDbx::initDatabase(CxDbDatabase*, CxDbObjectIdArray&) {}
Crvx::ErrorStatus TesAppDbx::onDrawingUnload() { return Crvx::eOk; }
Crvx::ErrorStatus TesAppDbx::stopServices() { return Crvx::eOk; }
Crvx::ErrorStatus TesAppDbx::onUnload() { return Crvx::eOk; }
std::string TesAppDbx::localizedTitle() const { return name_; }
RvcEdInputContextReactor* TesAppDbx::inputContextReactor() const { return nullptr; }
