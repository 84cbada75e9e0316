#include "roadway/corridor/model/region_boundary.h"

#include "platform/land/alignment.h"
#include "platform/math/fuzzy.h"

#include <algorithm>

namespace {

struct Reach {
    double right = 0, left = 0;
};

Reach reachOf(const RvcRoadwayStateData& section, std::string_view assemblyBaseline) {
    Reach reach;
    for (const CxDbObjectId id : section.getBaselineSubassemblyIds(assemblyBaseline)) {
        const RvcSubassemblyData* record = section.getSubassemblyData(id);
        const auto shift = record ? section.subassemblyShift(id) : std::nullopt;
        if (!shift) continue;
        for (const RvcSubassemblyPointData& point : record->points()) {
            reach.right = std::max(reach.right, point.y + shift->y);
            reach.left = std::min(reach.left, point.y + shift->y);
        }
    }
    return reach;
}

/// Sections of a further baseline lie on its own alignment, else beside the main one.
class SectionPlacement {
public:
    SectionPlacement(CxDbObjectId main, CxDbObjectId own, std::string_view assemblyBaseline)
        : main_(open<RvcDbAlignment>(main, Access::read)),
          own_(open<RvcDbAlignment>(own, Access::read)),
          assemblyBaseline_(assemblyBaseline) {}

    std::optional<BoundaryPoints> place(double station, const RvcRoadwayStateData& section) const {
        if (!main_) return {};
        Reach reach = reachOf(section, assemblyBaseline_);
        const auto placedAt = own_ ? main_->stationOn(*own_, station) : std::optional(station);
        if (!placedAt) return {};
        if (!own_ && !assemblyBaseline_.empty()) {
            const double beside = section.getOffsetBaselineOffset(assemblyBaseline_).offset +
                                  section.getAssemblyData().getMainBaseline().offset;
            reach = {reach.right + beside, reach.left + beside};
        }
        const auto right = pointOf(*placedAt, reach.right, section), left = pointOf(*placedAt, reach.left, section);
        if (!right || !left) return {};
        return BoundaryPoints{*right, *left};
    }

private:
    std::optional<CxGePoint2d> pointOf(double station, double offset, const RvcRoadwayStateData& section) const {
        auto point = (own_ ? own_ : main_)->pointAt(station, offset);
        if (!point) return {};
        if (const auto* bent = section.sectionPlacement())
            if (const auto moved = bent->moved(*point, offset)) point = moved->point;
        return CxGePoint2d{point->x, point->y};
    }

    Opened<RvcDbAlignment> main_, own_;
    std::string_view assemblyBaseline_;
};

} // namespace

std::map<double, BoundaryPoints> regionBoundary(const RvcImpCorridor::BASELINE& baseline,
                                                const RvcImpCorridor::ASSEMBLY_INFO& region,
                                                std::string_view assemblyBaseline) {
    const auto* offset = assemblyBaseline.empty() ? nullptr : region.findOffsetBaseline(assemblyBaseline);
    const SectionPlacement placement(baseline.alignmentId, offset ? offset->offsetAlignmentId : CxDbObjectId(),
                                     assemblyBaseline);
    std::map<double, BoundaryPoints> boundary;
    for (const auto& [station, section] : region.stationData())
        if (const auto points = placement.place(station, section))
            boundary.emplace_hint(boundary.end(), station, *points);
    return boundary;
}

void BoundaryStrip::add(const std::map<double, BoundaryPoints>& boundary, const StationSpan& span) {
    const double t = CxGeContext::gTol.equalPoint;
    for (const auto& [station, points] : boundary) {
        if (RvcGeUtils::fuzzyLessThan(station, span.start, t) || RvcGeUtils::fuzzyGreaterThan(station, span.end, t))
            continue;
        right_.push_back(points.right);
        left_.push_back(points.left);
    }
}

void BoundaryStrip::finish(std::vector<std::vector<CxGePoint2d>>& outlines) {
    if (right_.size() > 1) {
        right_.insert(right_.end(), left_.rbegin(), left_.rend());
        outlines.push_back(std::move(right_));
    }
    right_.clear();
    left_.clear();
}
