// Edits that draw new lines, and what is built along lines that others made.
#include "platform/alignments/offset_alignment.h"
#include "platform/featurelines/feature_line.h"
#include "platform/host/db/polyline.h"
#include "platform/profiles/offset_profile.h"
#include "platform/profiles/profile.h"
#include "platform/sections/section_view.h"
#include "roadway/assembly/assembly.h"
#include "sample/junctions.h"
#include "tests/days/choices.h"

#include <numbers>

namespace {

Made addRoad(Drawing& drawing, Dice& dice) {
    const auto road = any(drawing, dice, isRoad);
    if (!road || road->curve().isEmpty()) return "";
    const double station = dice.between(road->startStation(), road->endStation()), angle = dice.between(40, 140);
    const CxDbObjectId side = addSideRoad(drawing, road->objectId(), station, angle, 60, dice.between(0, 80), "Lane");
    const auto profile = drawing.add(
        std::make_unique<RvcDbVAlignment>(side, std::vector<ProfilePoint>{{0, 104}, {140, dice.between(100, 108)}}));
    profile->setName("Level of the lane");
    return say("across %s at station %.3f", road->name(), station);
}
/// Designs another profile along a line, which may be made from others.
Made addProfile(Drawing& drawing, Dice& dice) {
    const auto line = any<RvcDbAlignment>(drawing, dice);
    if (!line || line->curve().isEmpty()) return "";
    const double start = line->startStation(), end = line->endStation();
    std::vector<ProfilePoint> points{{start, dice.between(98, 108)}, {end, dice.between(98, 108)}};
    if (end - start > 50) points.insert(points.begin() + 1, {(start + end) / 2, dice.between(98, 108), 20});
    drawing.add(std::make_unique<RvcDbVAlignment>(line->objectId(), std::move(points)))->setName("New level");
    return say("along %s from %.3f to %.3f", line->name(), start, end);
}
Made addEdge(Drawing& drawing, Dice& dice) {
    const auto road = any<RvcDbAlignment>(drawing, dice);
    if (!road) return "";
    ParentRange range{dice.between(road->startStation(), road->endStation()), road->endStation()};
    range.fromParentStart = dice.oneIn(3);
    range.toParentEnd = dice.oneIn(2);
    const CxDbObjectId edge =
        createOffsetAlignment({{.name = "New edge"}, {road->objectId(), dice.between(-12, 12), range}}, &drawing);
    if (edge.isNull()) return "";
    const CxDbObjectIdArray profiles = profilesOf(road->objectId());
    if (!profiles.empty())
        createOffsetProfile(
            {{.name = "New edge"}, edge, {.parent = dice.oneOf(profiles), .range = {0, 0, true, true}, .slope = -0.02}},
            &drawing);
    return say("beside %s from station %.3f", road->name(), range.start);
}
/// Builds a corridor of its own along the line of another one.
Made addCorridor(Drawing& drawing, Dice& dice) {
    const AnyRegion region(drawing, dice);
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    const auto ground = any(drawing, dice, isGround);
    if (!region || !assembly || !ground) return "";
    const CxDbObjectId alignment = *region.corridor->baselineAlignmentId(region.baseline),
                       profile = *region.corridor->baselineProfileId(region.baseline);
    const auto road = drawing.add(std::make_unique<RvcDbCorridor>());
    road->setName("Second road");
    if (road->addBaseline(alignment) == RvcDbCorridor::noIndex) return "";
    road->setBaselineProfile(0, profile);
    road->insertRegionWithRange(0, assembly->objectId(), RvcRegionFrequency::ofDrawing(&drawing), region.span());
    aimAtGround(*road, 0, 0, ground->objectId());
    return say("%s along %s", assembly->name(), region.name());
}
/// Builds a road that closes to a ring, across the drawing's road or beside it.
Made addRing(Drawing& drawing, Dice& dice) {
    const auto assembly = any<RvcDbAssembly>(drawing, dice);
    const auto ground = any(drawing, dice, isGround);
    if (!assembly || !ground) return "";
    const double radius = dice.between(30, 90), length = 2 * std::numbers::pi * radius, level = dice.between(99, 107),
                 x = dice.between(0, 600), y = dice.between(-120, 120);
    AlignmentPath path{.start = {x, y}, .elements = {{length, 1 / radius, 1 / radius}}};
    path.transformBy(site.placement());
    const auto line = drawing.add(std::make_unique<RvcDbAlignment>(path));
    line->setName("Ring");
    const auto profile = drawing.add(std::make_unique<RvcDbVAlignment>(
        line->objectId(), std::vector<ProfilePoint>{{0, level}, {length / 2, level + 2, 40}, {length, level}}));
    profile->setName("Level of the ring");
    const auto road = drawing.add(std::make_unique<RvcDbCorridor>());
    road->setName("Ring road");
    road->setBaselineProfile(road->addBaseline(line->objectId()), profile->objectId());
    const uint32_t region = road->insertRegion(0, assembly->objectId(), RvcRegionFrequency::ofDrawing(&drawing));
    aimAtGround(*road, 0, region, ground->objectId());
    return say("%s around it, %.3f wide from (%.3f, %.3f) on", assembly->name(), 2 * radius, x, y);
}
/// Cuts a road across any line, and shows the sections on paper.
Made cutAlongLine(Drawing& drawing, Dice& dice) {
    const auto line = any<RvcDbAlignment>(drawing, dice);
    const auto corridor = any<RvcDbCorridor>(drawing, dice);
    if (!line || !corridor || line->curve().isEmpty()) return "";
    const auto group = drawing.add(std::make_unique<RvcDbSampleLineGroup>(line->objectId()));
    group->setName("Along " + line->name());
    group->addSource({.object = {corridor->objectId()}, .kind = RvcSampledObjectInfo::corridor});
    for (int i = 0; i < 3; ++i)
        drawing.add(std::make_unique<RvcDbSampleLine>(group->objectId(),
                                                      dice.between(line->startStation(), line->endStation()), 15, 12));
    addSectionViews(group->objectId(), {1200, 0}, 3);
    return corridor->name() + " across " + line->name();
}
/// Draws a feature line, or a polyline, beside the road.
Made drawLine(Drawing& drawing, Dice& dice) {
    CxGePoint3dArray points;
    double x = dice.between(0, 400);
    for (int i = 0; i < 4; ++i, x += dice.between(20, 60))
        points.push_back(onSite({x, dice.between(-12, 12), dice.between(99, 109)}));
    if (dice.oneIn(3)) {
        drawing.add(std::make_unique<CxDb3dPolyline>(points));
        return "a polyline";
    }
    drawing.add(std::make_unique<RvcDbFeatureLine>(std::vector<CxGePoint3d>(points.begin(), points.end())))
        ->setName("Kerb");
    return "a feature line";
}

constexpr Edit newLines[]{
    {"Road added", addRoad},      {"Profile added", addProfile},
    {"Edge added", addEdge},      {"Sections along a line", cutAlongLine},
    {"Line drawn", drawLine},     {"Corridor added", addCorridor},
    {"Ring road added", addRing},
};

} // namespace

std::span<const Edit> editsOfNewLines() { return newLines; }
