#include "roadway/corridor/model/region_boundary.h"

#include "roadway/corridor/model/section_walk.h"
#include "roadway/roadwaystate/sections_in_assembly.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace {

struct Reach {
    double right = 0, left = 0;
};

template <class Element> bool isCoded(const Element& element) { return !element.codes.empty(); }

Reach reachOf(const RvcRoadwayStateData& section, std::string_view assemblyBaseline, bool onlyCoded) {
    Reach reach;
    for (const auto& [subassembly, data, shift] : sectionsInAssembly(section, assemblyBaseline)) {
        const auto add = [&](const RvcSubassemblyPointData& point) {
            reach.right = std::max(reach.right, point.y + shift.y);
            reach.left = std::min(reach.left, point.y + shift.y);
        };
        for (const RvcSubassemblyPointData& point : data->points())
            if (!onlyCoded || isCoded(point)) add(point);
        if (!onlyCoded) continue;
        for (const RvcSubassemblyLinkData& link : data->links())
            for (const uint32_t index : link.pointIndices)
                if (const auto* point = isCoded(link) ? data->point(index) : nullptr) add(*point);
    }
    return reach;
}

bool hasCodes(const RvcRoadwayStateData& section) {
    return std::ranges::any_of(section.records(), [](const auto& record) {
        return std::ranges::any_of(record.second.points(), isCoded<RvcSubassemblyPointData>) ||
               std::ranges::any_of(record.second.links(), isCoded<RvcSubassemblyLinkData>);
    });
}

/// Calls `add(station, points)` with the outermost points of each cross-section that has a place.
template <class Add>
void forEachSection(const CorridorBaseline& baseline, const CorridorRegion& region, std::string_view name,
                    bool onlyCoded, Add add) {
    const auto* offset = name.empty() ? nullptr : region.findOffsetBaseline(name);
    SectionPlacement placement(baseline, offset ? offset->offsetAlignmentId : CxDbObjectId());
    const bool isBeside = !name.empty() && !placement.hasOwnAlignment();
    for (const auto& [station, section] : region.stationData()) {
        placement.moveTo(station);
        if (!placement.isPlaced()) continue;
        const double beside =
            isBeside ? section.getOffsetBaselineOffset(name).offset + section.getAssemblyData().getMainBaseline().offset
                     : 0;
        const auto* bends = placement.hasOwnAlignment() ? nullptr : section.sectionPlacement();
        const auto pointAt = [&](double reach) { return placement.at(reach + beside, 0, bends).inPlan(); };
        const Reach reach = reachOf(section, name, onlyCoded);
        add(station, BoundaryPoints{pointAt(reach.right), pointAt(reach.left)});
    }
}

RegionBoundary makeBoundary(const CorridorBaseline& baseline, const CorridorRegion& region, std::string_view name,
                            bool onlyCoded) {
    RegionBoundary boundary;
    forEachSection(baseline, region, name, onlyCoded, [&](double station, const BoundaryPoints& points) {
        boundary.emplace_hint(boundary.end(), station, points);
    });
    return boundary;
}

} // namespace

const RegionBoundary& regionBoundary(const CorridorBaseline& baseline, const CorridorRegion& region,
                                     std::string_view assemblyBaseline) {
    auto& known = baseline.findingsInPlan(region).boundaries;
    const auto found = known.find(assemblyBaseline);
    if (found != known.end()) return found->second;
    const bool isCoded = std::ranges::any_of(region.stationData() | std::views::values, hasCodes);
    return known.emplace(assemblyBaseline, makeBoundary(baseline, region, assemblyBaseline, isCoded)).first->second;
}

RegionBoundary reachOfAllPoints(const CorridorBaseline& baseline, const CorridorRegion& region,
                                std::string_view assemblyBaseline) {
    return makeBoundary(baseline, region, assemblyBaseline, false);
}

PlanBox groundOf(const CorridorBaseline& baseline, const CorridorRegion& region, std::string_view assemblyBaseline) {
    auto& known = baseline.findingsInPlan(region).ground;
    if (const auto found = known.find(assemblyBaseline); found != known.end()) return found->second;
    PlanBox ground;
    forEachSection(baseline, region, assemblyBaseline, false, [&](double, const BoundaryPoints& points) {
        ground.add(points.right);
        ground.add(points.left);
    });
    return known.emplace(assemblyBaseline, ground).first->second;
}

void BoundaryStrip::add(const RegionBoundary& boundary, const StationSpan& span) {
    const double t = CxGeContext::gTol.equalPoint;
    for (const auto& [station, points] : boundary) {
        if (!span.covers(station, t)) continue;
        right_.push_back(points.right);
        left_.push_back(points.left);
    }
}

std::vector<CxGePoint2d> BoundaryStrip::take() {
    std::vector<CxGePoint2d> outline = std::exchange(right_, {});
    outline.insert(outline.end(), left_.rbegin(), left_.rend());
    left_.clear();
    return outline;
}

void BoundaryStrip::finish(std::vector<std::vector<CxGePoint2d>>& outlines) {
    if (auto outline = take(); outline.size() > 2) outlines.push_back(std::move(outline));
}
