/*
 * Keeps a process-wide list of application parts and installs or uninstalls those of a given name.
 * Parts enter the list when constructed and leave it when destroyed, so a part must exist before
 * its application is announced. Separately, drag scopes share one depth counter, and only the
 * outermost tells the reactors.
 */
#include "platform/services/application_parts.h"

#include "platform/common/reset.h"

namespace {

/// All parts of applications, in the order of their making. Static objects of modules come and go, so the list must
/// outlive all of them.
std::vector<ApplicationPart*>& parts() {
    // Never deleted: an ordinary static vector could be destroyed at exit before static parts that
    // still erase themselves from it.
    static auto* all = new std::vector<ApplicationPart*>;
    return *all;
}

std::vector<ApplicationPart*> partsOf(std::string_view application) {
    std::vector<ApplicationPart*> found;
    std::ranges::copy_if(parts(), std::back_inserter(found),
                         [&](const ApplicationPart* part) { return part->application() == application; });
    return found;
}

struct Drags {
    int depth = 0;
};

void tellReactors(void (RvcEdInputContextReactor::*what)()) {
    const std::vector<TesAppDbx*> applications = startedApplications();
    for (const TesAppDbx* application : applications)
        if (auto* reactor = application->inputContextReactor()) (reactor->*what)();
}

} // namespace

DragScope::DragScope() {
    if (globalState<Drags>().depth++ == 0) tellReactors(&RvcEdInputContextReactor::beginDragSequence);
}

DragScope::~DragScope() {
    if (--globalState<Drags>().depth == 0) tellReactors(&RvcEdInputContextReactor::endDragSequence);
}

ApplicationPart::ApplicationPart(std::string_view application) : application_(application) { parts().push_back(this); }

ApplicationPart::~ApplicationPart() { std::erase(parts(), this); }

void announceApplication(std::string_view name) {
    // Walks a copy, so an install() that makes further parts does not upset the loop.
    for (ApplicationPart* part : partsOf(name))
        part->install();
}

void withdrawApplication(std::string_view name) {
    const std::vector<ApplicationPart*> installed = partsOf(name);
    for (auto part = installed.rbegin(); part != installed.rend(); ++part)
        (*part)->uninstall();
}
