/*
 * Builds the sample roads from plain numbers: an alignment, a design profile that hangs on it and,
 * for the main road, a ground surface. Both public functions go through addLine, which leaves the
 * ground null; only addSampleRoad fills it in afterwards.
 */
#include "sample/road.h"

#include "platform/alignments/alignment.h"
#include "platform/host/db/database.h"
#include "platform/profiles/profile.h"
#include "platform/settings/name_templates.h"
#include "platform/surfaces/surface_entity.h"

#include <cmath>
#include <tuple>

namespace {

SampleRoad addLine(CxDbDatabase& drawing, const AlignmentPath& path, const std::vector<ProfilePoint>& points) {
    const CxDbObjectId alignment = drawing.add(std::make_unique<RvcDbAlignment>(path))->objectId();
    return {alignment, drawing.add(std::make_unique<RvcDbVAlignment>(alignment, points))->objectId(), {}};
}

// The points are given as if the road began at the origin and ran east, then turned and moved to
// the place. At the start the ground lies at 90 + 22 * 150 / 400 = 98.25, which is 1.75 below the
// road.
CxDbObjectId addGround(CxDbDatabase& drawing, const SamplePlace& place) {
    const TakenNames names(desc<RvcDbSurface>(), &drawing);
    const CxDbObjectId id = RvcDbSurfaceTin::create(drawing, names.freeName("Ground"));
    const auto surface = open<RvcDbSurfaceTin>(id, Access::write);
    RvcSurfaceTin& ground = surface->editSurface();
    constexpr double north = 200, south = -500;
    CxGePoint3dArray ridge{{250, south, 112}, {250, north, 112}};
    CxGePoint3dArray feet{{-150, south, 90}, {-150, north, 90}, {750, south, 94}, {750, north, 94}};
    const double cosine = std::cos(place.direction), sine = std::sin(place.direction);
    // The pair is complete before it is assigned, so the new y still comes from the old x.
    for (CxGePoint3dArray* points : {&ridge, &feet})
        for (auto& [x, y, z] : *points)
            std::tie(x, y) = std::pair(place.start.x + cosine * x - sine * y, place.start.y + sine * x + cosine * y);
    ground.addBreakline(ridge);
    ground.addPointArray(feet);
    return id;
}

} // namespace

SampleRoad addSampleRoad(CxDbDatabase& drawing, const SamplePlace& place) {
    // Curvature is one over the radius, negative to the right. Neighbouring elements share the
    // curvature where they meet, and their lengths add up to 600, the last station of the profile.
    constexpr double bend = -1.0 / 300;
    SampleRoad road = addLine(
        drawing, {place.start, place.direction, 0, {{150}, {60, 0, bend}, {150, bend, bend}, {60, bend, 0}, {180}}},
        {{0, 100}, {250, 110, 160}, {600, 103}});
    open<RvcDbAlignment>(road.alignment, Access::write)->setName("Main road");
    open<RvcDbVAlignment>(road.profile, Access::write)->setName("Design level");
    road.ground = addGround(drawing, place);
    return road;
}

SampleRoad addShortRoad(CxDbDatabase& drawing) {
    constexpr double bend = -1.0 / 200;
    return addLine(drawing, {{0, 0}, 0, 0, {{100}, {50, 0, bend}, {80, bend, bend}}},
                   {{0, 10}, {120, 13.6, 60}, {230, 12.5}});
}
