#include "roadway/intersection/region_builder.h"

#include "platform/land/alignment.h"
#include "platform/math/polyline.h"
#include "roadway/assembly/parameter_tables.h"
#include "roadway/common/texts.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

// ---- The layout

namespace {

JunctionRoad roadOf(const RvcImpIntersection::ROAD& road) {
    return {.middle = {road.alignmentId, road.profileId},
            .right = {.edge = {road.right.alignmentId, road.right.profileId}},
            .left = {.edge = {road.left.alignmentId, road.left.profileId}},
            .station = road.station};
}

double stationBeside(CxDbObjectId alignment, const CxGePoint3d& point) {
    const auto line = open<RvcDbAlignment>(alignment, Access::read);
    const auto place = line ? line->stationOffsetOf(point) : std::nullopt;
    return place ? place->station : 0;
}

/// Where the two lines meet that a curb return reaches for: a section there shows the corner between them.
std::optional<CxGePoint3d> cornerOf(const RvcIxRegionInfo::Targets& targets, const CxGePoint3d& junction) {
    CxDbObjectIdArray lines;
    for (const RvcObjectReference& line : targets.horizontal)
        lines.push_back(line.id());
    return RvcGeUtils::getClosestPoint(RvcDbAlignment::crossings(lines), junction);
}

std::string nameOfCurbReturn(int32_t position) {
    constexpr int32_t texts[]{0, 1393, 1392, 1395, 1394};
    const int32_t corner = position % 240;
    return roadwayText(1391) + (corner >= 1 && corner <= 4 ? roadwayText(texts[corner]) : "");
}

} // namespace

CxDbObjectId RvcIxCorridorRegionBuilder::assemblyFor(RegionType type) const {
    const auto entry =
        std::ranges::find(intersection_.regionAssemblies, type, &RvcImpIntersection::REGION_ASSEMBLY::type);
    return entry == intersection_.regionAssemblies.end() ? CxDbObjectId() : entry->assemblyId;
}

LineIds RvcIxCorridorRegionBuilder::lineAlong(CxDbObjectId alignment) const {
    for (const auto& road : intersection_.roads)
        for (const LineIds& line :
             {LineIds{road.alignmentId, road.profileId}, LineIds{road.left.alignmentId, road.left.profileId},
              LineIds{road.right.alignmentId, road.right.profileId}})
            if (line.alignmentId == alignment) return line;
    return {alignment};
}

void RvcIxCorridorRegionBuilder::noteBesideEdge(CxDbObjectId edge, const LineIds& curbReturn, double station) {
    for (JunctionRoad* road : {&info_.main, &info_.side})
        for (JunctionRoad::Side* side : {&road->right, &road->left})
            if (!edge.isNull() && side->edge.alignmentId == edge)
                (station < road->station ? side->before : side->after) = curbReturn;
}

void RvcIxCorridorRegionBuilder::addCurbReturn(const RvcImpIntersection::QUADRANT& quadrant) {
    const auto legs = quadrant.legs();
    const auto line = open<RvcDbAlignment>(quadrant.curbReturnAlignmentId(), Access::read);
    if (!legs || !line) return;
    const double start = line->startStation(), end = line->endStation();
    if (!line->pointAt(start)) {
        info_.hasFailedCorner = true;
        return;
    }
    const auto& curve = line->curbReturnData();
    const double cornerStart = curve ? start + curve->cornerStart : start,
                 cornerEnd = curve ? start + curve->cornerEnd : end;
    const LineIds ids{quadrant.curbReturnAlignmentId(), quadrant.curbReturnProfileId()};
    const RvcIntersectionCorridorRegionInfo corner{
        .quadrant = quadrant.number,
        .incomingReturn = stationBeside(legs->incoming, *line->pointAt(start)),
        .incomingTangent = stationBeside(legs->incoming, *line->pointAt(cornerStart)),
        .outgoingTangent = stationBeside(legs->outgoing, *line->pointAt(cornerEnd)),
        .outgoingReturn = stationBeside(legs->outgoing, *line->pointAt(end)),
        .curbReturnAlignmentId = ids.alignmentId,
        .curbReturnProfileId = ids.profileId,
        .incomingLegId = legs->incoming,
        .outgoingLegId = legs->outgoing,
        .isIncomingForward = quadrant.isIncomingForward,
        .isOutgoingForward = quadrant.isOutgoingForward};
    data_.curbReturns.push_back(corner);
    const LineIds incomingEdge = lineAlong(curve ? curve->incomingEdge : CxDbObjectId()),
                  outgoingEdge = lineAlong(curve ? curve->outgoingEdge : CxDbObjectId());
    noteBesideEdge(incomingEdge.alignmentId, ids, corner.incomingReturn);
    noteBesideEdge(outgoingEdge.alignmentId, ids, corner.outgoingReturn);

    RvcIxRegionInfo region{.assemblyId = assemblyFor(RegionType::curbReturnSection),
                           .start = cornerStart,
                           .end = cornerEnd,
                           .name = nameOfCurbReturn(quadrant.position),
                           .type = RegionType::curbReturnSection};
    // A road that keeps its crown is there up to its edge; of all others the half beside the corner is built from here.
    const bool onlyMainCrown = info_.crownMode == CrownMode::mainRoad;
    const bool comesFromMain = legs->incoming == info_.main.middle.alignmentId;
    aimAt(region.alongCurbReturn, onlyMainCrown && comesFromMain ? incomingEdge : lineAlong(legs->incoming));
    aimAt(region.alongCurbReturn, onlyMainCrown && !comesFromMain ? outgoingEdge : lineAlong(legs->outgoing));
    const auto main = open<RvcDbAlignment>(info_.main.middle.alignmentId, Access::read);
    if (const auto junction = main ? main->pointAt(info_.main.station) : std::nullopt) {
        const auto shown = onlyMainCrown ? cornerOf(region.alongCurbReturn, *junction) : junction;
        const double station = shown ? line->stationOffsetOf(*shown)->station : start;
        if (station > cornerStart + corridorTolerance && station < cornerEnd - corridorTolerance)
            region.addedStations.push_back(station);
    }
    data_.baselines.push_back({.profileId = ids.profileId,
                               .isCurbReturn = true,
                               .regions = {std::move(region)},
                               .alignmentId = ids.alignmentId});
}

RvcIxCorridorRegionData RvcIxCorridorRegionBuilder::build() {
    info_ = {.crownMode = intersection_.crownMode, .type = intersection_.type, .layout = intersection_.quadrantLayout};
    data_ = {};
    if (intersection_.roads.size() < 2) return {};
    info_.main = roadOf(intersection_.roads[0]);
    info_.side = roadOf(intersection_.roads[1]);
    for (const auto& quadrant : intersection_.quadrants)
        addCurbReturn(quadrant);
    RoadLayout roads = layOutRoads(info_, data_.curbReturns);
    lacksThroughRoad_ = roads.lacksThroughRoad;
    for (auto& [isOnMainRoad, region] : roads.regions) {
        const LineIds& road = (isOnMainRoad ? info_.main : info_.side).middle;
        region.assemblyId = assemblyFor(region.type);
        data_.addRoadRegion(road.alignmentId, std::move(region));
        std::ranges::find(data_.baselines, road.alignmentId, &RvcIxBaselineInfo::alignmentId)->profileId =
            road.profileId;
    }
    for (RvcIxBaselineInfo& baseline : data_.baselines)
        baseline.sortRegions();
    if (data_.curbReturns.empty()) return std::move(data_);
    // One entry twice closes the ring around the junction.
    if (info_.type == IntersectionType::trafficOnTheLeft)
        data_.curbReturns.push_back(data_.curbReturns.front());
    else
        data_.curbReturns.insert(data_.curbReturns.begin(), data_.curbReturns.back());
    return std::move(data_);
}

// ---- Targets

namespace {

std::vector<TesObjectReference> referencesTo(const std::vector<RvcObjectReference>& lines) {
    return {lines.begin(), lines.end()};
}

/// Whether a subassembly lies on the left; none when it does not say.
std::optional<bool> isOnTheLeft(CxDbObjectId id) {
    const auto subassembly = open<RvcDbSubassembly>(id, Access::read);
    if (!subassembly) return true;
    RvcAttribute side(attr::subassemblyIsLeft);
    return subassembly->getAttribute(side) ? side.get<bool>() : std::nullopt;
}

} // namespace

void RvcIxCorridorRegionBuilder::setRegionTargets(const RvcImpIntersection& intersection, RvcDbCorridor& corridor,
                                                  uint32_t baseline, uint32_t region, const RvcIxRegionInfo& info,
                                                  bool isCurbReturn) {
    const auto mapping = std::ranges::find(intersection.regionAssemblies, info.assemblyId,
                                           &RvcImpIntersection::REGION_ASSEMBLY::assemblyId);
    if (mapping == intersection.regionAssemblies.end()) return;
    struct Given {
        bool lines = false, profiles = false;
    } given[2]; // to the right and to the left; along a curb return only the first counts
    for (const auto& target : mapping->targets) {
        const auto onTheLeft = isOnTheLeft(target.subassemblyId);
        const auto kind = LogicalName::paramKind(static_cast<uint32_t>(target.kind));
        if (!onTheLeft || !kind) continue;
        RvcVantrelParamValue value(*typeOf(*kind));
        const RvcIxRegionInfo::Targets& targets =
            isCurbReturn ? info.alongCurbReturn : (*onTheLeft ? info.onTheLeft : info.onTheRight);
        Given& side = given[!isCurbReturn && *onTheLeft];
        value.selection = isCurbReturn ? 1 : 2; // the nearest, or the farthest one
        value.bySide = true;
        switch (*kind) {
        case ParamKind::surface:
            if (!value.set(info.surfaceId)) continue;
            break;
        case ParamKind::alignment:
            if (std::exchange(side.lines, true) || targets.horizontal.empty() ||
                !value.set(targets.horizontal.front().id()))
                continue;
            break;
        case ParamKind::offsetTargets:
            if (std::exchange(side.lines, true)) continue;
            value.set(referencesTo(targets.horizontal));
            break;
        case ParamKind::elevationTargets:
            if (std::exchange(side.profiles, true)) continue;
            value.set(referencesTo(targets.vertical));
            break;
        default: continue;
        }
        corridor.setRegionTarget({baseline, region, target.subassemblyId, *kind}, target.logicalName, value);
    }
}
