#include "roadway/corridor/model/region_boundary.h"

#include "platform/surfaces/triangle_mesh.h"
#include "roadway/corridor/model/section_walk.h"
#include "roadway/roadwaystate/sections_in_assembly.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <ranges>
#include <utility>

namespace {

struct Reach {
    double right = 0, left = 0;
    bool operator==(const Reach&) const = default;
};

template <class Element> bool isCoded(const Element& element) { return !element.codes.empty(); }

/// How far a section reaches with all of its points, and with those that have a code or lie on a link with one.
struct Reaches {
    Reach all, coded;
};
Reaches reachesOf(const RvcRoadwayStateData& section, std::string_view assemblyBaseline) {
    Reaches reaches;
    for (const auto& [subassembly, data, shift] : sectionsInAssembly(section, assemblyBaseline)) {
        const auto add = [&](Reach& reach, const RvcSubassemblyPointData& point) {
            reach.right = std::max(reach.right, point.y + shift.y);
            reach.left = std::min(reach.left, point.y + shift.y);
        };
        bool hasOthers = false; // a link with a code may lead to them
        for (const RvcSubassemblyPointData& point : data->points()) {
            add(reaches.all, point);
            if (isCoded(point))
                add(reaches.coded, point);
            else
                hasOthers = true;
        }
        if (!hasOthers) continue;
        for (const RvcSubassemblyLinkData& link : data->links())
            for (const uint32_t index : link.pointIndices)
                if (const auto* point = isCoded(link) ? data->point(index) : nullptr) add(reaches.coded, *point);
    }
    return reaches;
}

bool hasCodes(const RvcRoadwayStateData& section) {
    return std::ranges::any_of(section.records(), [](const auto& record) {
        return std::ranges::any_of(record.second.points(), isCoded<RvcSubassemblyPointData>) ||
               std::ranges::any_of(record.second.links(), isCoded<RvcSubassemblyLinkData>);
    });
}

/// The outermost points of each cross-section that has a place.
RegionBoundary makeBoundary(const CorridorBaseline& baseline, const CorridorRegion& region, std::string_view name,
                            bool onlyCoded) {
    RegionBoundary boundary;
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
        const auto pointsOf = [&](const Reach& reach) {
            const bool hasSlopes = bends && bends->excludes;
            const double slopeRight =
                             hasSlopes && bends->excludedHigh < reach.right ? std::max(bends->excludedHigh, 0.0) : 0,
                         slopeLeft =
                             hasSlopes && bends->excludedLow > reach.left ? std::min(bends->excludedLow, 0.0) : 0;
            BoundaryPoints points{
                pointAt(reach.right), pointAt(reach.left), {pointAt(slopeRight), pointAt(0), pointAt(slopeLeft)}, {}};
            points.ground = PlanBox::around(points.bends);
            points.ground.add(points.right);
            points.ground.add(points.left);
            return points;
        };
        const Reaches reaches = reachesOf(section, name);
        BoundaryPoints points = pointsOf(reaches.all);
        if (onlyCoded && reaches.coded != reaches.all) {
            const PlanBox ground = points.ground;
            points = pointsOf(reaches.coded);
            points.ground = ground;
        }
        boundary.emplace_hint(boundary.end(), station, points);
    }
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

// ---- Outlines

namespace {

/// The places at which a cross-section is bent, from the right to the left. None: a straight line between its ends
/// leaves out no ground. Surfaces end on that line, and a sample line along the cross-section still has to touch them.
std::vector<CxGePoint2d> bendsOf(const BoundaryPoints& section) {
    const PlanVector across = section.right - section.left;
    const auto isBeside = [&](const CxGePoint2d& place) {
        return std::abs(across.cross(place - section.left)) > TriangleMesh::touching * across.length();
    };
    if (std::ranges::none_of(section.bends, isBeside)) return {};
    std::vector<CxGePoint2d> bends(section.bends.begin(), section.bends.end());
    bends.erase(std::unique(bends.begin(), bends.end()), bends.end());
    return bends;
}

/// Whether the ground between two cross-sections runs back, be it in part: they cross each other or one of the sides.
bool runsBack(const BoundaryPoints& before, const BoundaryPoints& behind) {
    const auto isForward = [](const CxGePoint2d& a, const CxGePoint2d& b, const CxGePoint2d& c) {
        constexpr double rounding = 1e-6;
        return (b - a).cross(c - a) > -rounding;
    };
    return !(isForward(before.right, behind.right, behind.left) && isForward(before.right, behind.left, before.left)) &&
           !(isForward(before.right, behind.right, before.left) && isForward(behind.right, behind.left, before.left));
}

/// The ground between two cross-sections without their slopes. Where these are bent, it may lie beside the line between
/// the ends of both.
std::vector<CxGePoint2d> roadBetween(const BoundaryPoints& before, const BoundaryPoints& behind) {
    std::vector<CxGePoint2d> outline(before.bends.rbegin(), before.bends.rend());
    outline.insert(outline.end(), behind.bends.begin(), behind.bends.end());
    return outline;
}

} // namespace

void BoundaryStrip::add(const RegionBoundary& boundary, const StationSpan& span) {
    for (const auto& [station, section] : boundary)
        if (span.covers(station)) sections_.push_back(section); // the last one may lie a rounding beyond the region
}

std::vector<CxGePoint2d> BoundaryStrip::take() {
    const std::vector<BoundaryPoints> sections = std::exchange(sections_, {});
    std::vector<CxGePoint2d> outline;
    for (const BoundaryPoints& section : sections)
        outline.push_back(section.right);
    const bool isStrip = sections.size() > 1;
    if (isStrip) std::ranges::copy(bendsOf(sections.back()), std::back_inserter(outline));
    for (auto section = sections.rbegin(); section != sections.rend(); ++section)
        outline.push_back(section->left);
    if (isStrip) std::ranges::reverse_copy(bendsOf(sections.front()), std::back_inserter(outline));
    return outline;
}

void BoundaryStrip::finish(std::vector<std::vector<CxGePoint2d>>& outlines) {
    const auto finishPart = [&] {
        if (auto outline = take(); outline.size() > 2) outlines.push_back(std::move(outline));
    };
    for (const BoundaryPoints& section : std::exchange(sections_, {})) {
        const BoundaryPoints before = sections_.empty() ? section : sections_.back();
        const bool isBent = !bendsOf(before).empty() || !bendsOf(section).empty();
        // Ground that runs back would take away what lies over it in the same outline.
        if (isBent || runsBack(before, section)) {
            finishPart();
            if (before.bends[1] != section.bends[1]) { // else two regions meet, or this is the first one
                sections_ = {before, section};
                finishPart();
                if (isBent) outlines.push_back(roadBetween(before, section));
            }
        }
        sections_.push_back(section);
    }
    finishPart();
}
