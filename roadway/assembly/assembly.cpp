/*
 * Holds the settings of an assembly and keeps its structure and layout in step with its
 * subassemblies. Attribute requests either go to one of the subassemblies or end in the same
 * getters and setters that other callers use. Changes of subassemblies arrive in onRelated, which
 * marks the layouts as out of date from the first affected place. commandEnded then brings them up
 * to date, at the end of the running command if the work can be deferred, otherwise at once.
 */
#include "roadway/assembly/assembly.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/entities/land_entity.h"
#include "platform/entities/listing.h"
#include "platform/framework/relations.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "roadway/assembly/assembly_changes.h"
#include "roadway/assembly/assembly_run.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/assembly/attribute_ids.h"
#include "roadway/common/texts.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/drawing_inputs.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

// Constructor and destructor are defined here, where AssemblyRun is a complete type. The
// unique_ptr to the run needs that to delete it.
RvcImpAssembly::RvcImpAssembly() = default;
RvcImpAssembly::~RvcImpAssembly() = default;

// Null if there is no entity, so callers in this class test the result before they use it.
RvcDbAssembly* RvcImpAssembly::assembly() const { return static_cast<RvcDbAssembly*>(entity()); }

// ---- Display

namespace {

// Written first into the undo record by setDrawable, and read first by applyPartialUndo.
constexpr int32_t drawableChange = 1; // the only change with a record of its own

} // namespace

CxDbObjectId RvcDbAssembly::styleId() const {
    assertReadEnabled();
    return imp().styleId;
}

Crvx::ErrorStatus RvcDbAssembly::setStyleId(CxDbObjectId style) { return storeStyle(*this, imp().styleId, style); }

CxDbObjectId RvcDbAssembly::getCodeSetStyleId() const {
    assertReadEnabled();
    return imp().codeSetStyleId;
}

Crvx::ErrorStatus RvcDbAssembly::setCodeSetStyleId(CxDbObjectId style) {
    return storeStyle(*this, imp().codeSetStyleId, style);
}

bool RvcDbAssembly::isCodeVisible(ElementKind kind, std::string_view code) const {
    assertReadEnabled();
    return imp().codeSwitches.isOn(kind, code);
}

void RvcDbAssembly::setCodeVisible(ElementKind kind, std::string_view code, bool visible) {
    // An unchanged switch ends here, before write access is needed.
    if (isCodeVisible(kind, code) == visible) return;
    assertWriteEnabled();
    imp().codeSwitches.set(kind, code, visible);
}

AssemblyType RvcDbAssembly::assemblyType() const {
    assertReadEnabled();
    return imp().type;
}

void RvcDbAssembly::setAssemblyType(AssemblyType type) {
    if (assemblyType() == type) return;
    assertWriteEnabled();
    // The change is announced even though no subassembly has changed, because the type alone
    // alters the drawing.
    changed(Change::geometry, AssemblyChange::drawsOtherwise); // it decides on how the assembly leans with its road
    imp().type = type;
}

bool RvcDbAssembly::isDrawable() const {
    assertReadEnabled();
    return imp().drawable;
}

// Writes a small undo record of its own with the change code and the old value, in the order in
// which applyPartialUndo reads them. The record has to be written before the new value is stored,
// or undo would find the new one. If no record is to be had, the switch still changes.
void RvcDbAssembly::setDrawable(bool drawable) {
    if (isDrawable() == drawable) return;
    assertWriteEnabled(false);
    if (UndoRecord record = undoRecord(desc<RvcDbAssembly>())) {
        record.file().value(drawableChange);
        record.file().value(imp().drawable);
    }
    changed(Change::state);
    recordGraphicsModified();
    imp().drawable = drawable;
}

// Takes back what setDrawable recorded. After a change from true to false the record holds 1 and
// true, so this ends in setDrawable(true). That call records the value it replaces in its turn.
// Records meant for another class go to the base class, and unknown codes are refused before any
// more is read.
Crvx::ErrorStatus RvcDbAssembly::applyPartialUndo(FieldList& file, CxRxClass* addressee) {
    if (addressee != desc<RvcDbAssembly>()) return RvcDbBridgeImpl::applyPartialUndo(file, addressee);
    int32_t code = 0;
    bool old = false;
    file.value(code);
    if (code != drawableChange) return Crvx::eNotImplemented;
    file.value(old);
    // If reading failed, the switch is left alone and the caller gets the status of the file.
    if (file) setDrawable(old);
    return file.status();
}

bool RvcDbAssembly::isRotatedForDisplay() const {
    assertReadEnabled();
    return imp().rotatedForDisplay;
}

void RvcDbAssembly::setRotatedForDisplay(bool rotated) {
    assertWriteEnabled(false);
    imp().rotatedForDisplay = rotated;
}

bool RvcDbAssembly::insertionGripMovesBaseline() const {
    assertReadEnabled();
    return imp().insertionGripMovesBaseline;
}

void RvcDbAssembly::setInsertionGripMovesBaseline(bool on) {
    if (insertionGripMovesBaseline() == on) return;
    assertWriteEnabled(false);
    imp().insertionGripMovesBaseline = on;
}

// Finds what was drawn under a marker; null if the marker is not one of the assembly's own.
const AssemblyMarker* RvcDbAssembly::baselineAtGsMarker(int64_t marker) const {
    assertReadEnabled();
    return imp().markers.find(marker);
}

Crvx::ErrorStatus RvcImpAssembly::objectsAt(int64_t marker, const CxRxClass* ofClass, CxDbObjectIdArray& found) const {
    const Crvx::ErrorStatus status = RvcImpGeo::objectsAt(marker, ofClass, found);
    // The base class not knowing a style for the marker is no reason to stop, since the marker may
    // belong to a piece that the assembly drew itself.
    if (status && status != Crvx::eNoStyleAtMarker) return status;
    const AssemblyMarker* drawn = assembly() ? assembly()->baselineAtGsMarker(marker) : nullptr;
    const auto style = open<RvcDbAssemblyStyle>(styleId, Access::read);
    // The id stays null if the marker is unknown or the style does not open. If addStyle then
    // finds nothing to add, the status of the base class is the answer.
    const CxDbObjectId piece = drawn && style ? style->markerStyle(drawn->kind) : CxDbObjectId();
    return addStyle(piece, ofClass, found) ? Crvx::eOk : status;
}

// ---- Attributes

bool RvcDbAssembly::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    // The context decides whom the question is about. If it names a subassembly of this assembly,
    // that one answers, even for ids that the assembly knows itself.
    if (!context.object.isNull() && getSubassemblyEntry(context.object))
        return getSubassemblyAttribute(attribute, context);
    switch (attribute.id()) {
    case attr::assemblyStyle: return attribute.set(styleId()) == Crvx::eOk;
    case attr::codeSetStyle: return attribute.set(getCodeSetStyleId()) == Crvx::eOk;
    case attr::codeSetStyleName: return attribute.set(nameOf(getCodeSetStyleId())) == Crvx::eOk;
    case attr::assemblyType: return attribute.set(static_cast<int32_t>(assemblyType())) == Crvx::eOk;
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

bool RvcDbAssembly::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    // The same rule as in getAttribute, so that a value is written to the object it was read from.
    if (!context.object.isNull() && getSubassemblyEntry(context.object))
        return setSubassemblyAttribute(attribute, context);
    // Null for attributes that hold no object id. Only the two cases that set a style by id use
    // it.
    const CxDbObjectId object = attribute.get<CxDbObjectId>().value_or(CxDbObjectId());
    switch (attribute.id()) {
    case attr::name: {
        // The name that is stored may differ from the given one, as it is made unique first. If no
        // unique name can be made, the attribute is refused.
        const auto unique = makeUniqueName(nameText(attribute.get<NameHandle>().value_or(NameHandle{})));
        return unique && RvcDbBridgeImpl::setAttribute({attr::name, nameHandle(*unique)}, context);
    }
    case attr::assemblyStyle: return setStyleId(object) == Crvx::eOk;
    case attr::codeSetStyle: return setCodeSetStyleId(object) == Crvx::eOk;
    case attr::codeSetStyleName:
        return setCodeSetStyleId(findStyle(styles::codeSet, attribute.get<std::string>().value_or(""), database())) ==
               Crvx::eOk;
    case attr::assemblyType: {
        const int32_t type = attribute.get<int32_t>().value_or(0);
        // Accepts the values from undividedCrowned to railway. A type added outside these two has
        // to widen the check, or it cannot be set through attributes.
        if (type < int32_t(AssemblyType::undividedCrowned) || type > int32_t(AssemblyType::railway)) return false;
        setAssemblyType(static_cast<AssemblyType>(type));
        return true;
    }
    }
    return RvcDbBridgeImpl::setAttribute(attribute, context);
}

void RvcDbAssembly::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcDbBridgeImpl::listAttributeIds(ids);
    ids.insert(ids.end(), {attr::nextNumber, attr::parentAttributes, attr::assemblyStyle, attr::codeSetStyle});
}

// ---- Changes of subassemblies

void RvcDbAssembly::onRelated(const RelatedChange& change) {
    RvcDbBridgeImpl::onRelated(change);
    const auto* subassembly = dynamic_cast<const RvcDbSubassembly*>(&change.source);
    // Called before the early return below, so the drawing inputs are noted even while ids are in
    // flux. A later change is then compared with the right state.
    const bool drawsOtherwise = subassembly && noteDrawingInputs(subassembly->imp());
    const bool idsAreInFlux = isCxDbObjectIdsInFlux() || change.source.isCxDbObjectIdsInFlux();
    // While ids are in flux, neither the structure nor the layouts are touched, since both are
    // found by id.
    if (!subassembly || idsAreInFlux) return;

    if (change.kind == RelatedChange::Kind::erased) {
        // A command that was given both may erase the assembly next, which is to come back as it was.
        const bool mayGoToo = CommandScope::worksOn(objectId()) && CommandScope::defer(objectId());
        if (mayGoToo || !dropErasedSubassemblies()) return;
    } else if (!drawsOtherwise || hasChange(change.what, Change::drawnAnew)) {
        return;
    }
    const CxDbObjectIdArray ids = getSubassemblyIdsByGroup();
    const auto place = std::ranges::find(ids, subassembly->objectId());
    // With A, B and C in the list, a change of B makes the layouts out of date from place 1. A
    // subassembly that was just dropped is no longer in the list, so the start is place 0.
    outdateLayouts(place == ids.end() ? 0 : place - ids.begin());
    changed(Change::geometry, AssemblyChange::drawsOtherwise);
    // With no command to wait for, the layouts are brought up to date right away. The name is
    // empty because commandEnded does not use it.
    if (!CommandScope::defer(objectId())) commandEnded({});
}

// Removes the erased subassemblies from a copy of the structure, and stores the copy only if it
// differs. They must be opened with acceptErased, because their data is still needed to remove
// them properly. False means that nothing was dropped, either because none was erased or because
// there is no write access.
bool RvcDbAssembly::dropErasedSubassemblies() {
    RvcAssemblyData structure = getAssemblyData();
    for (const CxDbObjectId id : structure.getSubassemblyIds())
        if (const auto erased = open<RvcDbSubassembly>(id, Access::read, {.acceptErased = true});
            erased && erased->isErased())
            structure.removeSubassembly(id, &erased->subassemblyData());
    const WriteAccess access(*this);
    if (!access || structure == getAssemblyData()) return false;
    setAssemblyData(structure);
    return true;
}

// Works on the ids still in the structure, which is why onRelated puts off dropping erased
// subassemblies when the same command may erase the assembly too. Once dropped, they could not be
// found here.
Crvx::ErrorStatus RvcImpAssembly::erased(bool erasing) {
    // What the same command has erased before goes with the assembly, and is to come back with it.
    if (erasing)
        for (const CxDbObjectId id : structure.getSubassemblyIds())
            if (const auto subassembly = open<RvcDbSubassembly>(id, Access::write, {.acceptErased = true}))
                subassembly->erase(false);
    return RvcImpGeo::erased(erasing);
}

// Does what onRelated has put off: first the erased subassemblies go, then the layouts follow, so
// that none is made for a subassembly that is gone. False means that write access was refused; the
// layouts then stay marked as out of date.
bool RvcDbAssembly::commandEnded(std::string_view) {
    dropErasedSubassemblies();
    if (!isLayoutOutOfDate()) return true;
    const WriteAccess access(*this);
    if (!access) return false;
    assertWriteEnabled();
    // The place is certain to be set here, as the check above returns when no layout is out of
    // date.
    updateLayoutsFrom(*outdatedFrom_);
    return true;
}

// ---- Host

Crvx::ErrorStatus RvcDbAssembly::subClose() {
    // The run that applyAtStation keeps between stations lasts no longer than the assembly is
    // open. The next opening starts with a new one.
    imp().endRun();
    return RvcDbBridgeImpl::subClose();
}

Crvx::ErrorStatus RvcDbAssembly::subGetClassID(Guid& id) const { return automationClassId({1004}, id); }

void RvcImpAssembly::list() const {
    if (!assembly()) return;
    listLine(listed::name, assembly()->name());
    listLine(listed::description, assembly()->description());
    listLine(listed::style, nameOf(styleId));
    listLine(listed::codeSetStyle, nameOf(codeSetStyleId));
}
