#include "roadway/corridor/display/transition_highlight.h"

#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/section_walk.h"

#include <algorithm>

void RvcCorridorTransitionHighlightDrawable::resetDisplay() {
    stations = {false, CxCmColor::index(5), 50};
    regions = {false, CxCmColor::index(5), 35};
    codeLinks.enabled = false;
}

CxDbObjectId RvcCorridorTransitionHighlightDrawable::alignmentId() const {
    const auto corridor = open<RvcDbCorridor>(corridorId(), Access::read);
    const auto baseline = corridor ? corridor->baselineIndexFromGuid(baseline_) : std::nullopt;
    return baseline ? corridor->baselineAlignmentId(*baseline).value_or(CxDbObjectId()) : CxDbObjectId();
}

void RvcCorridorTransitionHighlightDrawable::draw(CxGiWorldDraw& out) {
    const auto corridor = open<RvcDbCorridor>(corridorId(), Access::read);
    const auto baseline = corridor ? corridor->baselineIndexFromGuid(baseline_) : std::nullopt;
    if (!baseline) return;
    if (regions.enabled) drawRegions(out, *corridor, *baseline);
    if (stations.enabled) drawStations(out, *corridor, *baseline);
}

void RvcCorridorTransitionHighlightDrawable::drawRegions(CxGiWorldDraw& out, const RvcDbCorridor& corridor,
                                                         uint32_t baseline) {
    assembly = subassembly = regions; // of each region only the one that is driven
    std::set<CxDbObjectId> driven;
    for (const auto& [guid, id] : bindings_) {
        driven.insert(id);
        const auto region = corridor.regionIndexFromGuid(baseline, guid);
        if (!region) continue;
        place_ = {baseline, *region, id};
        drawRegionAssemblies(out, corridor);
    }
    for (const CxDbObjectId id : driven)
        drawSubassembly(out, id);
}

namespace {

/// The span from the last cross-section before the station to the first one behind it; only the one there, if any.
StationSpan nearestSections(const StationMap::StationData& sections, double station) {
    StationSpan span{station - corridorTolerance, station + corridorTolerance};
    const auto next = sections.lower_bound(span.start);
    if (next != sections.end() && next->first <= span.end) return span;
    if (next != sections.end()) span.end = next->first;
    if (next != sections.begin()) span.start = std::prev(next)->first;
    return span;
}

/// How far the road reaches to one side of the alignment, as it was built there or on both sides of the station.
double extentAt(const RvcDbCorridor& corridor, uint32_t baseline, double station, bool toTheRight) {
    const auto region = corridor.regionIndexAtStation(baseline, station);
    if (!region) return 0;
    double extent = 0;
    const CorridorBaseline& road = corridor.imp().baselines[baseline];
    const StationSpan near = nearestSections(road.regions[*region].stationData(), station);
    for (SectionWalk walk(road, *region, near); walk.nextStation();)
        while (const PlacedSection* section = walk.nextSection())
            for (const auto& point : section->data->points())
                extent = std::max(extent, section->alignmentOffsetOf(point) * (toTheRight ? 1 : -1));
    return extent;
}

} // namespace

void RvcCorridorTransitionHighlightDrawable::drawStations(CxGiWorldDraw& out, const RvcDbCorridor& corridor,
                                                          uint32_t baseline) const {
    const auto alignment = open<RvcDbAlignment>(alignmentId(), Access::read);
    if (!alignment) return;
    const TraitsScope scope(out);
    out.traits.trueColor = stations.color;
    out.traits.lineweight = stations.lineweight;

    struct Staff {
        Flag flag;
        AlignmentFrame frame;
        double size = 0;
    };
    std::vector<Staff> staffs;
    for (const Flag& flag : flags_) {
        const bool isRight = flag.side == RvcTransitionSide::right;
        if (const auto frame = alignment->frameAt(flag.station))
            staffs.push_back({flag, *frame, extentAt(corridor, baseline, flag.station, isRight) * 1.2});
    }
    for (size_t i = 1; i < staffs.size(); ++i) {
        Staff &start = staffs[i - 1], &end = staffs[i];
        if (start.flag.role == Role::start && end.flag.role == Role::end)
            start.size = end.size = std::max(start.size, end.size);
    }
    constexpr double lowest = 70, flagHeight = 20; // far above narrow roads, to be seen among much else
    for (const auto& [flag, frame, size] : staffs) {
        const double height = std::max(size, lowest);
        const double side = flag.side == RvcTransitionSide::right ? 1 : -1;
        // Both flags of a transition point into it
        const CxGeVector3d along = frame.direction * (flag.role == Role::start ? 1.0 : -1.0);
        const CxGeVector3d up = frame.right() * side;
        const CxGePoint3d foot = frame.point;
        const CxGePoint3d line[] = {foot, foot + up * height,
                                    foot + up * (height - flagHeight / 2) + along * (0.075 * height),
                                    foot + up * (height - flagHeight)};
        drawLine(out, line);
    }
}
