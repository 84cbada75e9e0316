#include "tests/days/judge.h"

#include "platform/common/command_line.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/database.h"
#include "platform/settings/name_templates.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/session.h"

#include <set>
#include <stdexcept>

std::unique_ptr<CxDbDatabase> throughFile(CxDbDatabase& drawing) {
    std::string bytes;
    auto copy = std::make_unique<CxDbDatabase>();
    if (drawing.writeBytes(bytes) || copy->readBytes(std::move(bytes)))
        throw std::runtime_error("The drawing cannot be saved and opened.");
    return copy;
}

namespace {

/// Opens the section editor of a copy where that of the drawing stands: files do not have it.
void followEditor(CxDbDatabase& drawing, CxDbDatabase& copy) {
    const auto editor = open<RvcCSVEditorData>(RvcCSVEditorData::find(&drawing), Access::read);
    if (!editor || editor->editedObjectId().isNull()) return;
    const CxDbObjectId id = openSectionEditor(copy.getCxDbObjectId(editor->editedObjectId().handle()));
    const auto ofCopy = open<RvcCSVEditorData>(id, Access::write);
    if (!ofCopy) return;
    ofCopy->setBaseline(editor->state().baselineIndex, editor->state().offsetBaselineName);
    ofCopy->moveToStation(editor->state().currentStation);
    RvcCSVEditorState state = ofCopy->state();
    state.watchedObjectId = copy.getCxDbObjectId(editor->state().watchedObjectId.handle());
    ofCopy->setState(std::move(state));
}

/// The corridors that are out of date, or have a surface that waits for its user, and those that are built from them.
std::set<CxDbHandle> outOfDate(CxDbDatabase& drawing) {
    CxDbObjectIdArray old;
    for (const CxDbObjectId id : RvcDbCorridor::getAllCorridorIds(&drawing))
        if (open<RvcDbCorridor>(id, Access::read)->isOutOfDate()) old.push_back(id);
    for (const CxDbObjectId id : objectsOf<RvcDbSurfaceTin>(&drawing)) {
        const auto surface = open<RvcDbSurfaceTin>(id, Access::read);
        const auto* source = surface->corridorSource();
        if (source && !surface->autoRebuild() && surface->isOutOfDate()) old.push_back(source->corridor);
    }
    if (old.empty()) return {};
    std::set<CxDbHandle> all;
    for (const CxDbObjectId id : buildRebuildDependencyGraph(drawing).dependents(old, {desc<RvcDbCorridor>()}))
        all.insert(id.handle());
    for (const CxDbObjectId id : old)
        all.insert(id.handle());
    return all;
}

std::string namesOf(const std::set<CxDbHandle>& corridors, CxDbDatabase& drawing) {
    std::string names;
    for (const CxDbHandle each : corridors)
        names += (names.empty() ? "" : ", ") + nameOf(drawing.getCxDbObjectId(each));
    return names.empty() ? "none" : names;
}

/// What an audit prints about the errors in a drawing; "" when it finds none.
std::string auditErrors(CxDbDatabase& drawing) {
    const PrintCapture printed;
    CxDbAuditInfo audit;
    return auditDrawing(drawing, audit) ? printed.text() + "    " + std::to_string(audit.found()) + " in all\n" : "";
}

Sight afterForcedRebuild(CxDbDatabase& drawing, CxDbDatabase& copy) {
    const WorkingDatabase working(&copy);
    {
        const CommandScope command(copy, "REBUILD");
        if (!rebuildCorridorsInDependencyOrder(copy, true))
            throw std::runtime_error("Corridors are built from each other in a circle.");
    }
    followEditor(drawing, copy);
    return lookAtRebuilt(copy);
}

} // namespace

Sight lookAtRebuilt(CxDbDatabase& drawing) {
    Sight rebuilt = lookAt(drawing);
    const std::set<CxDbHandle> notBuilt = outOfDate(drawing); // their code is away, or something else is missing
    for (auto& [name, thing] : rebuilt)
        thing.isLeftOver |= thing.corridor == CxDbHandle() ? !notBuilt.empty() : notBuilt.contains(thing.corridor);
    return rebuilt;
}

std::string Judge::judge(CxDbDatabase& drawing, std::optional<size_t> back, bool reads) {
    if (const std::string wrong = screen_.refresh(drawing); !wrong.empty())
        return "The screen still shows what was there before:\n" + wrong;
    const auto copy = throughFile(drawing);
    const std::set<CxDbHandle> old = outOfDate(drawing);
    Moment now{lookAt(drawing), {}};
    const auto isUpToDate = [&](const SeenThing& thing) {
        return thing.corridor == CxDbHandle() ? old.empty() : !old.contains(thing.corridor);
    };
    const auto isInFiles = [&](const SeenThing& thing) {
        return !thing.isOfEditor && (thing.isEntered || isUpToDate(thing));
    };
    if (const std::string wrong = differences(now.now, lookAt(*copy), isInFiles); !wrong.empty())
        return "Saved and opened it is another one:\n" + wrong;
    const Sight read = reads ? readingOf(drawing) : Sight();
    const auto isReadInFiles = [&](const SeenThing& thing) { return !thing.isOfEditor && isUpToDate(thing); };
    if (const std::string wrong = reads ? differences(read, readingOf(*copy), isReadInFiles) : ""; !wrong.empty())
        return "Saved and opened it reads otherwise:\n" + wrong;
    if (old != outOfDate(*copy))
        return "Saved and opened " + namesOf(outOfDate(*copy), *copy) + " are out of date, in place of " +
               namesOf(old, drawing) + ".\n";

    if (const std::string errors = auditErrors(*copy); !errors.empty()) return "The audit finds errors:\n" + errors;

    now.rebuilt = afterForcedRebuild(drawing, *copy);
    if (const std::string wrong = differences(now.rebuilt, now.now, isUpToDate); !wrong.empty())
        return "It says that it is up to date, but is not what a forced rebuild gives:\n" + wrong;
    if (const std::string wrong = reads ? differences(readingOf(*copy), read, isUpToDate) : ""; !wrong.empty())
        return "It says that it is up to date, but reads otherwise after a forced rebuild:\n" + wrong;

    if (const auto before = back ? past_.find(*back) : past_.end(); before != past_.end()) {
        const auto isEntered = [](const SeenThing& thing) { return thing.isEntered; };
        if (const std::string wrong = differences(before->second.now, now.now, isEntered); !wrong.empty())
            return "It is not the drawing that it was here before:\n" + wrong;
        // Baselines that a rebuild lays out for junctions count as entered, and have other GUIDs each time.
        // The section editor goes back to where its user left it as soon as its road is built, but not that of a copy.
        const auto isMade = [&](const SeenThing& thing) {
            return !thing.isEntered && !thing.isLeftOver && !(thing.isOfEditor && !isUpToDate(thing));
        };
        if (const std::string wrong = differences(before->second.rebuilt, now.rebuilt, isMade); !wrong.empty())
            return "A forced rebuild gives something else than it did here before:\n" + wrong;
    }
    const size_t done = drawing.undo().undoCount();
    if (drawing.undo().redoCount() == 0) past_.erase(past_.upper_bound(done), past_.end());
    past_.insert_or_assign(done, std::move(now));
    return "";
}

void Judge::lookAway(CxDbDatabase& drawing) {
    if (drawing.undo().redoCount() == 0) past_.erase(past_.lower_bound(drawing.undo().undoCount()), past_.end());
}
