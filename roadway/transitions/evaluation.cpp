#include "roadway/transitions/evaluation.h"

#include "platform/geometry/fuzzy.h"
#include "platform/geometry/path_boxes.h"

#include <cmath>

using namespace RvcGeUtils;

namespace RvcCorridorTransitionUtils {

namespace {

double square(double x) { return x * x; }
double cube(double x) { return x * x * x; }

/// Cuts a value off towards zero, but not for the sake of a rounding error of the curve.
int32_t wholeNumber(double value) {
    const double nearest = std::round(value);
    return static_cast<int32_t>(fuzzyEqual(value, nearest, 1e-6) ? nearest : std::trunc(value));
}

/// Stores a value for the subassemblies that the group drives in the region.
void store(ValuesBySubassembly& values, const RvcCorridorTransitionGroup& group, const Guid& region,
           const std::string& parameter, const RvcCorridorTransitionValue& value) {
    const auto [begin, end] = group.saByRegion.equal_range(region);
    for (auto binding = begin; binding != end; ++binding)
        if (!binding->second.isNull()) values[binding->second].insert_or_assign(parameter, value);
}

/// Finds the differences, down through regions, stations and subassemblies to the values. What a level has in only one
/// of the maps goes over as a whole.
template <class Values>
void compare(const Values& old, const Values& now, Values& added, Values& removed, Values& changed) {
    for (const auto& [key, value] : now)
        if (!old.contains(key)) added.emplace(key, value);
    for (const auto& [key, value] : old) {
        const auto there = now.find(key);
        if (there == now.end())
            removed.emplace(key, value);
        else if constexpr (std::is_same_v<Values, ValuesByParameter>) {
            if (!value.isEqualTo(there->second)) changed.emplace(key, value);
        } else {
            typename Values::mapped_type parts[3];
            compare(value, there->second, parts[0], parts[1], parts[2]);
            Values* const into[] = {&added, &removed, &changed};
            for (size_t i = 0; i < 3; ++i)
                if (!parts[i].empty()) into[i]->emplace(key, std::move(parts[i]));
        }
    }
}

} // namespace

std::optional<double> evaluateCurve(const StationSpan& span, double station, double startValue, double endValue,
                                    RvcTransitionType type) {
    const double d = endValue - startValue;
    const double t = (station - span.start) / (span.end - span.start);
    const double tolerance = CxGeContext::gTol.equalPoint;
    switch (type) {
    case RvcTransitionType::linear: return d * t + startValue;
    case RvcTransitionType::bayTaper:
        if (fuzzyLessThan(t, 1.0 / 3, tolerance)) return t * t * 9 * (d * 0.25) + startValue;
        if (!fuzzyLessThan(t, 2.0 / 3, tolerance)) return endValue - square(1 - t) * 9 * (d * 0.25);
        return (3 * t - 1) * (d * 0.5) + (d * 0.25 + startValue);
    case RvcTransitionType::cubicIn: return endValue - cube(1 - t) * d;
    case RvcTransitionType::cubicOut: return cube(t) * d + startValue;
    case RvcTransitionType::parabolicIn: return endValue - square(1 - t) * d;
    case RvcTransitionType::parabolicOut: return square(t) * d + startValue;
    case RvcTransitionType::reverseParabolic:
        if (fuzzyLessThan(t, 0.5, tolerance)) return square(2 * t) * (d * 0.5) + startValue;
        return endValue - square(2 * (1 - t)) * (d * 0.5);
    }
    return {};
}

std::optional<RvcCorridorTransitionValue> valueAtStation(const RvcCorridorTransition& transition, double station) {
    if (!transition.isComplete()) return {};
    const StationSpan span = *transition.span();
    if (!span.covers(station)) return {};

    const double startValue = transition.startValue->asDouble(), endValue = transition.endValue->asDouble();
    if (transition.startValue->type() == ParamType::real) {
        const auto value = evaluateCurve(span, station, startValue, endValue, transition.transitionType);
        return value ? std::optional<RvcCorridorTransitionValue>(*value) : std::nullopt;
    }
    // A station that was stored a little short of an end has the whole number of that end.
    const double inside = std::clamp(station, span.start, span.end);
    const double exact = fuzzyEqual(inside, span.end, corridorTolerance)     ? span.end
                         : fuzzyEqual(inside, span.start, corridorTolerance) ? span.start
                                                                             : inside;
    const auto value = evaluateCurve(span, exact, startValue, endValue, transition.transitionType);
    return value ? std::optional<RvcCorridorTransitionValue>(wholeNumber(*value)) : std::nullopt;
}

RegionTransitions::RegionTransitions(const Guid& region, const RvcCorridorTransitionGroupVector& groups)
    : region_(region) {
    std::vector<PlanBox> spans;
    for (const RvcCorridorTransitionGroup& group : groups) {
        if (!group.saByRegion.contains(region)) continue;
        for (const RvcCorridorTransition& transition : group.transitions) {
            if (!transition.isComplete()) continue;
            entries_.push_back({group, transition});
            spans.push_back({{*transition.startStation, 0}, {*transition.endStation, 0}});
            spans.back().expandBy(2 * corridorTolerance);
        }
    }
    spans_ = PlanBoxTree(spans);
}

ValuesBySubassembly RegionTransitions::valuesAt(double station) const {
    ValuesBySubassembly values;
    for (const size_t i : boxesTouching(spans_, {{station, 0}, {station, 0}}))
        if (const auto value = valueAtStation(entries_[i].transition, station))
            store(values, entries_[i].group, region_, entries_[i].transition.param, *value);
    return values;
}

ValuesByRegion evaluateGroups(const std::set<double>& stations, bool addEnds,
                              const std::function<std::vector<Guid>(double)>& regionsAt,
                              const RvcCorridorTransitionGroupVector& groups) {
    ValuesByRegion values;
    for (const RvcCorridorTransitionGroup& group : groups)
        for (const RvcCorridorTransition& transition : group.transitions) {
            if (!transition.isComplete()) continue;
            const StationSpan span = *transition.span();
            std::set<double> inside(stations.lower_bound(span.start - corridorTolerance),
                                    stations.upper_bound(span.end + corridorTolerance));
            if (addEnds) inside.insert({span.start, span.end});
            for (const double station : inside)
                if (const auto value = valueAtStation(transition, station))
                    for (const Guid& region : regionsAt(station))
                        if (group.saByRegion.contains(region))
                            store(values[region][station], group, region, transition.param, *value);
        }
    return values;
}

std::set<Guid> RvcCorridorTransitionChange::regions() const {
    std::set<Guid> regions;
    for (const ValuesByRegion* values : {&added, &removed, &changed})
        for (const auto& [region, stations] : *values)
            regions.insert(region);
    return regions;
}

RvcCorridorTransitionChange compareEvaluations(const ValuesByRegion& old, const ValuesByRegion& now) {
    RvcCorridorTransitionChange change;
    compare(old, now, change.added, change.removed, change.changed);
    return change;
}

} // namespace RvcCorridorTransitionUtils
