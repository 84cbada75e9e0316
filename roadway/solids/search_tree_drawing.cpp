#include "roadway/solids/search_tree_drawing.h"

#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/region_solids.h"

#include <algorithm>

namespace {

void drawOutline(CxDbDatabase& drawing, const CxDbExtents& box) {
    auto outline = std::make_unique<CxDbPolyline>();
    const CxGePoint3d low = box.minPoint(), high = box.maxPoint();
    for (const CxGePoint2d& corner : {low.inPlan(), CxGePoint2d{high.x, low.y}, high.inPlan(), {low.x, high.y}})
        outline->vertices.push_back({corner});
    outline->closed = true;
    outline->setDatabaseDefaults(&drawing);
    drawing.add(std::move(outline));
}

void drawSolids(CxDbDatabase& drawing, const RegionSolids& solids) {
    for (const SweptBody& swept : solids.bodies) {
        auto entity = std::make_unique<CxDbBody>();
        entity->setBody(swept.body);
        entity->setDatabaseDefaults(&drawing);
        drawing.add(std::move(entity));
    }
}

} // namespace

void drawSearchTree(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, std::string_view offset) {
    CxDbDatabase* drawing = CxDbDatabase::working();
    const auto* tree = corridor.getRegionRecord(baseline, region, offset);
    const std::vector<double> stations = corridor.getRegionStations(baseline, region);
    if (!drawing || !tree || !tree->root || stations.empty()) return;
    std::vector<const RvcCorridorRegionSearch::Node*> nodes{tree->root.get()};
    while (!nodes.empty()) {
        const auto& node = *nodes.back();
        nodes.pop_back();
        for (const auto* child : {node.right.get(), node.left.get()})
            if (child) nodes.push_back(child);
        if (node.left || node.right) continue;
        const auto size = static_cast<size_t>(tree->intervalSize), first = static_cast<size_t>(node.index) * size;
        SweepOptions options;
        options.span = {stations[std::min(first > 0 ? first - 1 : 0, stations.size() - 1)],
                        stations[std::min(first + size, stations.size()) - 1]};
        drawSolids(*drawing, sweepRegion(corridor.imp().baselines[baseline], region, options));
        drawOutline(*drawing, node.box);
    }
}
