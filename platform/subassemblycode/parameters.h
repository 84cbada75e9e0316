// Named values that drawing and subassembly code hand to each other.
//
// A rebuild copies such sets and looks values up for every subassembly at every station. So look-ups take any text
// without copying it, and what people read about a value is shared by all its copies.
#pragma once

#include "platform/common/copy_on_write.h"
#include "platform/framework/object_reference.h"
#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

#include <array>
#include <concepts>
#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <variant>
#include <vector>

class FieldList;
class RvcFilename;

/// The type of a value, and of all values of a map.
enum class ParamType : uint32_t { boolean = 1, integer, real, text, object, point, objects };

/// The kinds of parameters. The last two hold lists of objects to aim at: for offsets and for elevations.
enum class ParamKind : uint32_t {
    boolean = 1,
    integer,
    real,
    text,
    point,
    alignment,
    profile,
    surface,
    offsetTargets,
    elevationTargets
};
/// The kinds of parameters that say what a subassembly aims at.
inline constexpr std::array targetKinds = {ParamKind::alignment, ParamKind::profile, ParamKind::surface,
                                           ParamKind::offsetTargets, ParamKind::elevationTargets};
/// The type of the values of a kind; none: there is no such kind.
std::optional<ParamType> typeOf(ParamKind kind);

/// What a value is for. As a selector 0 and `both` admit every value, `input` and `output` that usage and `both`.
namespace Usage {
constexpr uint32_t input = 1, output = 2, both = 3;
constexpr bool admits(uint32_t selector, uint32_t usage) {
    return selector == 0 || selector == both || usage == both || usage == selector;
}
} // namespace Usage

struct ParamChoice {
    std::string name, text; // in the code, for people
    int32_t value = 0;
    bool operator==(const ParamChoice&) const = default;
    void fields(FieldList& file);
};

/// What an editor needs to know about a value.
struct ParamDescription {
    std::string displayName, description;
    int16_t order = 0;
    bool readOnly = false;
    uint32_t typeInfo = 0, format = 0; // kept and handed on
    std::optional<std::pair<double, double>> limits;
    std::vector<ParamChoice> choices; // of an integer; empty: any value
    bool operator==(const ParamDescription&) const = default;
    void fields(FieldList& file);
};

/// Names a parameter of a subassembly; it has the kind of the value which refers to it.
struct ParamReference {
    CxDbObjectId subassembly;
    std::string name;
    bool operator==(const ParamReference&) const = default;
    void fields(FieldList& file);
};

/// The value of a parameter, and what it is for. It holds, by type:
///
/// - boolean, integer, real, text: bool, int32_t, double, std::string
/// - object, objects: CxDbObjectId, std::vector<TesObjectReference>
/// - point: CxGePoint3d
///
/// Copies share a list of objects, which `getIf` also gives as a CopyOnWrite: many regions aim at the same lines.
struct RvcVantrelParamValue {
    explicit RvcVantrelParamValue(ParamType type = ParamType::boolean);
    ParamType type() const { return static_cast<ParamType>(value_.index() + 1); }

    /// The value as a `V`; empty for a value of another type, or a null id.
    template <class V> std::optional<V> get() const {
        const V* value = getIf<V>();
        if (!value) return {};
        if constexpr (std::same_as<V, CxDbObjectId>) {
            if (value->isNull()) return {};
        }
        return *value;
    }
    /// The value in place, without a copy; null when it is of another type.
    template <class V> const V* getIf() const {
        const auto* held = std::get_if<Held<V>>(&value_);
        if constexpr (std::same_as<V, Objects>)
            return held ? &**held : nullptr;
        else
            return held;
    }
    /// Stores a value of the type that this one has. False and unchanged: it is of another type.
    template <class V> bool set(V value) {
        using Own = std::conditional_t<std::convertible_to<V, std::string_view>, std::string, V>;
        auto* held = std::get_if<Held<Own>>(&value_);
        if (held) *held = Own(std::move(value));
        return held;
    }

    uint32_t usage = Usage::input;
    uint32_t selection = 0; // of a target list: which of its objects to take
    bool bySide = false;    // of a target list: whether the subassembly's side counts
    bool isDriven = false;  // something along the road gave it, no user

    /// The parameter that the value is taken from in a corridor; null: none.
    const ParamReference* reference() const { return reference_.isSharedWith({}) ? nullptr : &*reference_; }
    void setReference(ParamReference reference) { reference_ = std::move(reference); }
    void clearReference() { reference_.reset(); }
    /// Takes over what the other one holds, and nothing else of it. False and unchanged: it is of another type.
    bool takeValue(const RvcVantrelParamValue& other);

    const ParamDescription& description() const { return *description_; }
    /// Describes this value and its later copies.
    void describe(ParamDescription description) { description_ = std::move(description); }

    bool operator==(const RvcVantrelParamValue&) const = default;
    void fields(FieldList& file);

private:
    using Objects = std::vector<TesObjectReference>;
    template <class V> using Held = std::conditional_t<std::same_as<V, Objects>, CopyOnWrite<Objects>, V>;
    using Value = std::variant<bool, int32_t, double, std::string, CxDbObjectId, CxGePoint3d, CopyOnWrite<Objects>>;
    static Value emptyValue(ParamType type);

    Value value_; // in the order of ParamType
    CopyOnWrite<ParamReference> reference_;
    CopyOnWrite<ParamDescription> description_;
};

/// An object that is looked for in parameters. Many of them share one list of thousands of objects, which is searched
/// once.
class SoughtObject {
public:
    SoughtObject(CxDbObjectId id) : id_(id) {}
    /// Whether the value is the object, or a list that has it.
    bool isIn(const RvcVantrelParamValue& value) const;

private:
    CxDbObjectId id_;
    mutable std::unordered_map<const void*, bool> lists_; // those that were searched
};

/// Values of one type by name, in the order of their names; letter case counts. Copies share them until one is changed:
/// of the values that a subassembly runs with only few differ from station to station.
class RvcVantrelScriptParamMap {
public:
    using Values = std::map<std::string, RvcVantrelParamValue, std::less<>>;

    explicit RvcVantrelScriptParamMap(ParamType type) : type_(type) {}
    RvcVantrelScriptParamMap(const RvcVantrelScriptParamMap&) = default;
    RvcVantrelScriptParamMap(RvcVantrelScriptParamMap&&) = default;
    /// Takes over the values of a map of the same type; of another type nothing is taken over, and the type stays.
    RvcVantrelScriptParamMap& operator=(const RvcVantrelScriptParamMap& other);
    RvcVantrelScriptParamMap& operator=(RvcVantrelScriptParamMap&& other);

    ParamType paramType() const { return type_; }
    const Values& values() const { return *values_; }
    bool isEmpty() const { return values_->empty(); }
    size_t count(uint32_t selector) const;

    /// The value of this name; null when absent. Stays good until the value is removed. What is given out for changing
    /// is to be written to before the map is copied.
    RvcVantrelParamValue* find(std::string_view name);
    const RvcVantrelParamValue* find(std::string_view name) const;
    /// The value of this name: the one that is there, or a new one.
    RvcVantrelParamValue& add(std::string_view name);
    bool remove(std::string_view name);
    void clear(uint32_t selector = Usage::both);
    /// Copies the admitted values whole, in place of those of the same names.
    void merge(const RvcVantrelScriptParamMap& other, uint32_t selector);

    /// Whether a value names the object.
    bool refersTo(const SoughtObject& object) const;

    bool operator==(const RvcVantrelScriptParamMap&) const = default;
    void fields(FieldList& file);

private:
    ParamType type_;
    CopyOnWrite<Values> values_;
};

template <ParamType type> class TypedParamMap : public RvcVantrelScriptParamMap {
public:
    TypedParamMap() : RvcVantrelScriptParamMap(type) {}
    using RvcVantrelScriptParamMap::operator=;
};
using RvcVantrelScriptParamBoolMap = TypedParamMap<ParamType::boolean>;
using RvcVantrelScriptParamIntMap = TypedParamMap<ParamType::integer>;
using RvcVantrelScriptParamDoubleMap = TypedParamMap<ParamType::real>;
using RvcVantrelScriptParamStringMap = TypedParamMap<ParamType::text>;
using RvcVantrelScriptParamObjectMap = TypedParamMap<ParamType::object>;
using RvcVantrelScriptParamPointMap = TypedParamMap<ParamType::point>;
using RvcVantrelScriptParamMultipleObjectsMap = TypedParamMap<ParamType::objects>;

/// The parameters of a subassembly: a map for each kind.
class RvcVantrelParams {
public:
    RvcVantrelParams();

    /// The map of a kind, which must be one of ParamKind.
    RvcVantrelScriptParamMap& map(ParamKind kind) { return maps_.at(static_cast<size_t>(kind) - 1); }
    const RvcVantrelScriptParamMap& map(ParamKind kind) const { return maps_.at(static_cast<size_t>(kind) - 1); }

    /// Whether the selector admits no value. The two kinds of target lists count whatever it says.
    bool isEmpty(uint32_t selector) const { return count(selector) == 0; }
    size_t count(uint32_t selector) const;
    void clear(uint32_t selector = Usage::both);
    void clear(ParamKind kind, uint32_t selector);
    void merge(const RvcVantrelParams& other, uint32_t selector);

    /// The value of this name and kind; null when absent, and for a kind that does not exist.
    RvcVantrelParamValue* find(std::string_view name, ParamKind kind);
    const RvcVantrelParamValue* find(std::string_view name, ParamKind kind) const;
    /// The value of this name and kind, which is made where it is missing; null for a kind that does not exist.
    RvcVantrelParamValue* add(std::string_view name, ParamKind kind);
    bool remove(std::string_view name, ParamKind kind);

    bool operator==(const RvcVantrelParams&) const = default;
    void fields(FieldList& file);

private:
    std::array<RvcVantrelScriptParamMap, 10> maps_; // in the order of ParamKind
};

/// The text for people: for a number that text of the resource module, "" when it is missing; else the text itself.
std::string localisedText(std::string_view text, std::string_view module);

/// A row for an editor of parameters. Its `fields` serve undo records only.
struct RvcBaseParameterData {
    virtual ~RvcBaseParameterData() = default;
    virtual void fields(FieldList& file);

    std::string name, description, owner, groupName, baselineName;
    CxDbObjectId subassemblyId;
    RvcVantrelParamValue value;
    // Rows of logical names
    uint32_t targetKind = 0;
    int32_t baselineIndex = -1, regionIndex = -1;
    TesObjectReference target;
    std::string targetText;
};
