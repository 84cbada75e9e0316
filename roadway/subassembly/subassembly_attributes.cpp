// What a subassembly tells about itself, and what can be changed that way.
#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/settings/name_templates.h"
#include "platform/styles/style.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/attribute_ids.h"
#include "roadway/subassembly/label_contents.h"
#include "roadway/subassembly/subassembly.h"

namespace {

using headings::information;
constexpr ResourceText nameTemplates{3713}; // heading

// Both name template rows share these details. It has to stand above the initializer, since
// objects of this file are set up in the order they are defined and the table copies from it.
const AttributeDetails inSubassemblyNames{.ofClass = "RvcDbSubassembly", .counterGroup = CounterGroup::subassemblies};

// Builds one row per attribute: its id, an internal name, resource texts, the kind of value, the
// heading it belongs under and extra details. The last five rows have an empty name and no texts,
// and they are not marked as fields, unlike the other rows that describe plain values. A new row
// only defines an attribute; reading and writing it also need a case in getAttribute and
// setAttribute, or the base class decides.
std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::subassemblyClassName, "SubassemblySAFullName", {1252}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyCodeFile, "SubassemblySAProject", {1253}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyDefaultLoopOffset, "SubassemblyDefaultLoopOffsetInLayoutMode", {1234}, {},
                     distance, information, {.isField = true}),
        attributeRow(attr::subassemblyHasDefaultLoop, "SubassemblyDefaultLoopInLayoutMode", {1233}, {}, yesNo,
                     information, {.isField = true}),
        attributeRow(attr::subassemblyShortClassName, "SubassemblySAShortName", {1254}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::listedBool, "SubAssemblyParamBool", {1258}, {}, trueFalse, information, {.isField = true}),
        attributeRow(attr::listedDouble, "SubAssemblyParamDouble", {1259}, {}, number, information, {.isField = true}),
        attributeRow(attr::listedInteger, "SubAssemblyParamInteger", {1260}, {}, integer, information,
                     {.isField = true}),
        attributeRow(attr::listedText, "SubAssemblyParamString", {1261}, {}, text, information, {.isField = true}),
        attributeRow(attr::listedPoint, "SubAssemblyParam3DPoint", {1257}, {}, point, information, {.isField = true}),
        attributeRow(attr::subassemblyNameTemplate, "SubassemblyNameTemplate", {1255}, {1342}, nameTemplate,
                     nameTemplates, inSubassemblyNames),
        attributeRow(attr::subassemblyNameTemplateWithoutCode, "SubassemblyNameTemplateHardCoded", {1256}, {1341},
                     nameTemplate, nameTemplates, inSubassemblyNames),
        attributeRow(attr::subassemblyEmbeddedProject, "SubassemblyUseEmbeddedProject", {1273}, {1346}, trueFalse,
                     information, {.isField = true}),
        attributeRow(attr::subassemblyHelpFile, "SubassemblyHelpFile", {1238}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyHelpCommand, "SubassemblyHelpCommand", {1236}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyHelpData, "SubassemblyHelpData", {1237}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyLocalName, "SubassemblyLocalName", {1251}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyResourceModule, "SubassemblyResourceModule", {1268}, {}, text, information,
                     {.isField = true}),
        attributeRow(attr::subassemblyIsLeft, "SubassemblySide", {1272}, {}, leftRight, information, {.isField = true}),
        attributeRow(attr::subassemblyCodeKind, "SubassemblyGeometryGenMode", {1235}, {}, choice, information,
                     {.isField = true, .choices = {{0, {1457}}, {1, {1458}}, {2, {1454}}, {3, {1455}}}}),
        attributeRow(attr::subassemblyAuxiliaryString, "", {}, {}, text, information),
        attributeRow(attr::subassemblyExtraOption, "", {}, {}, trueFalse, information),
        attributeRow(attr::subassemblyCodePaths, "", {}, {}, text, information),
        attributeRow(attr::subassemblyCodeDocument, "", {}, {}, text, information),
        attributeRow(attr::storedLabelFlag, "", {}, {}, trueFalse, information),
    };
}
// Runs while static objects are being set up, before any subassembly is asked for an attribute
// through this table.
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

/// Answers an attribute with the value of a parameter. False: there is no such parameter.
template <class V> bool answer(RvcAttribute& attribute, const std::optional<V>& value) {
    // The test for a value comes first, so an empty optional is never dereferenced. The result is
    // also false when the attribute does not accept the value.
    return value && attribute.set(*value) == Crvx::eOk;
}

} // namespace

// Asks three sources in turn: the label at the marker, the subassembly's own data, then the base
// class. A case that breaks, or an id without a case, goes on to the base class, while a case that
// returns false ends the search there. The object must be open for reading.
bool RvcDbSubassembly::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    assertReadEnabled();
    const RvcImpSubassembly& data = imp();
    // A label goes first, so its answer wins over the subassembly's value for the same id. Without
    // a marker, without a label there, or when the label has no answer, the switch below takes
    // over.
    if (const ElementLabel* label = context.marker ? data.labelAt(*context.marker) : nullptr)
        if (getAttributeOfLabel(*label, attribute)) return true;
    // Stays empty when the context names no parameter; the parameter cases below then look up an
    // empty name.
    const std::string parameter = context.parameter ? context.parameter->name : "";
    // Takes its own copy and moves it into the attribute, so the stored data is left untouched.
    const auto is = [&](auto value) { return attribute.set(std::move(value)) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::name:
        // An unnamed subassembly does not answer with an empty name but leaves the question to the
        // base class.
        if (!data.subassemblyName.empty()) return is(nameHandle(data.subassemblyName));
        break;
    case attr::codeSetStyle: return is(data.codeSetStyleId);
    case attr::codeSetStyleName: return is(nameOf(data.codeSetStyleId));

    case attr::subassemblyClassName: return is(data.code.className);
    case attr::subassemblyCodeFile: return is(data.code.assemblyPath.text());
    // Keeps what follows the last dot: in "Roads.Lanes.BasicLane" that dot is at 11, so the text
    // from 12 on is "BasicLane". Without a dot rfind gives npos, and adding 1 wraps to 0, which
    // keeps the whole name.
    case attr::subassemblyShortClassName: return is(data.code.className.substr(data.code.className.rfind('.') + 1));
    // Goes out as a 32-bit integer, the form in which setAttribute reads it back.
    case attr::subassemblyCodeKind: return is(static_cast<int32_t>(data.codeKind));
    case attr::subassemblyClassId: return is(data.classId);
    case attr::subassemblyEmbeddedProject: return is(data.useEmbeddedProject);
    case attr::subassemblyResourceModule: return is(data.resourceModule);
    case attr::subassemblyHelpFile: return is(data.help.file);
    case attr::subassemblyHelpCommand: return is(data.help.command);
    case attr::subassemblyHelpData: return is(data.help.data);

    case attr::subassemblyLocalName: return is(data.localName);
    // The first half only asks whether a "Side" parameter exists, not what it holds, so a stored 0
    // counts as present. Without that parameter there is no answer, and the base class is not
    // asked either.
    case attr::subassemblyIsLeft: return getIntParam("Side") && is(side(true) == SubassemblySide::left);
    case attr::subassemblyDefaultLoopOffset: return is(getDefaultLoop().offset);
    case attr::subassemblyHasDefaultLoop: return is(data.defaultLoop.isOn);
    case attr::subassemblyAuxiliaryString: return is(data.auxiliaryString);
    case attr::subassemblyExtraOption: return is(data.extraOption);

    case attr::parameterBool: return answer(attribute, getBoolParam(parameter));
    case attr::parameterInteger: return answer(attribute, getIntParam(parameter));
    case attr::parameterDouble: return answer(attribute, getDoubleParam(parameter));
    case attr::parameterText: return answer(attribute, getStringParam(parameter));
    case attr::parameterPoint: return answer(attribute, getPointParam(parameter));
    case attr::parameterObject: {
        // The context's selector carries the kind of object parameter wanted, and the lookup goes
        // by name and kind together. With no parameter in the context the kind is the zero value.
        const auto kind = context.parameter ? static_cast<ParamKind>(context.parameter->selector) : ParamKind();
        const RvcVantrelParamValue* value = data.findParam(parameter, kind);
        // A parameter that was not found becomes an empty optional, so it ends in the same false
        // as the other parameter cases.
        return answer(attribute, value ? value->get<CxDbObjectId>() : std::nullopt);
    }

    // Only views over a grid have edges at which labels can stand
    case attr::pointTop:
    case attr::pointBottom:
    case attr::linkStartTop:
    case attr::linkStartBottom:
    case attr::linkMiddleTop:
    case attr::linkMiddleBottom:
    case attr::linkEndTop:
    // Returning instead of breaking keeps these ids from reaching the base class. A label at the
    // marker may still have answered them before the switch.
    case attr::linkEndBottom: return false;
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

// The short class name is cut from the full one on each read, so it changes only through the class
// name or the code file's partner value, never by itself. setAttribute asks here first, which is
// why it has no case for either id.
bool RvcDbSubassembly::isReadOnly(uint32_t id, const RvcAttributeContext& context) const {
    return id == attr::subassemblyLocalName || id == attr::subassemblyShortClassName ||
           RvcDbBridgeImpl::isReadOnly(id, context);
}

// Name and style cases report what their setter says. The cases that break report true once the
// setter has been called, and ids without a case go to the base class.
bool RvcDbSubassembly::setAttribute(const RvcAttribute& attribute, const RvcAttributeContext& context) {
    if (isReadOnly(attribute.id(), context)) return false;
    // An attribute without a value is left to the base class, so the fallbacks below never turn a
    // missing value into an empty text or a false.
    if (!attribute.hasValue()) return RvcDbBridgeImpl::setAttribute(attribute, context);
    const std::string text = attribute.get<std::string>().value_or("");
    const bool on = attribute.get<bool>().value_or(false);
    // The setters for code name, help and default loop take all parts at once. The present values
    // are read here so that changing one part can hand the others back unchanged.
    const SubassemblyCodeName code = getAssemblyAndClassName();
    const SubassemblyHelp help = getHelpInfo();
    const SubassemblyDefaultLoop loop = getDefaultLoop();
    const auto changeStyle = [&](CxDbObjectId style) { return setCodeSetStyleId(style) == Crvx::eOk; };
    switch (attribute.id()) {
    case attr::name: return setSubassemblyName(nameText(attribute.get<NameHandle>().value_or(NameHandle{})));
    case attr::codeSetStyle: return changeStyle(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()));
    // A style given by name is first looked up in this object's database and then takes the same
    // way as one given by id.
    case attr::codeSetStyleName: return changeStyle(findStyle(styles::codeSet, text, database()));

    case attr::subassemblyClassName: setAssemblyAndClassName({code.assemblyPath, text}); break;
    case attr::subassemblyCodeFile: setAssemblyAndClassName({text, code.className}); break;
    case attr::subassemblyCodeKind: {
        const auto kind = static_cast<SubassemblyCodeKind>(attribute.get<int32_t>().value_or(0));
        // The number comes from outside and the cast does not check it, so anything below none or
        // above dotNet is refused before the setter sees it. A value that is not an integer counts
        // as 0.
        if (kind < SubassemblyCodeKind::none || kind > SubassemblyCodeKind::dotNet) return false;
        setCodeKind(kind);
        break;
    }
    case attr::subassemblyClassId: setClassId(attribute.get<Guid>().value_or(Guid())); break;
    case attr::subassemblyEmbeddedProject: setUseEmbeddedProject(on); break;
    case attr::subassemblyResourceModule: setResourceModule(text); break;
    case attr::subassemblyHelpFile: setHelpInfo({text, help.command, help.data}); break;
    case attr::subassemblyHelpCommand: setHelpInfo({help.file, text, help.data}); break;
    case attr::subassemblyHelpData: setHelpInfo({help.file, help.command, text}); break;

    case attr::subassemblyIsLeft: setSide(on ? SubassemblySide::left : SubassemblySide::right); break;
    case attr::subassemblyDefaultLoopOffset:
        // A value that cannot be read as a number keeps the present offset. With a loop of {0.5,
        // on}, writing 2.0 gives {2.0, on}; writing false to the on/off attribute after that gives
        // {2.0, off}, so the offset survives switching off.
        setDefaultLoop({attribute.asDouble().value_or(loop.offset), loop.isOn});
        break;
    case attr::subassemblyHasDefaultLoop: setDefaultLoop({loop.offset, on}); break;
    case attr::subassemblyAuxiliaryString: setAuxiliaryString(text); break;
    case attr::subassemblyExtraOption: setExtraOption(on); break;

    // The sides follow from the geometry
    case attr::pointOffsetSide:
    case attr::linkStartSide:
    // These writes are accepted without changing anything, and the break keeps them from the base
    // class.
    case attr::linkEndSide: break;
    default: return RvcDbBridgeImpl::setAttribute(attribute, context);
    }
    return true;
}

// Adds to what the base class lists, so its ids stay in front. The resource module, class id,
// auxiliary string and extra option can be read through getAttribute but are not added here.
void RvcDbSubassembly::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcDbBridgeImpl::listAttributeIds(ids);
    ids.insert(ids.end(), {attr::nextNumber, attr::parentAttributes, attr::subassemblyLocalName,
                           attr::subassemblyClassName, attr::subassemblyShortClassName, attr::subassemblyCodeFile,
                           attr::subassemblyCodeKind, attr::subassemblyIsLeft, attr::subassemblyDefaultLoopOffset,
                           attr::subassemblyHasDefaultLoop, attr::subassemblyEmbeddedProject, attr::subassemblyHelpFile,
                           attr::subassemblyHelpCommand, attr::subassemblyHelpData});
}

// The template id is ignored, so both name templates offer the same four fields. The fields are
// appended, and whatever the caller already collected is kept.
void RvcDbSubassembly::listTemplateFields(uint32_t, std::vector<uint32_t>& fields, const RvcAttributeContext&) const {
    fields.insert(fields.end(), {attr::subassemblyLocalName, attr::subassemblyShortClassName, attr::subassemblyIsLeft,
                                 attr::nextNumber});
}

// The label kind alone decides the fields; nothing of this subassembly's state enters into it.
void RvcDbSubassembly::listLabelFields(uint32_t labelKind, std::vector<uint32_t>& fields) const {
    LabelContents::listFields(labelKind, fields);
}
