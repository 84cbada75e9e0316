#include "roadway/intersection/region_layout.h"

#include "roadway/intersection/quadrants.h"

#include <algorithm>

void aimAt(RvcIxRegionInfo::Targets& targets, const LineIds& line) {
    if (!line.alignmentId.isNull()) targets.horizontal.push_back(line.alignmentId);
    if (!line.profileId.isNull()) targets.vertical.push_back(line.profileId);
}

namespace {

using CurbReturnInfo = RvcIntersectionCorridorRegionInfo;

constexpr double sameStation = 1e-6;

/// The type of a half or full section whose daylight lies on a side, that of the longer curve. Types come in pairs,
/// left and right.
RegionType onSide(RegionType left, bool isRight) {
    return static_cast<RegionType>(static_cast<uint32_t>(left) + isRight);
}

class RoadLayoutWalk {
public:
    RoadLayoutWalk(const RvcIntersectionInfo& info, const std::vector<CurbReturnInfo>& curbReturns)
        : info_(info),
          curbReturns_(curbReturns) {}

    RoadLayout run() {
        for (const CurbReturnInfo& from : curbReturns_)
            for (const CurbReturnInfo& into : curbReturns_)
                if (from.outgoingLegId == into.incomingLegId && from.isOutgoingForward == into.isIncomingForward)
                    addLeg(from, into);
        if (beforeEnd_ && afterStart_) {
            if (info_.crownMode == CrownMode::mainRoad)
                add(0, RegionType::throughRoad, *beforeEnd_, *afterStart_, false);
        } else if (info_.layout == QuadrantLayout::tee || info_.roads.size() > 2)
            for (size_t road = 0; road < info_.roads.size(); ++road)
                addOpenSide(road);
        else
            layout_.lacksThroughRoad = true;
        std::ranges::stable_sort(layout_.regions, {}, [](const RoadRegion& each) { return each.region.start; });
        return std::move(layout_);
    }

private:
    bool hasLeftTraffic() const { return info_.type == IntersectionType::trafficOnTheLeft; }

    void add(size_t road, RegionType type, double start, double end, bool endsBefore) {
        if (end - start > sameStation)
            layout_.regions.push_back(
                {road, {.start = start, .end = end, .endsBeforeJunction = endsBefore, .type = type}});
    }
    static RegionType typicalOf(size_t road) {
        return road == 0 ? RegionType::mainRoadTypicalSection : RegionType::sideRoadTypicalSection;
    }
    /// The section that has its daylight on one side only, where curb returns reach up to the other side. A main road
    /// that ends at the junction is built there as side roads are: its crown does not go on either.
    RegionType openOf(size_t road, bool hasDaylightOnTheRight) const {
        RegionType left = RegionType::sideRoadHalfSectionDaylightLeft;
        if (road == 0 && !info_.roads[0].ends)
            left = info_.crownMode == CrownMode::mainRoad ? RegionType::mainRoadFullSectionDaylightLeft
                                                          : RegionType::mainRoadHalfSectionDaylightLeft;
        return onSide(left, hasDaylightOnTheRight);
    }

    /// Adds the regions of one leg, which a curb return runs into and the next one comes from.
    void addLeg(const CurbReturnInfo& from, const CurbReturnInfo& into) {
        const size_t road = info_.roadAlong(from.outgoingLegId);
        const bool isAfter = from.isOutgoingForward;
        const double junction = info_.roads[road].station;
        // In a wide corner a curve may begin beyond the middle of the other road.
        const auto onLeg = [&](double station) {
            return isAfter ? std::max(station, junction) : std::min(station, junction);
        };
        const double fromTangent = onLeg(from.outgoingTangent), fromReturn = onLeg(from.outgoingReturn),
                     intoTangent = onLeg(into.incomingTangent), intoReturn = onLeg(into.incomingReturn);
        const auto [low, high] = std::minmax(fromTangent, intoTangent);
        const double farthest = isAfter ? std::max(fromReturn, intoReturn) : std::min(fromReturn, intoReturn);
        if (road == 0) (isAfter ? afterStart_ : beforeEnd_) = isAfter ? low : high;

        const bool isRight = (fromTangent > intoTangent) == hasLeftTraffic();
        add(road, openOf(road, isRight), low, high, !isAfter);
        add(road, typicalOf(road), isAfter ? high : farthest, isAfter ? farthest : low, !isAfter);
    }

    /// Adds the regions of a road where its legs have a corner on one side only: past each curb return, and the open
    /// side between them or up to the end of the road.
    void addOpenSide(size_t road) {
        const CxDbObjectId id = info_.roads[road].middle.alignmentId;
        const double junction = info_.roads[road].station;
        double start = junction, end = junction;
        std::optional<bool> hasCornersOnTheRight;
        for (const bool isAfter : {false, true}) {
            const auto into = std::ranges::find_if(curbReturns_, [&](const CurbReturnInfo& each) {
                return each.outgoingLegId == id && each.isOutgoingForward == isAfter;
            });
            const auto from = std::ranges::find_if(curbReturns_, [&](const CurbReturnInfo& each) {
                return each.incomingLegId == id && each.isIncomingForward == isAfter;
            });
            const bool isInto = into != curbReturns_.end();
            if (isInto == (from != curbReturns_.end())) continue;
            const double tangent = isInto ? into->outgoingTangent : from->incomingTangent,
                         returns = isInto ? into->outgoingReturn : from->incomingReturn;
            add(road, typicalOf(road), std::min(tangent, returns), std::max(tangent, returns), !isAfter);
            (isAfter ? end : start) = tangent;
            hasCornersOnTheRight = joinsRightEdge(info_.type, !isInto, isAfter);
        }
        if (hasCornersOnTheRight)
            add(road, openOf(road, !*hasCornersOnTheRight), start, end, info_.roads[road].ends && start < junction);
    }

    const RvcIntersectionInfo& info_;
    const std::vector<CurbReturnInfo>& curbReturns_;
    RoadLayout layout_;
    std::optional<double> beforeEnd_, afterStart_; // of the main road, where the junction itself begins and ends
};

} // namespace

size_t RvcIntersectionInfo::roadAlong(CxDbObjectId alignment) const {
    for (size_t road = 1; road < roads.size(); ++road)
        if (roads[road].middle.alignmentId == alignment) return road;
    return 0;
}

RoadLayout layOutRoads(const RvcIntersectionInfo& info, const std::vector<CurbReturnInfo>& curbReturns) {
    return RoadLayoutWalk(info, curbReturns).run();
}

void aimBeside(const RvcIntersectionInfo& info, const JunctionRoad& road, RvcIxRegionInfo& region) {
    /// Whether a side aims at the curb return beside its edge too.
    const auto isWidened = [&](bool isRight) {
        switch (region.type) {
        case RegionType::mainRoadTypicalSection:
        case RegionType::sideRoadTypicalSection: return true;
        case RegionType::sideRoadHalfSectionDaylightLeft: return !isRight;
        case RegionType::sideRoadHalfSectionDaylightRight: return isRight;
        case RegionType::mainRoadHalfSectionDaylightLeft:
        case RegionType::mainRoadFullSectionDaylightLeft: return !isRight && info.layout != QuadrantLayout::tee;
        case RegionType::mainRoadHalfSectionDaylightRight:
        case RegionType::mainRoadFullSectionDaylightRight: return isRight && info.layout != QuadrantLayout::tee;
        default: return false;
        }
    };
    for (const bool isRight : {false, true}) {
        const JunctionRoad::Side& side = isRight ? road.right : road.left;
        RvcIxRegionInfo::Targets& targets = isRight ? region.onTheRight : region.onTheLeft;
        targets = {};
        aimAt(targets, side.edge);
        if (isWidened(isRight)) aimAt(targets, region.endsBeforeJunction ? side.before : side.after);
    }
}
