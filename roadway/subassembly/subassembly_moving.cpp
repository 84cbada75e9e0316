// Moving and copying subassemblies.
//
// One that hangs from an assembly moves within it: its entry there has a shift. What a copying command does with the
// new copies concerns their own location only.
#include "platform/framework/subentity_services.h"
#include "platform/host/db/clone.h"
#include "platform/host/rx/services.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

/// Whether a command places copies; so it is without a command.
bool placesCopies(std::string_view command) {
    constexpr std::string_view commands[] = {
        "", "INSERT", "COPY", "BLOCK", "EXPLODE", "RVCCREATEASSEMBLYTOOL", "PASTECLIP", "PASTEBLOCK", "PASTEORIG"};
    return std::ranges::count(commands, command);
}

/// Whether parts of the assembly are selected and move by themselves.
bool hasSelectedParts(CxDbObjectId assembly) {
    auto* services = service<RvcSubEntServices>();
    return services && services->selection(assembly, false);
}

} // namespace

Crvx::ErrorStatus RvcDbSubassembly::subTransformBy(const CxGeMatrix3d& transform) {
    if (!assemblyId().isNull() && CommandScope::worksOn(assemblyId())) return Crvx::eOk; // it moves along
    assertWriteEnabled();
    const CxGeVector3d offset = transform.getCoordSystem().origin - CxGePoint3d();
    if (placesCopies(CommandScope::name()))
        imp().storedLocation = location() + offset;
    else
        imp().moveBy(offset, hasSelectedParts(assemblyId()));
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::subGetGripPoints(const GripRequest&, std::vector<Grip>& grips) const {
    if (!appendLabelGrips(grips)) grips.push_back({location(), nullptr});
    return Crvx::eOk;
}

Crvx::ErrorStatus RvcDbSubassembly::subMoveGripPointsAt(std::span<const Grip> grips, const CxGeVector3d& offset) {
    if (grips.empty() || offset.isZero()) return Crvx::eOk;
    if (!dragLabels(grips, offset)) {
        assertWriteEnabled();
        imp().moveBy(offset, false);
    }
    return Crvx::eOk;
}

Opened<CxDbObject> RvcDbSubassembly::subDeepClone(CxDbObjectId owner, IdMap& ids, bool primary) {
    Opened<CxDbObject> made = RvcDbBridgeImpl::subDeepClone(owner, ids, primary);
    auto* clone = dynamic_cast<RvcDbSubassembly*>(made.get());
    if (!clone) return made;
    const bool mayStandAlone = ids.context == CloneContext::copy || ids.context == CloneContext::object;
    if ((mayStandAlone || ids.from != ids.to) && !ids.covers(assemblyId())) clone->detachFromAssembly();
    if (clone->assemblyId().isNull()) clone->imp().storedLocation = location();
    clone->setSubassemblyName(clone->subassemblyName());
    return made;
}
