// What attributes are called, how they are edited and when they apply.
//
// Each room has a table of them, a row an attribute.
#pragma once

#include "platform/attributes/value_kind.h"
#include "platform/host/db/object_id.h"
#include "platform/host/rx/object.h"

#include <cstdint>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class IRvcAttributeBin;
class RvcAttribute;

struct Range {
    double lowest, highest;
    bool withLowest = true, withHighest = true;
    bool contains(double value) const {
        return (withLowest ? value >= lowest : value > lowest) && (withHighest ? value <= highest : value < highest);
    }
};
inline constexpr Range anyNumber{std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max()},
    fromZero{0, anyNumber.highest}, aboveZero{0, anyNumber.highest, false};

struct Choice {
    int32_t value;
    ResourceText text;
};

/// Names the attributes that do not apply while a choice has this value.
struct ChoiceRule {
    int32_t value;
    std::vector<uint32_t> excluded;
};

/// Headings under which panels show attributes of many kinds of objects.
namespace headings {
inline constexpr ResourceText information{3073, "RvcvBase130"}, defaultStyles{3392, "RvcvBase130"},
    nameTemplates{3393, "RvcvBase130"};
} // namespace headings

/// What only some attributes have.
struct AttributeDetails {
    bool isField = false;
    std::optional<Range> range = {};
    std::vector<Choice> choices = {};      // in the order of their values
    std::string_view ofClass = {};         // the class that is referred to, or whose attributes a template may use
    int counterGroup = 0;                  // of a name template, see nextCounter
    std::vector<uint32_t> dependents = {}; // of a boolean: they apply only while it is true
    std::vector<ChoiceRule> rules = {};    // of a choice
};

struct AttributeDefinition {
    uint32_t id;
    std::string_view name; // "": values are stored, nothing is shown
    ResourceText displayName = {}, description = {};
    ValueKind kind = ValueKind::none;
    ResourceText heading = {}; // under which a panel shows it; none: "General"
    AttributeDetails details = {};
    // Objects set these in the copy that they hand out
    bool applies = true;
    CxDbObjectId reference = {};
    std::string displayText = {}, descriptionText = {}; // in place of the texts by number: "Baseline 2 name"
};

/// A row of a table, for all attributes alike:
///
///     attributeRow(attr::slopeTolerance, "RehabSlopeTolerance", {1738}, {1749}, slope, rehabilitation),
///     attributeRow(attr::solidRegionName, "CorridorToSolidsRegionName", {1791}, {}, text, regions, {.isField = true}),
inline AttributeDefinition attributeRow(uint32_t id, std::string_view name, ResourceText displayName,
                                        ResourceText description = {}, ValueKind kind = ValueKind::none,
                                        ResourceText heading = {}, AttributeDetails details = {}) {
    return {id, name, displayName, description, kind, heading, std::move(details)};
}

/// What people call the attribute; "" when it is not for them.
std::string displayTextOf(const AttributeDefinition& definition);
/// The text that describes the attribute to people; "" when it has none.
std::string descriptionOf(const AttributeDefinition& definition);

/// Registers a table of definitions. It is a static object of the module whose attributes these are.
class RvcAttributeInitializer {
public:
    RvcAttributeInitializer(std::string_view name, std::vector<AttributeDefinition> rows);
    /// Takes over the tables of this name in the order in which they were made, each once a process. A repeated id
    /// replaces its row.
    static void run(std::string_view name);
};

/// The definition of an attribute; null: unknown. Stays good until a row with the same id is taken over.
const AttributeDefinition* attributeDefinition(uint32_t id);
/// All definitions, in no order.
std::vector<const AttributeDefinition*> attributeDefinitions();
/// The id of the attribute with this property name; 0: unknown.
uint32_t attributeId(std::string_view name);

/// Whether the value fits its definition: false for a number outside the range, true for all else.
bool isInRange(const RvcAttribute& attribute);
/// Whether the attribute applies while other attributes have these values: each boolean that governs it is true and no
/// rule excludes it.
bool attributeApplies(uint32_t id, const IRvcAttributeBin& values);
