#include "sample/cross_sections.h"

#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/sections/sample_line.h"
#include "platform/sections/section_view.h"
#include "platform/settings/layers.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/surface_definitions.h"
#include "sample/look.h"

namespace {

/// Makes a layer grey: sample lines stay behind the road that they cross.
CxDbObjectId pale(CxDbObjectId layer) {
    open<LayerRecord>(layer, Access::write)->colour = CxCmColor::index(8);
    return layer;
}

/// The place of a view on the sheet. The rows are even, for what views show gets higher when the road is built.
CxGePoint2d placeOnSheet(size_t view) {
    constexpr size_t viewsPerColumn = 8;
    constexpr double width = 53, height = 12;
    return {900 + double(view / viewsPerColumn) * width, -500 + double(view % viewsPerColumn) * height};
}

/// Adds the formations to what is cut, for earthworks, but hides them: the corridor shows their lines already.
void addFormations(RvcDbSampleLineGroup& group, std::span<const CxDbObjectId> corridors) {
    for (const CxDbObjectId id : corridors)
        for (const CorridorSurface& surface : open<RvcDbCorridor>(id, Access::read)->surfaces())
            if (surface.name.starts_with("Formation"))
                group.addSource({.object = {id},
                                 .kind = RvcSampledObjectInfo::corridorSurface,
                                 .surfaceKey = surface.guid,
                                 .styleId = hiddenSections(*group.database())});
}

} // namespace

CxDbObjectId addSampleSections(CxDbDatabase& drawing, const SampleRoad& road, std::span<const CxDbObjectId> corridors,
                               double distance) {
    const CxDbObjectId id = drawing.add(std::make_unique<RvcDbSampleLineGroup>(road.alignment))->objectId();
    {
        const auto group = open<RvcDbSampleLineGroup>(id, Access::write);
        group->setName("Cross-sections");
        group->addSource({.object = {road.ground}});
        const CxDbObjectId codes = addSheetCodes(open<RvcDbCorridor>(corridors[0], Access::read)->codeSetStyleId());
        for (const CxDbObjectId corridor : corridors)
            group->addSource({.object = {corridor}, .kind = RvcSampledObjectInfo::corridor, .styleId = codes});
        addFormations(*group, corridors);
    }
    const CxDbObjectId layer = pale(provideLayer("Sample lines", &drawing));
    const auto alignment = open<RvcDbAlignment>(road.alignment, Access::read);
    for (double station = 0; station <= alignment->endStation(); station += distance) {
        const auto line = drawing.add(std::make_unique<RvcDbSampleLine>(id, station, 25, 20));
        line->setName(alignment->stationText(station, 0.01)); // its sections are named after it
        line->setLayer(layer);
    }
    const CxDbObjectIdArray views = addSectionViews(id, {}, 1);
    for (size_t i = 0; i < views.size(); ++i)
        open<RvcDbSectionView>(views[i], Access::write)->setPlace(placeOnSheet(i));
    addSheetLegend(drawing, placeOnSheet(0) - PlanVector{0, 1.4}, "Cross-sections of " + alignment->name());
    return id;
}
