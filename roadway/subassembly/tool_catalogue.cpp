#include "roadway/subassembly/tool_catalogue.h"

#include "platform/common/text.h"
#include "platform/common/text_reading.h"
#include "platform/xml/document.h"
#include "roadway/subassembly/subassembly.h"

#include <stdexcept>

namespace {

/// What stands in the catalogue for a class name, as far as subassemblies need it.
XmlNode findTool(const XmlDocument& catalogue, const std::string& className) {
    std::vector<XmlNode> tools = catalogue.findAll("Palette/Tools/Tool");
    if (tools.empty()) tools = catalogue.findAll("Category/Tools/Tool");
    for (const XmlNode& tool : tools)
        if (const XmlNode name = tool.find("Data/RvcDbSubassembly/DotNetClass"); name && name.text() == className)
            return tool;
    return {};
}

template <class V> V converted(const std::optional<V>& value, const XmlNode& param) {
    if (!value) throw std::invalid_argument("no valid default value for " + param.name());
    return *value;
}

std::vector<ParamChoice> choicesOf(const XmlNode& param) {
    std::vector<ParamChoice> choices;
    for (const XmlNode& choice : param.findAll("./Enum/*"))
        if (choice.find("./@DisplayName"))
            choices.push_back(
                {choice.name(), choice.attribute("DisplayName"), RvcWin32Utils::leadingInteger(choice.text())});
    return choices;
}

/// Adds the parameter with its default value; null for a type that parameters do not have.
RvcVantrelParamValue* addParam(RvcSubassemblyData& data, const XmlNode& param) {
    const std::string type = param.attribute("DataType");
    const auto add = [&](ParamKind kind, auto value) {
        RvcVantrelParamValue* added = data.setRunParam(param.name(), kind, false);
        added->set(std::move(value));
        return added;
    };
    if (sameText(type, "Bool")) return add(ParamKind::boolean, converted(variantBool(param.text()), param));
    if (sameText(type, "Long")) {
        const std::string text = param.firstChildText();
        const bool isEmpty = text.empty() && param.findAll("./*").empty();
        return add(ParamKind::integer, isEmpty ? 0 : converted(variantInteger(text), param));
    }
    if (sameText(type, "Double")) return add(ParamKind::real, RvcWin32Utils::leadingNumber(param.text()));
    if (sameText(type, "String")) return add(ParamKind::text, param.text());
    return nullptr;
}

ParamDescription descriptionOf(const XmlNode& param, int16_t order) {
    ParamDescription description;
    description.displayName = param.attribute("DisplayName");
    description.description = param.attribute("Description");
    description.order = order;
    description.readOnly = param.attribute("ReadOnly") == "true";
    description.typeInfo = RvcWin32Utils::leadingInteger(param.attribute("TypeInfo"));
    if (sameText(param.attribute("DataType"), "Long")) description.choices = choicesOf(param);
    return description;
}

/// Tells how a parameter is used: the catalogue says 1 for input, 2 for output, 3 for both.
uint32_t usageOf(const XmlNode& param) {
    const std::string access = param.attribute("Access");
    return access == "2" ? Usage::output : access == "3" ? Usage::both : Usage::input;
}

} // namespace

void loadSubassemblyParamsFromCatalogue(RvcDbSubassembly& subassembly, const RvcFilename& catalogue) {
    XmlDocument document;
    if (!document.load(catalogue)) return;
    const XmlNode tool = findTool(document, subassembly.getAssemblyAndClassName().className);
    const XmlNode params = tool ? tool.find("Data/RvcDbSubassembly/Params") : XmlNode();
    if (!params) return;

    RvcSubassemblyData data;
    int16_t order = 0;
    for (const XmlNode& param : params.findAll("./*")) {
        RvcVantrelParamValue* added = addParam(data, param);
        if (!added) continue;
        added->usage = usageOf(param);
        added->describe(descriptionOf(param, order++));
    }
    const XmlNode help = tool.find("Properties/Help");
    if (help && help.find("HelpFile") && help.find("HelpCommand") && help.find("HelpData"))
        subassembly.setHelpInfo(
            {help.find("HelpFile").text(), help.find("HelpCommand").text(), help.find("HelpData").text()});
    subassembly.resetRunData(data, {.inputs = true, .outputs = true, .status = true}, true);
}
