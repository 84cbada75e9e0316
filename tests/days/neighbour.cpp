#include "tests/days/neighbour.h"

#include "platform/entities/references.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/attached_drawing.h"
#include "platform/host/db/block_reference.h"
#include "platform/profiles/profile.h"
#include "roadway/assembly/assembly.h"
#include "roadway/corridor/rebuild/corridor_creation.h"
#include "roadway/corridor/rebuild/drawing_rebuild.h"
#include "sample/corridor.h"
#include "sample/road.h"
#include "tests/days/choices.h"

namespace {

// Of the day that is played: its edits ask for them without having it at hand.
const ScratchFolder* home;
int saved; // how often

template <class T> CxDbObjectId only(CxDbDatabase& drawing) { return objectsOf<T>(&drawing).front(); }

void drawRoad(CxDbDatabase& drawing) {
    const SampleRoad road = addShortRoad(drawing);
    drawing.add(std::make_unique<RvcDbFeatureLine>())->setName("Kerb");
    addCyclePathAssembly(drawing);
    const auto corridor = drawing.add(std::make_unique<RvcDbCorridor>());
    corridor->setName("Neighbour's road");
    corridor->setBaselineProfile(corridor->addBaseline(road.alignment), road.profile);
    corridor->addSurfaceCode(corridor->addSurface("Path") - 1, RvcDbCorridor::SurfaceCodes::ofLinks, "Top", true);
}

/// Saves a road with a kerb beside it. Each time it is longer, and the kerb lies further out.
void write(const RvcFilename& file) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    if (saved > 1 && drawing.read(file.text())) std::abort();
    {
        const CommandScope command(drawing, "DRAW");
        if (saved == 1) drawRoad(drawing);
        const double out = 4 + 0.5 * saved;
        const auto kerb = open<RvcDbFeatureLine>(only<RvcDbFeatureLine>(drawing), Access::write);
        FeatureLineEdit(*kerb).setVertices({{{-50, -out, 99}}, {{400, -out, 103}}});
        const auto corridor = open<RvcDbCorridor>(only<RvcDbCorridor>(drawing), Access::write);
        corridor->deleteRegion(0, 0);
        corridor->insertRegionWithRange(0, only<RvcDbAssembly>(drawing), RvcRegionFrequency::ofDrawing(&drawing),
                                        {0, 50.0 * saved});
    }
    {
        const CommandScope command(drawing, "REBUILD");
        rebuildCorridorsInDependencyOrder(drawing, false);
    }
    if (drawing.save(file.text())) std::abort();
    const std::filesystem::file_time_type written{std::chrono::hours(saved)}; // never that of the version before
    std::filesystem::last_write_time(file.local(), written);
}

/// Shows the neighbour's drawing, or one of his lines more.
Made attach(Drawing& drawing, Dice& dice) {
    const CxDbObjectIdArray all = attachedDrawings(drawing);
    if (!all.empty() && dice.oneIn(3)) return detachDrawing(all.front()) ? "" : "not any more";
    const CxGeVector3d way{dice.between(0, 300), dice.between(-4, 4), 0};
    const CxDbObjectId block = all.empty() ? attachDrawing(drawing, Neighbour::file()) : all.front();
    drawing.add(std::make_unique<BlockReference>(block, site.placement() * CxGeMatrix3d::translation(way)));
    return say("at (%.3f, %.3f)", way.x, way.y);
}
Made moveInsert(Drawing& drawing, Dice& dice) {
    const auto insert = any<BlockReference>(drawing, dice);
    if (!insert) return "";
    if (dice.oneIn(4)) return insert->erase() ? "" : "one is gone";
    const CxGeVector3d way{dice.between(-5, 5), dice.between(-1, 1), 0};
    return insert->subTransformBy(CxGeMatrix3d::translation(way)) ? "" : say("by (%.3f, %.3f)", way.x, way.y);
}
Made aimAtNeighbour(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    const CxDbObjectIdArray ids = region.subassemblies();
    const auto insert = any<BlockReference>(drawing, dice);
    const auto block = open<AttachedDrawing>(insert ? insert->block : CxDbObjectId(), Access::read);
    if (ids.empty() || !block || !block->xrefDatabase()) return "";
    const CxDbObjectId line =
        dice.oneIn(2) ? only<RvcDbFeatureLine>(*block->xrefDatabase()) : only<RvcDbAlignment>(*block->xrefDatabase());
    RvcVantrelParamValue target(ParamType::objects);
    target.set(std::vector<TesObjectReference>{{line, insert->objectId()}});
    const bool inPlan = dice.oneIn(2);
    const ParamKind kind = inPlan ? ParamKind::offsetTargets : ParamKind::elevationTargets;
    return region.corridor->setRegionTarget({region.baseline, region.region, dice.oneOf(ids), kind},
                                            inPlan ? "Lane Edge" : "Lane Edge Elevation", target)
               ? region.name() + " reaches to " + open<RvcDbEntity>(line, Access::read)->name()
               : "";
}
Made referToRoad(Drawing& drawing, Dice& dice) {
    const ReferenceKind& corridors = *referenceKind(ReferenceKind::corridor);
    const CxDbObjectIdArray all = RvcDbCorridor::getAllCorridorIds(&drawing);
    const auto reference =
        std::ranges::find_if(all, [](CxDbObjectId id) { return isReference(*open<RvcDbCorridor>(id, Access::read)); });
    if (reference != all.end() && dice.below(3) > 0)
        return corridors.synchronize(*reference) ? "takes over what has changed" : "";
    const auto source = sourceDrawing(Neighbour::file());
    corridorCreationContext() = {.isActive = true, .object = only<RvcDbCorridor>(*source), .name = "Road beside ours"};
    return corridors.create() ? "a new one" : "";
}

constexpr Edit ofNeighbours[]{
    {"Drawing attached", attach},
    {"Attached drawing moved", moveInsert},
    {"Target in another drawing", aimAtNeighbour},
    {"Road of another drawing", referToRoad},
};

} // namespace

Neighbour::Neighbour() {
    home = &folder_;
    saved = 0;
}

RvcFilename Neighbour::file() {
    const RvcFilename file = *home / "Neighbour.dwg";
    if (saved == 0) {
        saved = 1;
        write(file);
    }
    return file;
}

std::string Neighbour::change() {
    if (saved == 0) return "";
    ++saved;
    write(*home / "Neighbour.dwg");
    return formatText("version %d", saved);
}

std::span<const Edit> editsOfNeighbours() { return ofNeighbours; }
