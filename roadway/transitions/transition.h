// How a parameter of a subassembly changes along a baseline of a corridor.
//
// A group names a subassembly and drives one of its parameters; each of its transitions leads the value from one
// station to another along a curve. Which subassembly object that is in each region stands in the group's region
// bindings.
//
// All of these are plain values. Stations are those of the baseline.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/common/guid.h"
#include "platform/common/shared_list.h"
#include "platform/subassemblycode/parameters.h"
#include "roadway/common/station_range.h"

#include <functional>
#include <initializer_list>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

class FieldList;

/// The curve along which a value changes. Drawings and exchange files have these numbers.
enum class RvcTransitionType : int32_t {
    linear = 0,
    bayTaper = 1, // parabola, line, parabola, a third each
    cubicIn = 2,
    cubicOut = 3,
    parabolicIn = 4,
    parabolicOut = 5,
    reverseParabolic = 6, // two parabolas that meet in the middle
};
enum class RvcTransitionSide : int32_t { right = 0, left = 1, none = 2 };

/// A whole number or a real one, as the parameter has it.
class RvcCorridorTransitionValue {
public:
    RvcCorridorTransitionValue(int32_t value) : value_(value) {}
    RvcCorridorTransitionValue(double value = 0) : value_(value) {}

    /// `integer` or `real`.
    ParamType type() const { return std::holds_alternative<int32_t>(value_) ? ParamType::integer : ParamType::real; }
    /// The kind of the parameters that hold such a value.
    ParamKind paramKind() const { return type() == ParamType::integer ? ParamKind::integer : ParamKind::real; }
    /// The value as a double, also when it is an integer.
    double asDouble() const {
        return std::visit([](auto value) { return static_cast<double>(value); }, value_);
    }
    /// Gives the parameter this value. False and unchanged: the parameter holds another type.
    bool applyToParamValue(RvcVantrelParamValue& parameter) const {
        return std::visit([&](auto value) { return parameter.set(value); }, value_);
    }
    /// Compares real numbers within the point tolerance. Values of different types are never equal.
    bool isEqualTo(const RvcCorridorTransitionValue& other) const;
    void fields(FieldList& file);

private:
    std::variant<int32_t, double> value_;
};

/// The subassemblies that are driven in each region, by its GUID; null where none is to be driven. Copies share them
/// until one is changed: a road may have thousands of regions, and each edit of its transitions copies these.
class RegionBindings {
public:
    using Map = std::multimap<Guid, CxDbObjectId>;
    using value_type = Map::value_type;
    using const_iterator = Map::const_iterator;
    using iterator = const_iterator;

    RegionBindings() = default;
    RegionBindings(std::initializer_list<value_type> bindings) : map_(Map(bindings)) {}

    const_iterator begin() const { return map_->begin(); }
    const_iterator end() const { return map_->end(); }
    size_t size() const { return map_->size(); }
    bool empty() const { return map_->empty(); }
    bool contains(const Guid& region) const { return map_->contains(region); }
    const_iterator find(const Guid& region) const { return map_->find(region); }
    auto equal_range(const Guid& region) const { return map_->equal_range(region); }

    void emplace(const Guid& region, CxDbObjectId subassembly) { map_.write().emplace(region, subassembly); }
    void clear() { map_.reset(); }
    /// Drives another subassembly in a region. False and unchanged: the old one is not driven there.
    bool replace(const Guid& region, CxDbObjectId old, CxDbObjectId now);
    /// Keeps the bindings of a region that has another GUID now.
    void renameRegion(const Guid& old, const Guid& now);

    bool operator==(const RegionBindings&) const = default;
    void fields(FieldList& file);
    /// Shares them with equal ones that one of the last few calls had.
    void shareRepeated() { map_.shareRepeated(); }
    /// Stands for the bindings as long as these and their copies are there: copies that share them have the same.
    const void* identity() const { return &*map_; }

private:
    CopyOnWrite<Map> map_;
};

struct RvcCorridorTransition {
    Guid id = Guid::create();
    RegionBindings saByRegion; // kept for other modules: what is driven is said by those of the group
    std::string param;
    std::optional<double> startStation, endStation;
    std::optional<RvcCorridorTransitionValue> startValue, endValue;
    RvcTransitionType transitionType = RvcTransitionType::linear;
    RvcTransitionSide saSide = RvcTransitionSide::none;

    /// Whether it has an effect: it leads from a station to a later one, from a value to another of the same type.
    bool isComplete() const;
    /// Whether the parameter, a station or a value is missing, whatever order and types the others have.
    bool hasMissingFields() const;
    /// The stretch from start to end; none unless the end lies behind the start.
    std::optional<StationSpan> span() const;

    /// Moves the transition along with its line. Where that runs the other way, the curve leads back from its end.
    void moveStations(const StationMove& move);

    /// The stretch that both transitions cover; none when they only touch.
    std::optional<StationSpan> overlapWith(const RvcCorridorTransition& other) const;

    /// Compares two transitions: stations and real values within the point tolerance.
    bool isEqualTo(const RvcCorridorTransition& other, bool withBindings) const;
    bool operator==(const RvcCorridorTransition& other) const { return isEqualTo(other, true); }
    /// Files all of it, for copies of its corridor. Drawings have transitions as text, see transition_json.h.
    void fields(FieldList& file);

    // ---- What only other modules call
    /// The stretches of this transition that others cover, joined and in order.
    std::vector<StationSpan> overlapsWithTransitions(std::span<const RvcCorridorTransition> others) const;
    /// The stretches of this transition that the spans, which are in the order of their starts, leave free.
    std::vector<StationSpan> uncoveredRanges(std::span<const StationSpan> covered) const;
};

struct RvcCorridorTransitionGroup {
    enum class NameType : int32_t {
        subassembly = 0, // `saName` is the name of the subassembly
        code = 1,        // `saName` is the name of its code's class or macro
    };

    Guid id = Guid::create();
    RegionBindings saByRegion;
    std::string name, comment;
    bool stationLock = false; // the transitions keep their distances when one of them is moved
    Guid baseline;
    std::string saName;
    NameType nameType = NameType::subassembly;
    std::vector<RvcCorridorTransition> transitions;

    /// The parameter of a transition; "" for a place without a transition.
    const std::string& parameterAt(size_t transition) const;
    /// The side of the first transition; `none` for a group without transitions.
    RvcTransitionSide side() const;
    /// Moves every station that is set.
    void shiftStations(double distance);
    bool isEqualTo(const RvcCorridorTransitionGroup& other, bool withBindings) const;
    bool operator==(const RvcCorridorTransitionGroup& other) const { return isEqualTo(other, true); }
    void fields(FieldList& file);

    // ---- What only other modules call
    /// Gives one of the transitions another start or end. Under the station lock all stations move as far as this one.
    void setTransitionStart(size_t transition, std::optional<double> station) {
        setStation(transition, &RvcCorridorTransition::startStation, station);
    }
    void setTransitionEnd(size_t transition, std::optional<double> station) {
        setStation(transition, &RvcCorridorTransition::endStation, station);
    }

private:
    using Station = std::optional<double> RvcCorridorTransition::*;
    void setStation(size_t transition, Station end, std::optional<double> station);
};
/// Undo keeps the list of each edit, which has all groups of the baseline.
using RvcCorridorTransitionGroupVector = SharedList<RvcCorridorTransitionGroup>;

/// Leaves each group with one parameter: the transitions of others go into groups of their own behind it, "Name(1)",
/// "Name(2)" and so on. Groups that have no more than one stay as they are.
void normalizeTransitionGroups(RvcCorridorTransitionGroupVector& groups);

/// Edits the bindings that the groups and their transitions have. Those that share bindings share the edited ones, and
/// groups whose bindings stay as they are are not touched.
void editBindings(RvcCorridorTransitionGroupVector& groups, const std::function<void(RegionBindings&)>& edit);

/// The version of an exchange format. Read is what lies from `current` on, below `limit`.
struct RvcTransitionCodecVersion {
    int32_t major = 0, minor = 0;

    static const RvcTransitionCodecVersion current, limit;
    bool isReadable() const { return *this >= current && *this < limit; }

    std::string toString() const;
    /// Reads a version; 0.0 for any text but two numbers with a full stop between them.
    static RvcTransitionCodecVersion fromString(std::string_view text);
    auto operator<=>(const RvcTransitionCodecVersion&) const = default;
};
inline constexpr RvcTransitionCodecVersion RvcTransitionCodecVersion::current{1, 0};
inline constexpr RvcTransitionCodecVersion RvcTransitionCodecVersion::limit{2, 0};

/// The description of stations that a baseline was given for a transition; letter case does not count.
constexpr std::string_view corridorTransitionStationText = "Corridor Transition Station";
