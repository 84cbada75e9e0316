/*
 * Works out how far the groups of an assembly are lifted at one station so that the road turns
 * about the axis its alignment asks for. The constructor decides whether there is anything to do;
 * add() then records how each subassembly leans after it has run. Once all have run, lifts()
 * chooses a pivot and adds up the leans from there along the parents to the baseline. Problems are
 * gathered on the way, and restart() drops the recorded leans when everything runs again.
 */
#include "roadway/assembly/axis_of_rotation.h"

#include "platform/alignments/alignment.h"
#include "platform/geometry/fuzzy.h"
#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

using namespace RvcGeUtils;

double tolerance() { return CxGeContext::gTol.equalPoint; }
bool isZero(double value) { return fuzzyEqual(value, 0, tolerance()); }

// Compares two traits, divided or not and plane or crowned, with the type of the assembly. A
// dividedCrowned assembly with a divided but plane axis does not suit. A railway never does, and
// `other` takes any axis.
bool suits(AssemblyType type, const AxisOfRotation& axis) {
    const bool isDivided = axis.road == AxisOfRotation::divided, isPlane = axis.shape == AxisOfRotation::plane;
    switch (type) {
    case AssemblyType::undividedCrowned: return !isDivided && !isPlane;
    case AssemblyType::undividedPlanar: return !isDivided && isPlane;
    case AssemblyType::dividedCrowned: return isDivided && !isPlane;
    case AssemblyType::dividedPlanar: return isDivided && isPlane;
    case AssemblyType::railway: return false;
    case AssemblyType::other: return true;
    }
    return true;
}

/// Whether the code says, with a boolean or with a number, that the road cannot turn about the subassembly.
bool isUnsupported(CxDbObjectId subassembly, const RvcRoadwayStateData& results) {
    constexpr std::string_view name = RvcDbSubassembly::seAorUnsupportedName;
    // The parameter is looked up under both kinds, since one name may be stored as either. As a
    // number only exactly 1 counts; 2 does not.
    const auto* yes = results.findSubassemblyParam(subassembly, name, ParamKind::boolean);
    const auto* one = results.findSubassemblyParam(subassembly, name, ParamKind::integer);
    return (yes && yes->get<bool>() == true) || (one && one->get<int32_t>() == 1);
}

struct Span {
    double low = 0, high = 0;
};

/// The offsets between which a section lies. Not for a section without points.
Span offsetsOf(const RvcSubassemblyData& section) {
    // For an empty range both iterators would be the end, which must not be read; hence the rule
    // above.
    const auto [low, high] = std::ranges::minmax_element(section.points(), {}, &RvcSubassemblyPointData::y);
    return {low->y, high->y};
}

} // namespace

AxisOfRotationPass::AxisOfRotationPass(const RvcDbAlignment& alignment, double station, AssemblyType type,
                                       size_t groupCount, bool suppress)
    : alignment_(alignment),
      station_(station) {
    // Without an axis at this station the pass stays off and reports no problem.
    const std::optional<AxisOfRotation> axis = alignment.axisOfRotationAt(station);
    if (!axis) return;
    axis_ = *axis;
    const bool isDivided = axis_.road == AxisOfRotation::divided;
    const bool ofEachRoadway = axis_.mode == AxisOfRotation::centreOfEachRoadway;
    const bool aboutCentre = axis_.mode == AxisOfRotation::centre || ofEachRoadway;
    problems_.unsuitedType = !suits(type, axis_);
    problems_.oneGroup = isDivided && aboutCentre && groupCount == 1;
    // Turning about the centre needs no lift, as the baseline is already there. The exception is a
    // divided road that turns about the centre of each roadway: its centres lie away from the
    // baseline. An undivided road in that mode counts as turning about its baseline.
    const bool aboutBaseline = aboutCentre && !(isDivided && ofEachRoadway);
    if (problems_.oneGroup || aboutBaseline || axis_.mode == AxisOfRotation::unusable) return;

    problems_.suppressed = suppress;
    // An active pass begins with the problem set, and add() clears it at the first subassembly
    // that offers a pivot. A suppressed pass is off and does not report it.
    isOn_ = problems_.noPivot = !suppress;
}

double AxisOfRotationPass::Lean::adjustmentAt(double offset) const {
    // Without a width there is no slope to interpolate, and the division below would be by zero.
    if (isZero(second - first)) return adjustment;
    // Beyond its ends a subassembly leans no further. With first 0, second 4 and adjustment -0.08,
    // offset 2 gives -0.04, and offset 6 is held at 4 and gives -0.08. It works leftwards too:
    // with second -4, offset -1 gives -0.02.
    const double inside = std::clamp(offset, std::min(first, second), std::max(first, second));
    return adjustment * (inside - first) / (second - first);
}

void AxisOfRotationPass::add(CxDbObjectId subassembly, const std::string& groupName, const RvcSubassemblyData& section,
                             const AxisOfRotationRecord& record) {
    // Comes before the early return, so that a new run without a record leaves no old lean behind.
    // It also makes room for emplace, which would not replace an entry.
    leans_.erase(subassembly);
    if (!isOn_ || !record.isSet) return;
    Lean lean{.groupName = groupName};
    Span span;
    // A section without points never becomes a pivot. pivotOf relies on a pivot having points when
    // it asks for the offsets.
    if (!section.points().empty()) {
        span = offsetsOf(section);
        lean.hasPivot = record.hasPivot;
        lean.pivotIndex = record.pivotIndex;
    }
    // The subassembly leans from its inner to its outer end
    const auto side = section.findParam("Side", ParamKind::integer);
    const bool isOnRight = side && side.value->get<int32_t>() == 0;
    const bool reachesLeft = fuzzyLessThan(span.low, 0, tolerance());
    const bool reachesRight = fuzzyGreaterThan(span.high, 0, tolerance());
    // The inner end is the one nearer the baseline. A section from 0 to 3.6 runs right, so first
    // is 0 and second 3.6; one from -3.6 to 0 runs left, so first is 0 and second -3.6. Only when
    // it reaches to both sides does the Side parameter decide. Offsets in the record go before all
    // this.
    const bool runsRight = !reachesLeft || (reachesRight && isOnRight);
    lean.first = record.hasOffsets ? record.firstOffset : runsRight ? span.low : span.high;
    lean.second = record.hasOffsets ? record.secondOffset : runsRight ? span.high : span.low;
    if (!isZero(lean.second - lean.first)) {
        lean.adjustment = alignment_.elevationAdjustment(station_, lean.first, lean.second);
    }
    // A lean without a pivot is kept, because it still counts when it lies between a pivot and the
    // baseline.
    if (!lean.hasPivot && isZero(lean.adjustment)) return;
    if (lean.hasPivot) problems_.noPivot = false;
    leans_.emplace(subassembly, std::move(lean));
}

void AxisOfRotationPass::restart() {
    leans_.clear();
    // What the constructor found stays, since it does not depend on the runs.
    problems_.noPivot = isOn_;
}

std::optional<AxisOfRotationPass::Pivot> AxisOfRotationPass::pivotOf(const std::string* groupName,
                                                                     const RvcRoadwayStateData& results) const {
    struct Candidate {
        const CxDbObjectId subassembly;
        const Lean& lean;
        const RvcSubassemblyData& section;
        double place; // of its origin in the assembly
        Span span;
    };
    std::vector<Candidate> candidates;
    for (const auto& [id, lean] : leans_) {
        const RvcSubassemblyData* section = results.getSubassemblyData(id);
        const auto shift = results.subassemblyShift(id);
        if (!lean.hasPivot || (groupName && lean.groupName != *groupName) || !section || !shift) continue;
        const Span own = offsetsOf(*section);
        // The shift brings the offsets of all candidates into those of the assembly, so that they
        // can be compared: 0 to 3.6 with a shift of 1.5 becomes 1.5 to 5.1. The pivots returned
        // below are in the subassembly's own offsets again.
        candidates.push_back({id, lean, *section, shift->y, {own.low + shift->y, own.high + shift->y}});
    }
    if (candidates.empty()) return {};
    const Candidate& left = *std::ranges::min_element(candidates, {}, [](auto& each) { return each.span.low; });
    const Candidate& right = *std::ranges::max_element(candidates, {}, [](auto& each) { return each.span.high; });
    if (axis_.mode != AxisOfRotation::centreOfEachRoadway) {
        return axis_.isLeftEdge() ? Pivot{left.subassembly, left.span.low - left.place}
                                  : Pivot{right.subassembly, right.span.high - right.place};
    }
    // The crown, when the code names one; else the middle
    for (const Candidate& each : candidates) {
        // A negative index means that no crown is named. Candidates stand in the order of their
        // ids, so the first of them with a crown point wins.
        if (const auto* point = each.lean.pivotIndex < 0 ? nullptr : each.section.point(each.lean.pivotIndex))
            return Pivot{each.subassembly, point->y};
    }
    // For spans from 1 to 5 and from 5 to 9 the middle is 5. If it falls into a gap between
    // candidates, there is no pivot.
    const double middle = (left.span.low + right.span.high) / 2;
    for (const Candidate& each : candidates) {
        if (each.span.low <= middle && middle <= each.span.high) return Pivot{each.subassembly, middle - each.place};
    }
    return {};
}

double AxisOfRotationPass::liftAt(const Pivot& pivot, const RvcRoadwayStateData& results) {
    double lift = 0, offset = pivot.offset;
    CxDbObjectIdArray passed;
    // Follows the parents towards the baseline. The list of ids passed ends the walk if the
    // parents should form a ring.
    for (CxDbObjectId id = pivot.subassembly; std::ranges::find(passed, id) == passed.end();) {
        passed.push_back(id);
        if (const auto lean = leans_.find(id); lean != leans_.end()) {
            // Counts the lean at the place where the chain touches this subassembly: the pivot at
            // first, then the point from which the child hangs. A pivot with -0.08 on a parent
            // with -0.05 at that point gives -0.13.
            lift += lean->second.adjustmentAt(offset);
        } else if (isUnsupported(id, results)) {
            problems_.unsupported.push_back(id);
        }
        const RvcAssemblyReferencePair* entry = results.getAssemblyData().findSubassemblyEntry(id);
        if (!entry || entry->parent.isEmpty()) break;
        id = entry->parent.id();
        const RvcSubassemblyData* parent = results.getSubassemblyData(id);
        const auto* point = parent ? parent->attachmentPoint(entry->pointIndex, entry->point) : nullptr;
        offset = point ? point->y : 0;
    }
    return lift;
}

AxisOfRotationPass::Lifts AxisOfRotationPass::lifts(const RvcRoadwayStateData& results) {
    Lifts lifts;
    if (!isOn_ || problems_.noPivot) return lifts;
    const auto lift = [&](const std::string& groupName, double by) {
        if (!isZero(by)) lifts.emplace(groupName, by);
    };
    const std::vector<std::string> groups = results.getAssemblyData().getGroupNames();
    // An undivided road turns as one piece: one pivot from all groups gives one lift for all of
    // them.
    if (axis_.road != AxisOfRotation::divided) {
        const auto pivot = pivotOf(nullptr, results);
        const double common = pivot ? liftAt(*pivot, results) : 0;
        for (const std::string& group : groups)
            lift(group, common);
        return lifts;
    }
    for (const std::string& group : groups) {
        // On a divided road each group has its own pivot. A group without one is reported only if
        // something in it leans; otherwise it just stays.
        if (const auto pivot = pivotOf(&group, results))
            lift(group, liftAt(*pivot, results));
        else if (std::ranges::any_of(leans_, [&](auto& each) { return each.second.groupName == group; }))
            problems_.groupsWithoutPivot.push_back(group);
    }
    return lifts;
}
