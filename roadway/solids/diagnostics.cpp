/*
 * Puts intermediate geometry into the working drawing as entities that can be looked at there. The
 * wall, the loft test and the search tree each build bodies and hand them to addBodyToDatabase,
 * which gives them the drawing's defaults and passes ownership to it. An empty loft or a missing
 * drawing therefore ends there quietly, with a null id that these callers ignore.
 */
#include "roadway/solids/diagnostics.h"

#include "platform/common/text.h"
#include "platform/files/filename.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/solid/solid_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/solids/region_solids.h"

#include <algorithm>

namespace {

// Works in plan, so the heights of the box are dropped. The closed flag supplies the fourth side:
// a box from (0, 0) to (4, 3) needs only (0, 0), (4, 0), (4, 3) and (0, 3).
void drawOutline(CxDbDatabase& drawing, const CxDbExtents& box) {
    auto outline = std::make_unique<CxDbPolyline>();
    const CxGePoint3d low = box.minPoint(), high = box.maxPoint();
    for (const CxGePoint2d& corner : {low.inPlan(), CxGePoint2d{high.x, low.y}, high.inPlan(), {low.x, high.y}})
        outline->vertices.push_back({corner});
    outline->closed = true;
    outline->setDatabaseDefaults(&drawing);
    drawing.add(std::move(outline));
}

} // namespace

std::unique_ptr<Kgm::Journal> kernelJournal(bool isWanted, const std::string& folder) {
    return isWanted ? std::make_unique<Kgm::Journal>(RvcFilename(folder).local()) : nullptr;
}

CxDbObjectId addBodyToDatabase(const Kgm::Body& body) {
    CxDbDatabase* drawing = CxDbDatabase::working();
    if (!body || !drawing) return {};
    auto entity = std::make_unique<CxDbBody>();
    entity->setBody(body);
    entity->setDatabaseDefaults(drawing);
    return drawing->add(std::move(entity))->objectId();
}

void addCuttingPlaneSheet(const CxGePoint3d& from, const CxGePoint3d& to) {
    const CxGeVector3d up{0, 0, 100};
    const auto foot = Kgm::makeWire(CxGePoint3dArray{from, to}),
               top = Kgm::makeWire(CxGePoint3dArray{from + up, to + up});
    if (foot && top) addBodyToDatabase(ruledLoft({*foot, *top}, Kgm::Loft::sheet));
}

void runLoftSelfTest() {
    std::vector<Kgm::Wire> sections;
    for (const double z : {0.0, 20.0}) {
        auto section = Kgm::makeWire(CxGePoint3dArray{{0, 0, z}, {10, 0, z}, {10, -2, z}, {0, -2, z}, {0, 0, z}});
        // An edge and its start vertex share a number, and both sections count from 0 again, so
        // that edges above each other carry the same tag.
        for (int32_t i = 0; Kgm::Edge & edge : section->edges)
            edge.tags = edge.start.tags = {i++};
        sections.push_back(std::move(*section));
    }
    addBodyToDatabase(ruledLoft(sections, Kgm::Loft::solid));
}

void drawSearchTree(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, std::string_view offset) {
    CxDbDatabase* drawing = CxDbDatabase::working();
    const auto* tree = corridor.getRegionRecord(baseline, region, offset);
    if (!drawing || !tree || !tree->root) return;
    const std::vector<double>& stations = tree->stations;
    std::vector<const RvcCorridorRegionSearch::Node*> nodes{tree->root.get()};
    while (!nodes.empty()) {
        const auto& node = *nodes.back();
        nodes.pop_back();
        // The right child is pushed first so that the left one is popped first: leaves are drawn
        // in the order of the tree.
        for (const auto* child : {node.right.get(), node.left.get()})
            if (child) nodes.push_back(child);
        if (node.left || node.right) continue;
        // A leaf's index counts intervals, not stations. The span starts one station early, so
        // that the stretch between two neighbouring leaves is swept too. With an interval size of
        // 4 and 20 stations, leaf 2 has first = 8 and runs from stations[7] to stations[11]; leaf
        // 0 starts at stations[0].
        const auto size = static_cast<size_t>(tree->intervalSize), first = static_cast<size_t>(node.index) * size;
        SweepOptions options;
        options.span = {stations[std::min(first > 0 ? first - 1 : 0, stations.size() - 1)],
                        stations[std::min(first + size, stations.size()) - 1]};
        for (const SweptBody& swept : sweepRegion(corridor.imp().baselines[baseline], region, options).bodies)
            addBodyToDatabase(swept.body);
        drawOutline(*drawing, node.box);
    }
}
