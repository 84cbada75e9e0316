#include "roadway/transitions/transition.h"

#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/geometry/fuzzy.h"
#include "platform/host/db/field_list.h"

using namespace RvcGeUtils;

namespace {

double pointTolerance() { return CxGeContext::gTol.equalPoint; }

template <class Value, class Equal>
bool areEqual(const std::optional<Value>& a, const std::optional<Value>& b, Equal equal) {
    return a && b ? equal(*a, *b) : a.has_value() == b.has_value();
}

/// Splits a group into one for each parameter, in the order in which the parameters first occur.
std::vector<RvcCorridorTransitionGroup> splitByParameter(RvcCorridorTransitionGroup group) {
    std::vector<RvcCorridorTransitionGroup> split;
    for (RvcCorridorTransition& transition : std::exchange(group.transitions, {})) {
        auto place = std::ranges::find(split, transition.param, [](auto& each) { return each.parameterAt(0); });
        if (place == split.end()) {
            place = split.insert(place, group);
            if (split.size() > 1) {
                place->id = Guid::create();
                place->name = formatText("%s(%d)", group.name, static_cast<int32_t>(split.size() - 1));
            }
        }
        place->transitions.push_back(std::move(transition));
    }
    if (split.empty()) split.push_back(std::move(group));
    return split;
}

} // namespace

bool RvcCorridorTransitionValue::isEqualTo(const RvcCorridorTransitionValue& other) const {
    if (type() != other.type()) return false;
    return type() == ParamType::integer ? value_ == other.value_
                                        : fuzzyEqual(asDouble(), other.asDouble(), pointTolerance());
}

void RvcCorridorTransitionValue::fields(FieldList& file) {
    bool isWhole = type() == ParamType::integer;
    file.value(isWhole);
    double value = asDouble();
    file.value(value);
    if (file.reading()) *this = isWhole ? RvcCorridorTransitionValue(static_cast<int32_t>(value)) : value;
}

bool RegionBindings::replace(const Guid& region, CxDbObjectId old, CxDbObjectId now) {
    const auto isOld = [&](const auto& binding) { return binding.second == old; };
    if (const auto [first, last] = equal_range(region); std::none_of(first, last, isOld)) return false;
    const auto [first, last] = map_.write().equal_range(region);
    for (auto binding = first; binding != last; ++binding)
        if (isOld(*binding)) binding->second = now;
    return true;
}

void RegionBindings::renameRegion(const Guid& old, const Guid& now) {
    if (!contains(old)) return;
    Map& map = map_.write();
    while (auto binding = map.extract(old)) {
        binding.key() = now;
        map.insert(std::move(binding));
    }
}

void RegionBindings::fields(FieldList& file) {
    Map map = *map_;
    file.map(map, [&](Guid& region, CxDbObjectId& subassembly) {
        file.value(region);
        bool isLeftOut = subassembly.isNull();
        file.value(isLeftOut);
        file.softPointer(subassembly);
        if (subassembly.isNull() && !isLeftOut) region = Guid(); // it has stayed behind in another drawing
    });
    if (map != *map_) map_ = std::move(map);
}

void RvcCorridorTransition::fields(FieldList& file) {
    file.value(id);
    file.value(saByRegion);
    file.value(param);
    for (std::optional<double>* station : {&startStation, &endStation})
        file.optional(*station);
    for (std::optional<RvcCorridorTransitionValue>* value : {&startValue, &endValue})
        file.optional(*value);
    file.valueAs<int32_t>(transitionType);
    file.valueAs<int32_t>(saSide);
}

void RvcCorridorTransitionGroup::fields(FieldList& file) {
    file.value(id);
    file.value(saByRegion);
    file.value(name);
    file.value(comment);
    file.value(stationLock);
    file.value(baseline);
    file.value(saName);
    file.valueAs<int32_t>(nameType);
    file.list(transitions);
}

bool RvcCorridorTransition::hasMissingFields() const {
    return !startStation || !endStation || !startValue || !endValue || param.empty();
}

std::optional<StationSpan> RvcCorridorTransition::span() const {
    if (!startStation || !endStation || !fuzzyGreaterThan(*endStation, *startStation, corridorTolerance)) return {};
    return StationSpan{*startStation, *endStation};
}

bool RvcCorridorTransition::isComplete() const {
    return !hasMissingFields() && span() && startValue->type() == endValue->type();
}

/// The curve that looks the same when it is walked the other way.
static RvcTransitionType reversed(RvcTransitionType type) {
    using enum RvcTransitionType;
    switch (type) {
    case cubicIn: return cubicOut;
    case cubicOut: return cubicIn;
    case parabolicIn: return parabolicOut;
    case parabolicOut: return parabolicIn;
    default: return type;
    }
}

void RvcCorridorTransition::moveStations(const StationMove& move) {
    for (std::optional<double>* station : {&startStation, &endStation})
        if (*station) *station = move(**station);
    move.exchange(startStation, endStation);
    move.exchange(startValue, endValue);
    if (move.isReversed) transitionType = reversed(transitionType);
}

std::optional<StationSpan> RvcCorridorTransition::overlapWith(const RvcCorridorTransition& other) const {
    const auto own = span(), theirs = other.span();
    if (!own || !theirs) return {};
    return intersectRanges(*own, *theirs);
}

std::vector<StationSpan>
RvcCorridorTransition::overlapsWithTransitions(std::span<const RvcCorridorTransition> others) const {
    std::vector<StationSpan> overlaps;
    for (const RvcCorridorTransition& other : others)
        if (const auto overlap = overlapWith(other)) overlaps.push_back(*overlap);
    mergeStationRanges(overlaps);
    return overlaps;
}

std::vector<StationSpan> RvcCorridorTransition::uncoveredRanges(std::span<const StationSpan> covered) const {
    const auto own = span();
    if (!own) return {};
    std::vector<StationSpan> gaps;
    double reached = own->start;
    for (const StationSpan& each : covered) {
        if (fuzzyGreaterThanEq(each.start, own->end, corridorTolerance)) break;
        if (fuzzyGreaterThan(each.start, reached, corridorTolerance)) gaps.push_back({reached, each.start});
        reached = std::max(reached, each.end);
    }
    if (fuzzyLessThan(reached, own->end, corridorTolerance)) gaps.push_back({reached, own->end});
    return gaps;
}

bool RvcCorridorTransition::isEqualTo(const RvcCorridorTransition& other, bool withBindings) const {
    const auto sameStation = [](double a, double b) { return fuzzyEqual(a, b, pointTolerance()); };
    const auto sameValue = [](auto& a, auto& b) { return a.isEqualTo(b); };
    return id == other.id && param == other.param && areEqual(startStation, other.startStation, sameStation) &&
           areEqual(endStation, other.endStation, sameStation) && areEqual(startValue, other.startValue, sameValue) &&
           areEqual(endValue, other.endValue, sameValue) && transitionType == other.transitionType &&
           saSide == other.saSide && (!withBindings || saByRegion == other.saByRegion);
}

const std::string& RvcCorridorTransitionGroup::parameterAt(size_t transition) const {
    static const std::string none;
    return transition < transitions.size() ? transitions[transition].param : none;
}

RvcTransitionSide RvcCorridorTransitionGroup::side() const {
    return transitions.empty() ? RvcTransitionSide::none : transitions[0].saSide;
}

void RvcCorridorTransitionGroup::shiftStations(double distance) {
    for (RvcCorridorTransition& transition : transitions)
        for (std::optional<double>* station : {&transition.startStation, &transition.endStation})
            if (*station) **station += distance;
}

void RvcCorridorTransitionGroup::setStation(size_t transition, Station end, std::optional<double> station) {
    if (transition >= transitions.size()) return;
    std::optional<double>& old = transitions[transition].*end;
    if (stationLock && old && station) shiftStations(*station - *old);
    old = station;
}

bool RvcCorridorTransitionGroup::isEqualTo(const RvcCorridorTransitionGroup& other, bool withBindings) const {
    if (this == &other) return true; // lists share them
    return id == other.id && name == other.name && nameType == other.nameType && comment == other.comment &&
           stationLock == other.stationLock && baseline == other.baseline && saName == other.saName &&
           (!withBindings || saByRegion == other.saByRegion) &&
           std::ranges::equal(transitions, other.transitions,
                              [&](auto& a, auto& b) { return a.isEqualTo(b, withBindings); });
}

void normalizeTransitionGroups(RvcCorridorTransitionGroupVector& groups) {
    const auto hasSeveral = [](const RvcCorridorTransitionGroup& group) {
        return std::ranges::any_of(group.transitions, [&](auto& each) { return each.param != group.parameterAt(0); });
    };
    if (std::ranges::none_of(std::as_const(groups), hasSeveral)) return;
    RvcCorridorTransitionGroupVector normal;
    for (RvcCorridorTransitionGroup& group : groups)
        std::ranges::move(splitByParameter(std::move(group)), std::back_inserter(normal));
    groups = std::move(normal);
}

void editBindings(RvcCorridorTransitionGroupVector& groups, const std::function<void(RegionBindings&)>& edit) {
    const RvcCorridorTransitionGroupVector before = groups;
    std::map<const void*, RegionBindings> edited; // by what they were
    const auto changed = [&](const RegionBindings& old) -> const RegionBindings* {
        const auto [place, isNew] = edited.try_emplace(old.identity(), old);
        if (isNew) edit(place->second);
        return place->second.identity() == old.identity() ? nullptr : &place->second;
    };
    for (size_t i = 0; i < before.size(); ++i) {
        if (const RegionBindings* now = changed(before[i].saByRegion)) groups[i].saByRegion = *now;
        for (size_t j = 0; j < before[i].transitions.size(); ++j)
            if (const RegionBindings* now = changed(before[i].transitions[j].saByRegion))
                groups[i].transitions[j].saByRegion = *now;
    }
}

std::string RvcTransitionCodecVersion::toString() const { return formatText("%d.%d", major, minor); }

RvcTransitionCodecVersion RvcTransitionCodecVersion::fromString(std::string_view text) {
    const size_t stop = text.find('.');
    if (stop == std::string_view::npos) return {};
    const auto major = RvcWin32Utils::toInteger(text.substr(0, stop)),
               minor = RvcWin32Utils::toInteger(text.substr(stop + 1));
    return major && minor ? RvcTransitionCodecVersion{*major, *minor} : RvcTransitionCodecVersion{};
}
