#include "roadway/intersection/region_layout.h"

#include <algorithm>

void aimAt(RvcIxRegionInfo::Targets& targets, const LineIds& line) {
    if (line.alignmentId.isAlive()) targets.horizontal.push_back(line.alignmentId);
    if (line.profileId.isAlive()) targets.vertical.push_back(line.profileId);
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
                add(true, RegionType::throughRoad, *beforeEnd_, *afterStart_, false);
        } else if (!beforeEnd_ && !afterStart_ && info_.isIrregular())
            addBesideTee();
        else
            layout_.lacksThroughRoad = true;
        std::ranges::stable_sort(layout_.regions, {}, [](const RoadRegion& each) { return each.region.start; });
        return std::move(layout_);
    }

private:
    bool isMain(CxDbObjectId leg) const { return leg == info_.main.middle.alignmentId; }
    bool hasLeftTraffic() const { return info_.type == IntersectionType::trafficOnTheLeft; }

    void add(bool onMainRoad, RegionType type, double start, double end, bool endsBefore) {
        if (end - start > sameStation)
            layout_.regions.push_back(
                {onMainRoad, {.start = start, .end = end, .endsBeforeJunction = endsBefore, .type = type}});
    }

    /// Adds the regions of one leg, which a curb return runs into and the next one comes from.
    void addLeg(const CurbReturnInfo& from, const CurbReturnInfo& into) {
        const bool onMainRoad = isMain(from.outgoingLegId), isAfter = from.isOutgoingForward;
        if (!onMainRoad && from.outgoingLegId != info_.side.middle.alignmentId) return; // a third road gets no regions
        const double junction = (onMainRoad ? info_.main : info_.side).station;
        // In a wide corner a curve may begin beyond the middle of the other road.
        const auto onLeg = [&](double station) {
            return isAfter ? std::max(station, junction) : std::min(station, junction);
        };
        const double fromTangent = onLeg(from.outgoingTangent), fromReturn = onLeg(from.outgoingReturn),
                     intoTangent = onLeg(into.incomingTangent), intoReturn = onLeg(into.incomingReturn);
        const auto [low, high] = std::minmax(fromTangent, intoTangent);
        const double farthest = isAfter ? std::max(fromReturn, intoReturn) : std::min(fromReturn, intoReturn);
        if (onMainRoad) (isAfter ? afterStart_ : beforeEnd_) = isAfter ? low : high;

        const bool isRight = (fromTangent > intoTangent) == hasLeftTraffic();
        const bool isWhole = info_.crownMode == CrownMode::mainRoad;
        RegionType beside = onSide(RegionType::sideRoadHalfSectionDaylightLeft, isRight);
        if (onMainRoad && info_.isIrregular())
            beside = RegionType::mainRoadTypicalSection;
        else if (onMainRoad)
            beside = onSide(isWhole ? RegionType::mainRoadFullSectionDaylightLeft
                                    : RegionType::mainRoadHalfSectionDaylightLeft,
                            isRight);
        add(onMainRoad, beside, low, high, !isAfter);
        const RegionType typical = onMainRoad ? RegionType::mainRoadTypicalSection : RegionType::sideRoadTypicalSection;
        add(onMainRoad, typical, isAfter ? high : farthest, isAfter ? farthest : low, !isAfter);
    }

    /// Adds the regions of a main road that passes a side road on one side only: past the curb return into it, the
    /// junction, and the curb return out of it.
    void addBesideTee() {
        const auto out = std::ranges::find_if(curbReturns_, [&](auto&each) { return isMain(each.outgoingLegId); }),
                   in = std::ranges::find_if(curbReturns_, [&](auto&each) { return isMain(each.incomingLegId); });
        if (out == curbReturns_.end() || in == curbReturns_.end()) {
            layout_.lacksThroughRoad = true;
            return;
        }
        const bool inComesFirst = in->incomingReturn < out->outgoingReturn;
        double stations[]{in->incomingReturn, in->incomingTangent, out->outgoingTangent, out->outgoingReturn};
        if (!inComesFirst) std::ranges::reverse(stations);
        const RegionType left = info_.crownMode == CrownMode::mainRoad ? RegionType::mainRoadFullSectionDaylightLeft
                                                                       : RegionType::mainRoadHalfSectionDaylightLeft;
        const bool isRight = inComesFirst == hasLeftTraffic();
        add(true, RegionType::mainRoadTypicalSection, stations[0], stations[1], true);
        add(true, onSide(left, isRight), stations[1], stations[2], false);
        add(true, RegionType::mainRoadTypicalSection, stations[2], stations[3], false);
    }

    const RvcIntersectionInfo& info_;
    const std::vector<CurbReturnInfo>& curbReturns_;
    RoadLayout layout_;
    std::optional<double> beforeEnd_, afterStart_; // of the main road, where the junction itself begins and ends
};

} // namespace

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
        case RegionType::mainRoadFullSectionDaylightLeft: return !isRight && !info.isIrregular();
        case RegionType::mainRoadHalfSectionDaylightRight:
        case RegionType::mainRoadFullSectionDaylightRight: return isRight && !info.isIrregular();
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
