// Texts with fields: the names of new objects, and what labels say.
//
// A field is "${0404A031}": the id of an attribute that is asked of an object when the text is needed.
#pragma once

#include "platform/attributes/attribute.h"
#include "platform/framework/name_index.h"

#include <optional>
#include <string>
#include <string_view>

std::string fieldText(uint32_t id);

/// What becomes of fields that are not answered.
enum class Rest { questionMarks, keep };

/// Asks the object for each field, with the template as text of the context, and puts the answer in as people read it.
/// Fields of several objects take one call each, all but the last with Rest::keep.
///
/// For a free name see expandToFreeName, or append " (" + fieldText(attr::nextNumber) + ")" and expand until the name
/// is free: every request for the number counts on.
std::string expandTemplate(std::string_view text, const IRvcAttributeBin& object, RvcAttributeContext context = {},
                           Rest rest = Rest::questionMarks);

/// Gives a free name to an object that is to get one: the template filled in by it, with a number behind when one of
/// the class has that name, other than `except`.
std::string expandToFreeName(std::string text, const IRvcAttributeBin& object, const CxRxClass* type,
                             CxDbDatabase* database, CxDbObjectId except = {});

/// The next number for a group and a template, from 1. The drawing files the numbers and does not undo them: one may be
/// skipped, none comes twice. Groups: CounterGroup.
int nextCounter(CxDbDatabase* database, int group, std::string_view templateText);

namespace CounterGroup {
constexpr int others = 0; // classes without a group
constexpr int automaticFeatureLines = 281;
constexpr int subassemblies = 3713;
constexpr int corridors = 3728;
constexpr int solidLayers = 3730;
constexpr int corridorSurfaces = 3733;
constexpr int baselines = 3738;
constexpr int regions = 3739;
constexpr int takeoffMaterials = 3746;
constexpr int intersections = 4217;
} // namespace CounterGroup

/// The name of any object that has one, also while it is open for write; "" for others.
std::string nameOf(CxDbObjectId id);
/// Whether a text can be a name: not empty, no control characters, no field.
bool isValidName(std::string_view name);
/// Finds an object of a class by name, in any letter case; the first by handle. No drawing: in the working one.
CxDbObjectId findByName(std::string_view name, const CxRxClass* objects, CxDbDatabase* database = nullptr);
/// The names of all objects of a class as a table, which other modules ask for. To find one object, ask findByName.
NameIndex namesOf(const CxRxClass* objects, CxDbDatabase* database = nullptr);

/// Says which names the objects of a class have already, in any letter case, for one that is to get a free name and
/// does not count itself. It looks at no object for a name that nothing has ever had.
class TakenNames {
public:
    explicit TakenNames(const CxRxClass* objects, CxDbDatabase* database = nullptr, CxDbObjectId except = {});
    bool operator()(std::string_view name) const;
    /// The name itself while it is free, else the first free one of "Lane (2)", "Lane (3)" and so on. A number that the
    /// name has already is counted on.
    std::string freeName(std::string_view name) const;
    /// The first number from `from` on with which "base (number)" is free.
    int64_t freeNumber(std::string_view base, int64_t from) const;

private:
    const CxRxClass* objects_;
    CxDbDatabase* database_;
    CxDbObjectId except_;
};

/// The value as people read it, in the format of the drawing. Null: the working one.
std::string textOf(const RvcAttribute& attribute, CxDbDatabase* database);
/// The object's answer for an attribute as people read it; "" when it gives none.
std::string textOf(const IRvcAttributeBin& object, uint32_t id, const RvcAttributeContext& context = {});
