// Questions to all subassemblies of an assembly, and settings for all of them.
#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/text.h"
#include "platform/host/db/open.h"
#include "platform/services/properties.h"
#include "roadway/assembly/assembly.h"
#include "roadway/assembly/parameter_tables.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>

namespace {

RvcDynamicPropertiesManagerT<RvcDbAssembly, RvcAttrPropertySource> listsOfAssemblies("RvcRoadway130", "RvcAssembly");
RvcDynamicPropertiesManagerT<RvcDbSubassembly, RvcAttrPropertySource> listsOfSubassemblies("RvcRoadway130",
                                                                                           "RvcSubAssembly");

/// Works on each subassembly; those that do not open are passed over.
template <class Work> void forEachSubassembly(const CxDbObjectIdArray& ids, Access access, Work work) {
    for (const CxDbObjectId id : ids) {
        if (const auto subassembly = open<RvcDbSubassembly>(id, access)) work(*subassembly);
    }
}

// Subassemblies in which the given method finds nothing get no entry, so an empty result means
// that none of those opened has such elements.
RvcDbAssembly::Elements uncoded(const RvcDbAssembly& assembly,
                                std::vector<uint32_t> (RvcSubassemblyData::*elements)() const) {
    RvcDbAssembly::Elements found;
    forEachSubassembly(assembly.getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        std::vector<uint32_t> indices = (subassembly.subassemblyData().*elements)();
        if (!indices.empty()) found.emplace(subassembly.objectId(), std::move(indices));
    });
    return found;
}

std::vector<std::string> codesOf(const RvcAssemblyData& structure,
                                 std::vector<std::string> (RvcSubassemblyData::*codesOfOne)() const) {
    // addOnce works on one list for the whole assembly, so a code that several subassemblies share
    // appears once in the result.
    std::vector<std::string> codes;
    forEachSubassembly(structure.getSubassemblyIds(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        for (std::string& code : (subassembly.subassemblyData().*codesOfOne)())
            addOnce(codes, std::move(code));
    });
    return codes;
}

} // namespace

// ---- Elements and codes

RvcDbAssembly::Elements RvcDbAssembly::getUncodedPoints() const {
    return uncoded(*this, &RvcSubassemblyData::getPointsWithoutCodes);
}
RvcDbAssembly::Elements RvcDbAssembly::getUncodedLinks() const {
    return uncoded(*this, &RvcSubassemblyData::getLinksWithoutCodes);
}
RvcDbAssembly::Elements RvcDbAssembly::getUncodedShapes() const {
    return uncoded(*this, &RvcSubassemblyData::getShapesWithoutCodes);
}

std::vector<std::string> RvcAssemblyData::getPointCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllPointCodes);
}
std::vector<std::string> RvcAssemblyData::getLinkCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllLinkCodes);
}
std::vector<std::string> RvcAssemblyData::getShapeCodes() const {
    return codesOf(*this, &RvcSubassemblyData::getAllShapeCodes);
}

// ---- Sides

AssemblySide RvcDbAssembly::getSide(const CxDbObjectIdArray& subassemblies) {
    // Sides other than left and right leave both flags alone. Left, left and right give mixed;
    // right and one without a side give right; an empty list gives none.
    bool isRight = false, isLeft = false;
    forEachSubassembly(subassemblies, Access::read, [&](const RvcDbSubassembly& subassembly) {
        const SubassemblySide side = subassembly.side(true);
        isRight = isRight || side == SubassemblySide::right;
        isLeft = isLeft || side == SubassemblySide::left;
    });
    using enum AssemblySide;
    return isRight && isLeft ? mixed : isRight ? right : isLeft ? left : none;
}

AssemblySide RvcDbAssembly::getGroupSide(std::string_view group, std::string_view baseline) const {
    return getSide(getGroupSubassemblyIds(group, baseline));
}

// ---- Settings of single labels

void RvcDbAssembly::clearElementLabelSettings(ElementKind kind) {
    // The assembly itself must be open for writing, although the settings that are cleared belong
    // to its subassemblies.
    assertWriteEnabled();
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::write, [&](RvcDbSubassembly& subassembly) {
        if (subassembly.hasElementLabelSettings(kind)) subassembly.clearElementLabelSettings(kind);
    });
}

void RvcDbAssembly::clearAllElementLabelSettings() {
    for (const ElementKind kind : elementKinds)
        clearElementLabelSettings(kind);
}

bool RvcDbAssembly::hasElementLabelSettings(ElementKind kind) const {
    bool found = false;
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        // After the first hit the short circuit spares the question to the others, though the loop
        // still opens them.
        found = found || subassembly.hasElementLabelSettings(kind);
    });
    return found;
}

bool RvcDbAssembly::hasAnyElementLabelSettings() const {
    bool found = false;
    for (const ElementKind kind : elementKinds)
        found = found || hasElementLabelSettings(kind);
    return found;
}

// ---- What they aim at, and their size

bool RvcDbAssembly::refersToObject(CxDbObjectId object) const {
    bool refers = false;
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        refers = refers || subassembly.queryParamMaps(object);
    });
    return refers;
}

Crvx::ErrorStatus RvcDbAssembly::subGetGeomExtents(CxDbExtents& extents) const {
    // Starting from the location gives an assembly without drawn subassemblies a box of a single
    // point there. Subassemblies that have no extents leave the box as it is.
    extents = {location(), location()};
    forEachSubassembly(getSubassemblyIdsByGroup(), Access::read, [&](const RvcDbSubassembly& subassembly) {
        if (const auto own = subassembly.getGeomExtents()) extents.addExt(*own);
    });
    return Crvx::eOk;
}

// ---- What people see of them

namespace {

/// The attribute by which a parameter is listed, one with choices by the text of its choice. Nothing: people don't see
/// parameters of this type.
std::optional<uint32_t> attributeOf(const RvcVantrelParamValue& parameter) {
    switch (parameter.type()) {
    case ParamType::boolean: return attr::listedBool;
    // An integer with choices is listed as text: if it stands at 2 and the choice with value 2
    // reads "Right", people see "Right". getSubassemblyAttribute and setSubassemblyAttribute
    // translate between the two.
    case ParamType::integer: return parameter.description().choices.empty() ? attr::listedInteger : attr::listedText;
    case ParamType::real: return attr::listedDouble;
    case ParamType::text: return attr::listedText;
    case ParamType::point: return attr::listedPoint;
    default: return {};
    }
}

/// The parameter that a subassembly has under a name, with what its code says about it. Nothing: none that people see.
std::optional<RvcVantrelParamValue> listedParam(const RvcDbSubassembly& subassembly,
                                                const RvcAttributeContext& context) {
    if (!context.parameter) return {};
    const std::string& name = context.parameter->name;
    // The name is looked up under one kind after another, and the first kind that has it wins. If
    // a name existed both as an integer and as a real, the integer would be returned.
    for (const ParamKind kind :
         {ParamKind::boolean, ParamKind::integer, ParamKind::real, ParamKind::text, ParamKind::point}) {
        const auto* found = subassembly.imp().findParam(name, kind);
        if (!found) continue;
        // The description is added to a copy, so the parameter kept in the subassembly does not
        // change.
        RvcVantrelParamValue parameter = *found;
        if (parameter.description() != ParamDescription()) return parameter;
        // Subassemblies keep only the values that their code gives; the code itself describes them
        const auto outputs = declaredParams(subassembly, RvcSubassemblyMetadataRequest::outputParameters);
        if (const auto* output = outputs ? outputs->findParam(name, kind) : nullptr)
            parameter.describe(output->description());
        // The parameter is returned even if the code declares no such output; its description is
        // then empty, and callers have to fall back on the name.
        return parameter;
    }
    return {};
}

/// The choice that a parameter stands at, or the one with a text. Nothing: it has no such choice.
std::optional<ParamChoice> choiceOf(const std::optional<RvcVantrelParamValue>& parameter,
                                    const std::string* text = nullptr) {
    if (!parameter) return {};
    const auto& choices = parameter->description().choices;
    const auto found = std::ranges::find_if(choices, [&](const ParamChoice& choice) {
        // With a text, a choice matches by its text or its name; without one, by the parameter's
        // present value. Given "Left" with value 1 and "Right" with value 2, a parameter at 2
        // yields "Right", and the text "Left" yields the choice with value 1. The integer is not
        // asked for when there are no choices, so parameters of other types may be passed too.
        return text ? choice.text == *text || choice.name == *text : parameter->get<int32_t>() == choice.value;
    });
    return found == choices.end() ? std::nullopt : std::optional(*found);
}

} // namespace

RvcAttributeContext RvcDbAssembly::SubObject::context() const {
    RvcAttributeContext context{.object = subassembly};
    // Rows for the name and the description have no parameter. Leaving it unset in the context is
    // how the methods below tell them from rows for parameters.
    if (!parameter.empty()) context.parameter = {.name = parameter};
    return context;
}

std::vector<RvcDbAssembly::SubObject> RvcDbAssembly::listSubObjects() const {
    std::vector<SubObject> rows;
    uint32_t number = 0;
    for (const CxDbObjectId id : getSubassemblyIdsByGroup()) {
        // Counting comes before the attempt to open, so a number is the place in the group order.
        // If the second of three subassemblies does not open, the rows of the others still carry 1
        // and 3.
        ++number;
        if (!open<RvcDbSubassembly>(id, Access::read)) continue;
        rows.push_back({id, number, attr::name});
        rows.push_back({id, number, attr::description});
        RvcParameterTable parameters;
        collectParamTableForId(parameters, Usage::both, id);
        // Parameters of a type for which attributeOf returns nothing get no row.
        for (const RvcParameterData& parameter : parameters)
            if (const auto attribute = attributeOf(parameter.value))
                rows.push_back({id, number, *attribute, parameter.name});
    }
    return rows;
}

void RvcDbAssembly::listProperties(std::vector<ObjectProperty>& properties) const {
    RvcDbBridgeImpl::listProperties(properties);
    for (const SubObject& row : listSubObjects())
        properties.push_back({row.attribute, row.context()});
}

std::optional<AttributeDefinition> RvcDbAssembly::getAttributeDefinition(uint32_t id,
                                                                         const RvcAttributeContext& context) const {
    // The base class supplies the definition, and just its display text is replaced. If the
    // context's object is not a subassembly that opens, the definition is returned unchanged.
    auto definition = RvcDbBridgeImpl::getAttributeDefinition(id, context);
    const auto subassembly = open<RvcDbSubassembly>(context.object, Access::read);
    if (!definition || !subassembly) return definition;
    const auto parameter = listedParam(*subassembly, context);
    // The words come from the parameter's description, or from the attribute itself where no
    // parameter is listed; an empty text gives way to the parameter's name. A parameter displayed
    // as "Width" in a subassembly named "Lane" becomes "Lane: Width".
    std::string what = parameter ? parameter->description().displayName : displayTextOf(*definition);
    if (what.empty()) what = context.parameter->name;
    definition->displayText = subassembly->subassemblyName() + ": " + what;
    return definition;
}

bool RvcDbAssembly::isReadOnly(uint32_t id, const RvcAttributeContext& context) const {
    const auto subassembly = open<RvcDbSubassembly>(context.object, Access::read);
    if (!subassembly) return RvcDbBridgeImpl::isReadOnly(id, context);
    const auto parameter = listedParam(*subassembly, context);
    // A parameter is locked if its description says so or if its usage does not admit input, which
    // covers pure results of the code. Rows without a parameter, such as the name, come out as
    // editable here.
    return parameter && (parameter->description().readOnly || !Usage::admits(Usage::input, parameter->usage));
}

bool RvcDbAssembly::getSubassemblyAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    const auto subassembly = open<RvcDbSubassembly>(context.object, Access::read);
    if (!subassembly) return false;
    const std::string name = context.parameter ? context.parameter->name : "";
    // A value that the subassembly does not have and a value that the attribute does not accept
    // both end in false, so the caller can't tell one from the other.
    const auto is = [&](const auto& value) { return value && attribute.set(*value) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::listedBool: return is(subassembly->getBoolParam(name));
    case attr::listedInteger: return is(subassembly->getIntParam(name));
    case attr::listedDouble: return is(subassembly->getDoubleParam(name));
    case attr::listedText:
        // An integer with choices shows the text of its present choice, or the choice's name if
        // the text is empty. If there is no matching choice, the string parameter of that name is
        // asked instead.
        if (const auto choice = choiceOf(listedParam(*subassembly, context)))
            return attribute.set(choice->text.empty() ? choice->name : choice->text) == Crvx::eOk;
        return is(subassembly->getStringParam(name));
    case attr::listedPoint: return is(subassembly->getPointParam(name));
    }
    // Other attributes, such as the name, are answered by the subassembly itself. The context
    // passed on leaves out the object, since the subassembly is now the one being asked.
    return subassembly->getAttribute(attribute, {.parameter = context.parameter});
}

bool RvcDbAssembly::setSubassemblyAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    const auto subassembly = open<RvcDbSubassembly>(context.object, Access::write);
    // The lock is tested here again, so a value for a read-only parameter is refused even if the
    // caller did not ask isReadOnly first.
    if (!subassembly || isReadOnly(attribute.id(), context)) return false;
    const std::string name = context.parameter ? context.parameter->name : "";
    // V is deduced from the setter, and the attribute is read as that type without const or
    // reference. If the attribute holds no such value, the setter is not called and the result is
    // false.
    const auto store = [&]<class V>(bool (RvcDbSubassembly::*set)(std::string_view, V)) {
        const auto value = attribute.get<std::remove_cvref_t<V>>();
        return value && ((*subassembly).*set)(name, *value);
    };
    switch (attribute.id()) {
    case attr::listedBool: return store(&RvcDbSubassembly::setBoolParam);
    case attr::listedInteger: return store(&RvcDbSubassembly::setIntParam);
    case attr::listedDouble: return store(&RvcDbSubassembly::setDoubleParam);
    case attr::listedText:
        // The reverse of reading: a text that names a choice is stored as the integer of that
        // choice, so "Left" with value 1 stores 1. A text that matches no choice goes on to
        // setStringParam below.
        if (const auto text = attribute.get<std::string>())
            if (const auto choice = choiceOf(listedParam(*subassembly, context), &*text))
                return subassembly->setIntParam(name, choice->value);
        return store(&RvcDbSubassembly::setStringParam);
    case attr::listedPoint: return store(&RvcDbSubassembly::setPointParam);
    }
    return subassembly->setAttribute(attribute, {.parameter = context.parameter});
}
