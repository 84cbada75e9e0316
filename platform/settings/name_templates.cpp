/*
 * Builds names from templates, keeps the counters that number them, looks objects up by name and
 * puts attribute values into words. A template is expanded field by field: the object answers the
 * attribute whose id the field holds, and textOf words the answer with the formats of the drawing.
 * expandToFreeName repeats this until TakenNames, which asks the ObjectNames of the drawing, no
 * longer knows the result. Nearly every function takes a null database as the working drawing or
 * does without one.
 */
#include "platform/settings/name_templates.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/numbered_text.h"
#include "platform/common/text.h"
#include "platform/framework/drawing_data.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/settings/object_names.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"

#include <algorithm>
#include <charconv>
#include <map>

// ---- Fields

constexpr size_t fieldLength = 11; // ${0404A031}

// Eight digits with leading zeros make each field exactly as long as fieldLength: 2 for "${", 8
// for the id and 1 for "}". fieldAt relies on this width.
std::string fieldText(uint32_t id) { return formatText("${%08X}", id); }

/// The id of the field that begins here; 0: none does.
static uint32_t fieldAt(std::string_view text, size_t at) {
    const std::string_view field = text.substr(at, fieldLength);
    // Near the end of the text substr returns fewer characters, so the length is tested before the
    // rest.
    if (field.size() < fieldLength || !field.starts_with("${") || field.back() != '}') return 0;
    uint32_t id = 0;
    const char* end = field.data() + fieldLength - 1;
    // The number must reach right up to the brace, so a character that is no hexadecimal digit
    // makes this ordinary text. Since 0 means that there is no field, "${00000000}" is ordinary
    // text too.
    return std::from_chars(field.data() + 2, end, id, 16).ptr == end ? id : 0;
}

/// The place of the first field from `at` on; npos: none.
static size_t findField(std::string_view text, size_t at) {
    at = text.find("${", at);
    while (at != std::string_view::npos && fieldAt(text, at) == 0)
        at = text.find("${", at + 1);
    return at;
}

// Copies the text between the fields as it is and puts the object's answers in place of the
// fields. The search runs over the template and not over the result, so an answer that itself
// looks like a field is not expanded again.
std::string expandTemplate(std::string_view text, const IRvcAttributeBin& object, RvcAttributeContext context,
                           Rest rest) {
    std::string result;
    size_t at = 0;
    for (size_t field = findField(text, at); field != std::string_view::npos; field = findField(text, at)) {
        result.append(text.substr(at, field - at));
        // Tells the object which template is asking, unless the caller has already set a text. It
        // is set once and serves all further fields.
        if (!context.text) context.text = std::string(text);
        RvcAttribute answer(fieldAt(text, field));
        if (object.getAttribute(answer, context))
            result.append(textOf(answer, context.database ? context.database : object.attributeDatabase()));
        else
            result.append(rest == Rest::keep ? text.substr(field, fieldLength) : "???");
        at = field + fieldLength;
    }
    // Adds what follows the last field; without any field this is the whole template.
    return result.append(text.substr(at));
}

// Tries the template as it is first, and numbers the name only when another object has it. The
// object `except` does not count as another, so an object can keep its own name.
std::string expandToFreeName(std::string text, const IRvcAttributeBin& object, const CxRxClass* type,
                             CxDbDatabase* database, CxDbObjectId except) {
    std::string name = expandTemplate(text, object);
    TakenNames others(type, database, except);
    // An empty name counts as free; this ends the loop for templates that expand to nothing.
    const auto isTaken = [&] { return !name.empty() && others(name); };
    // If "Road" is taken, the template becomes "Road (${...})" with the field for the next number.
    // The loop below expands it anew each time and so needs an object that answers this field with
    // another number at each question.
    if (isTaken()) text += " (" + fieldText(attr::nextNumber) + ")";
    while (isTaken())
        name = expandTemplate(text, object);
    return name;
}

// ---- Counters

namespace {

// Each group counts separately for each template text. The map needs the order that the comparison
// gives: first by group, then by text.
struct CounterKey {
    int32_t group = 0;
    std::string templateText;
    auto operator<=>(const CounterKey&) const = default;
    void fields(FieldList& file) {
        file.value(group);
        file.value(templateText);
    }
};
struct NameCounters {
    std::map<CounterKey, int32_t> last;
};

/// Puts the drawing's counters into its file. The numbers themselves lie beside the drawing, where undo finds nothing.
class RvcDbNameCounters : public CxDbObject {
public:
    // The object holds no numbers of its own but passes on the map that belongs to its drawing.
    // Outside a drawing there is no such map, hence the test for the database.
    void fields(FieldList& file) override {
        CxDbObject::fields(file);
        if (file.kind() == FilerKind::file && database()) file.map(drawingData<NameCounters>(*database()).last);
    }
};

constexpr std::string_view countersKey = "RVC_NAME_COUNTERS";
[[maybe_unused]] const CxRxClass* const countersClass = registerClass({.name = "RvcDbNameCounters",
                                                                       .parent = "CxDbObject",
                                                                       .dxfName = "RVC_NAME_COUNTERS",
                                                                       .create = make<RvcDbNameCounters>});

} // namespace

// Counts up and returns the new number, so two calls in a row never give the same one for a
// drawing, group and template. Without any drawing there is nowhere to count, and the answer is 1
// each time.
int nextCounter(CxDbDatabase* database, int group, std::string_view templateText) {
    if (!database) database = CxDbDatabase::working();
    if (!database) return 1;
    const auto objects = open<ObjectDictionary>(database->namedObjects(), Access::read);
    // The object that files the counters is added when a drawing first needs a number; without it
    // they would not get into the file.
    if (objects && objects->find(countersKey).isNull()) {
        const WriteAccess access(*objects);
        objects->set(countersKey, std::make_unique<RvcDbNameCounters>());
    }
    // A new key starts at 0 in the map, so the first number handed out is 1.
    return ++drawingData<NameCounters>(*database).last[{group, std::string(templateText)}];
}

// ---- Names of objects

std::string nameOf(CxDbObjectId id) {
    const auto object = open<CxDbObject>(id, Access::read);
    if (const auto* bin = dynamic_cast<const IRvcAttributeBin*>(object.get()))
        return nameText(valueOf(*bin, attr::name, NameHandle{}));
    const auto* record = dynamic_cast<const TableRecord*>(object.get());
    return record ? record->name : "";
}

// A complete field is refused because the name would act as a template if it were expanded. "Road
// ${0404A031}" is therefore not valid, while "Road ${1}" is, because its braces hold no eight
// digits.
bool isValidName(std::string_view name) {
    const auto isControl = [](char each) { return static_cast<unsigned char>(each) < ' ' || each == 0x7F; };
    return !name.empty() && std::ranges::none_of(name, isControl) && findField(name, 0) == std::string_view::npos;
}

CxDbObjectId findByName(std::string_view name, const CxRxClass* objects, CxDbDatabase* database) {
    if (!database) database = CxDbDatabase::working();
    if (!database) return {};
    const std::set<CxDbObjectId>& found = ObjectNames::of(objects, *database).having(name);
    // Several objects can bear the same name; the one whose id comes first in the set's order is
    // returned.
    return found.empty() ? CxDbObjectId() : *found.begin();
}

// Asks each object for its name at the time of the call, so the index does not learn of later
// changes.
NameIndex namesOf(const CxRxClass* objects, CxDbDatabase* database) {
    NameIndex names;
    for (const CxDbObjectId id : objectsOf(objects, database))
        names.add(nameOf(id), id);
    return names;
}

// The working drawing is looked up once, here; if another becomes the working one later, this
// still asks the first.
TakenNames::TakenNames(const CxRxClass* objects, CxDbDatabase* database, CxDbObjectId except)
    : objects_(objects),
      database_(database ? database : CxDbDatabase::working()),
      except_(except) {}

bool TakenNames::operator()(std::string_view name) const {
    if (!database_) return false;
    const std::set<CxDbObjectId>& others = ObjectNames::of(objects_, *database_).having(name);
    // The excepted object is subtracted only if it has the name itself. If it is the only one, 1 >
    // 1 is false and the name is free; with a second object 2 > 1 makes it taken.
    return others.size() > others.count(except_);
}

// A free name comes back unchanged. Otherwise counting goes on from the number it already ends in:
// if that is 3, the search begins at 4.
std::string TakenNames::freeName(std::string_view name) const {
    if (!(*this)(name)) return std::string(name);
    const NumberedText parts = takeApart(name);
    return numbered(parts.base, freeNumber(parts.base, parts.number + 1));
}

int64_t TakenNames::freeNumber(std::string_view base, int64_t from) const {
    // Without a drawing no name is taken, so the first number asked for is free at once.
    return database_ ? ObjectNames::of(objects_, *database_).freeNumber(base, from, except_) : from;
}

// ---- Values as texts

namespace {

// The kind of the attribute chooses the pair of words; any kind not listed here reads as true or
// false.
std::string booleanText(bool value, ValueKind kind) {
    constexpr std::string_view module = "RvcvBase130";
    constexpr ResourceText isTrue{60100, module}, isFalse{60101, module}, yes{60102, module}, no{60103, module},
        on{60106, module}, off{60107, module};
    switch (kind) {
    case ValueKind::yesNo: return resourceText(value ? yes : no);
    case ValueKind::onOff: return resourceText(value ? on : off);
    case ValueKind::leftRight: return resourceText(value ? leftSide : rightSide);
    default: return resourceText(value ? isTrue : isFalse);
    }
}

std::string colourText(const CxCmColor& colour) {
    constexpr ResourceText byLayer{60108, "RvcvBase130"};
    if (colour.isByLayer()) return resourceText(byLayer);
    return formatText("%d", colour.colorIndex());
}

// Visited with the value of an attribute: the type held there chooses the overload. A type added
// to the attribute values needs an overload here as well.
struct TextMaker {
    const AttributeDefinition* definition;
    ValueFormat format;

    ValueKind kind() const { return definition ? definition->kind : ValueKind::none; }

    std::string operator()(std::monostate) const { return {}; }
    std::string operator()(const RvcSurfaceTin*) const { return {}; }
    std::string operator()(bool value) const { return booleanText(value, kind()); }
    std::string operator()(double value) const { return formatValue(value, format); }
    // A number that stands for one of the definition's choices is shown in the words of that
    // choice; one that matches none is shown in digits.
    std::string operator()(int32_t value) const {
        if (definition)
            for (const Choice& choice : definition->details.choices)
                if (choice.value == value) return resourceText(choice.text);
        return formatText("%d", value);
    }
    std::string operator()(const std::string& value) const { return value; }
    std::string operator()(NameHandle value) const { return nameText(value); }
    std::string operator()(CxDbObjectId value) const { return nameOf(value); }
    std::string operator()(const TesObjectReference& value) const { return nameOf(value.id()); }
    std::string operator()(const CxGePoint3d& value) const { return triple(value.x, value.y, value.z); }
    std::string operator()(const CxGeVector3d& value) const { return triple(value.x, value.y, value.z); }
    std::string operator()(const CxCmColor& value) const { return colourText(value); }
    std::string operator()(const Guid& value) const { return value.text(); }
    std::string operator()(uint64_t value) const { return formatText("%llu", value); }
    // Each item goes back through the overloads above, so a list of ids becomes a list of names,
    // and numbers in a list follow the format and choices of the attribute.
    template <class Item> std::string operator()(const std::vector<Item>& values) const {
        std::vector<std::string> texts;
        for (const Item& value : values)
            texts.push_back((*this)(value));
        return join(texts);
    }
    // Goes through the list overload, so that coordinates are formatted and joined like any list
    // of three numbers.
    std::string triple(double x, double y, double z) const { return (*this)(std::vector{x, y, z}); }
};

} // namespace

std::string textOf(const RvcAttribute& attribute, CxDbDatabase* database) {
    // Worked out for every attribute, though only floating-point values use it. The drawing passed
    // in decides the units and the precision.
    const auto format = valueFormat(attribute.id(), commandSettings(database, "", false));
    return std::visit(TextMaker{attributeDefinition(attribute.id()), format}, attribute.value());
}

std::string textOf(const IRvcAttributeBin& object, uint32_t id, const RvcAttributeContext& context) {
    RvcAttribute attribute(id);
    // An attribute that the object does not answer gives an empty text, so callers cannot tell it
    // from an empty value.
    if (!object.getAttribute(attribute, context)) return {};
    // The drawing of the context goes before the object's own, as in expandTemplate, so both show
    // a value alike.
    return textOf(attribute, context.database ? context.database : object.attributeDatabase());
}
