// The parameters that subassembly code declares, and those that a subassembly has.
#include "platform/common/scope.h"
#include "platform/common/text.h"
#include "platform/framework/resource_texts.h"
#include "roadway/codefiles/change_tracker.h"
#include "roadway/codefiles/code_files.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/subassembly/run/call_code.h"
#include "roadway/subassembly/run/run_code.h"
#include "roadway/subassembly/run/run_setup.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <set>

using namespace RvcZBRSubassemblyPathUtils;

namespace {

constexpr ParamKind valueKinds[] = {ParamKind::boolean, ParamKind::integer, ParamKind::real, ParamKind::text,
                                    ParamKind::point};
constexpr std::string_view keptName = "Version";
constexpr ResourceText yes{60102, "RvcvBase130"}, no{60103, "RvcvBase130"};

/// A parameter that the user gives.
struct Parameter {
    std::string name;
    ParamKind kind;
    RvcVantrelParamValue value;
};

/// Lists the parameters that the user gives in the order in which the code declares them, each name once.
std::vector<Parameter> inputsOf(const RvcVantrelRoadwayParams& params) {
    std::vector<Parameter> inputs;
    std::set<std::string_view> names;
    for (const ParamKind kind : valueKinds)
        for (const auto& [name, value] : params.map(kind).values())
            if (Usage::admits(Usage::input, value.usage) && names.insert(name).second)
                inputs.push_back({name, kind, value});
    std::ranges::stable_sort(inputs, {}, [](const Parameter& input) { return input.value.description().order; });
    return inputs;
}

const Parameter* find(const std::vector<Parameter>& parameters, std::string_view name) {
    const auto found = std::ranges::find(parameters, name, &Parameter::name);
    return found == parameters.end() ? nullptr : &*found;
}

/// The parameters that the code asks the user for; none when it does not answer, or others would answer in its place.
std::optional<std::vector<Parameter>> declaredInputs(const RvcDbSubassembly& subassembly) {
    if (hasStandIn(subassembly)) return {};
    const auto declared = declaredParams(subassembly, RvcSubassemblyMetadataRequest::inputParameters);
    return declared ? std::optional(inputsOf(*declared)) : std::nullopt;
}

/// The module with the texts whose numbers the code names. Its file lies beside that of the code and is read anew each
/// time: other libraries may have one of the same name. That of the stock library lies with the product's own.
std::string textModuleOf(const RvcDbSubassembly& subassembly) {
    const RvcFilename& code = resolveCodeFile(subassembly);
    RvcFilename module = hasStandIn(subassembly) ? "" : subassembly.getResourceModule();
    if (module.empty()) module = IsVTRStockSubassemblyFilePattern(code) ? RvcFilename(std::string(stockTexts)) : code;
    const std::string beside = (code.folder().local() / module.title()).string();
    return TesResMgr::load(beside, "") ? beside : module.title();
}

/// Puts texts in the place of their numbers, and the name where there is no text.
void showTexts(std::string_view module, const std::string& name, RvcVantrelParamValue& parameter) {
    const auto show = [&](std::string& text, const std::string& otherwise) {
        text = localisedText(text, module);
        if (text.empty()) text = otherwise;
    };
    ParamDescription description = parameter.description();
    show(description.displayName, name);
    show(description.description, "");
    for (ParamChoice& choice : description.choices)
        show(choice.text, choice.name);
    parameter.describe(std::move(description));
}

/// Says in words whether a subassembly turns with the road: that parameter has the same name in all code files, and a
/// text in none.
void describeTurning(RvcVantrelParamValue& parameter) {
    constexpr ResourceText turnsWithRoad{1892};
    ParamDescription description = parameter.description();
    description.displayName = resourceText(turnsWithRoad);
    description.choices = {{"No", resourceText(no), 0}, {"Yes", resourceText(yes), 1}};
    parameter.describe(std::move(description));
}

int32_t truncated(double value) {
    constexpr double lowest = std::numeric_limits<int32_t>::min(), highest = std::numeric_limits<int32_t>::max();
    return std::isnan(value) ? 0 : static_cast<int32_t>(std::clamp(value, lowest, highest));
}

/// Converts the old value as far as the new type can hold it.
void convert(const RvcVantrelParamValue& from, RvcVantrelParamValue& to) {
    const auto wasBool = from.get<bool>();
    const auto wasInteger = from.get<int32_t>();
    const auto wasReal = from.get<double>();
    const auto number = wasBool      ? std::optional<double>(*wasBool)
                        : wasInteger ? std::optional<double>(*wasInteger)
                                     : wasReal;
    if (!number) return;
    if (to.type() == ParamType::boolean) to.set(std::abs(*number) > 1e-5);
    if (to.type() == ParamType::integer) to.set(truncated(*number));
    if (to.type() == ParamType::real) to.set(*number);
}

/// Takes over texts, order, use and choices from the code; a value that is no choice any more becomes the first one.
void follow(const RvcVantrelParamValue& declared, bool ordered, RvcVantrelParamValue& value) {
    ParamDescription description = value.description();
    description.displayName = declared.description().displayName;
    description.description = declared.description().description;
    if (ordered) description.order = declared.description().order;
    if (declared.usage) value.usage = declared.usage;
    if (const auto& choices = declared.description().choices; !choices.empty()) {
        description.choices = choices;
        if (std::ranges::find(choices, value.get<int32_t>(), &ParamChoice::value) == choices.end())
            value.set(choices.front().value);
    }
    if (description != value.description()) value.describe(std::move(description));
}

/// Removes the parameters that the code does not have any more. Gives those whose values are lost with them.
std::vector<Parameter> removeOthers(RvcVantrelRoadwayParams& params, const std::vector<Parameter>& old,
                                    const std::vector<Parameter>& declared) {
    std::vector<Parameter> lost = old;
    std::erase_if(lost, [&](const Parameter& each) { return each.name == keptName || find(declared, each.name); });
    for (const Parameter& parameter : lost)
        params.deleteParam(parameter.name, parameter.kind);

    // A name of older code, the length of a slope for a rise of one, became two. They take its value when they are new.
    const Parameter* replaced = find(old, "DaylightSlopeWidth");
    const auto length = replaced && !find(declared, replaced->name) ? replaced->value.get<double>() : std::nullopt;
    if (!length || find(old, "DaylightSlope") || find(old, "DaylightWidth")) return lost;
    RvcVantrelParamValue* slope = params.getParam("DaylightSlope", ParamKind::real);
    RvcVantrelParamValue* width = params.getParam("DaylightWidth", ParamKind::real);
    if (!slope || !width) return lost;
    if (*length != 0) slope->set(1 / *length);
    width->set(*length);
    std::erase_if(lost, [&](const Parameter& each) { return each.name == replaced->name; });
    return lost;
}

/// Lists parameters with their values, as in "Width = 3.5, Lined = Yes".
std::string listed(const std::vector<Parameter>& parameters) {
    std::vector<std::string> texts;
    for (const auto& [name, kind, value] : parameters) {
        const auto add = [&](const std::string& text) { texts.push_back(name + " = " + text); };
        if (const auto* real = value.getIf<double>()) add(formatText("%g", *real));
        if (const auto* integer = value.getIf<int32_t>()) add(std::to_string(*integer));
        if (const auto* isOn = value.getIf<bool>()) add(resourceText(*isOn ? yes : no));
        if (const auto* text = value.getIf<std::string>()) add("\"" + *text + "\"");
    }
    return join(texts);
}

/// Stores the parameters of a subassembly. False: they are the old ones.
bool store(RvcDbSubassembly& subassembly, const RvcVantrelRoadwayParams& params) {
    if (params == subassembly.subassemblyData().params()) return false;
    subassembly.assertWriteEnabled();
    subassembly.imp().layoutData.setParams(params, Usage::both, Usage::both, false);
    return true;
}

} // namespace

Crvx::ErrorStatus queryMetadata(const RvcDbSubassembly& subassembly, RvcSubassemblyMetadataRequest request) {
    constexpr std::array methods{"GetLogicalNames", "GetInputParameters", "GetOutputParameters"};
    if (subassembly.hasNoCode()) return Crvx::eOk;
    RvcDbRoadwayState* state = roadwayStateOf(subassembly);
    if (!state) return Crvx::eNoState;
    if (state->imp().isTaken()) return Crvx::eCodeFailed;

    state->imp().runMode = RunMode::layout;
    state->setSubassemblyId(subassembly.objectId());
    RvcSubassemblyData& record = *state->imp().data.getSubassemblyData(subassembly.objectId());
    record.clear();
    record.clearParams(false);
    record.clearParams(true);
    const CodeAnswer answer = callCode(subassembly, *state, methods.at(static_cast<size_t>(request)));
    // The other failures will be told by a run
    const uint32_t code = answer.event.code;
    if (code == RvcSubassemblyRunStatus::macroRequestFailed || code == RvcSubassemblyRunStatus::noComClass)
        state->logEvent(answer.event);
    return answer.status;
}

std::optional<RvcVantrelRoadwayParams> declaredParams(const RvcDbSubassembly& subassembly,
                                                      RvcSubassemblyMetadataRequest request) {
    RvcDbRoadwayState* state = roadwayStateOf(subassembly);
    if (!state || subassembly.hasNoCode() || state->imp().isTaken()) return {};
    const ValueScope<RvcCurrentRoadwayState> context(state->imp().context, {});
    const ValueScope<RvcRoadwayStateData> sections(state->imp().data, {});
    if (queryMetadata(subassembly, request) != Crvx::eOk) return {};
    const RvcVantrelRoadwayParams answer = state->currentRecord()->params();
    const std::string module = textModuleOf(subassembly);
    RvcVantrelRoadwayParams declared = answer;
    for (const ParamKind kind : valueKinds)
        for (const auto& [name, value] : answer.map(kind).values())
            showTexts(module, name, *declared.getParam(name, kind));
    if (auto* turning = declared.getParam(RvcDbSubassembly::seAorSupportedName, ParamKind::integer))
        describeTurning(*turning);
    return declared;
}

void initParamsFromCode(RvcDbSubassembly& subassembly) {
    const auto declared = declaredInputs(subassembly);
    if (!declared) return;
    RvcVantrelRoadwayParams params = subassembly.subassemblyData().params();
    const std::vector<Parameter> old = inputsOf(params);
    int16_t order = 100; // behind those that a tool catalogue has given it
    for (const auto& [name, kind, value] : *declared) {
        if (params.findParam(name, kind)) continue;
        RvcVantrelParamValue added = value;
        ParamDescription description = value.description();
        description.order = order++;
        added.describe(std::move(description));
        *params.addParam(name, kind) = std::move(added);
    }
    removeOthers(params, old, *declared);
    store(subassembly, params);
}

ParamUpdate readSubassemblyToolParams(RvcDbSubassembly& subassembly) {
    if (!subassembly.isCodeFileChanged()) return ParamUpdate::unchanged;
    const auto declared = declaredInputs(subassembly);
    if (!declared) return ParamUpdate::unknown;
    if (declared->empty()) return ParamUpdate::unchanged;
    const bool ordered =
        std::ranges::any_of(*declared, [](const Parameter& row) { return row.value.description().order != 0; });

    RvcVantrelRoadwayParams params = subassembly.subassemblyData().params();
    const std::vector<Parameter> old = inputsOf(params);
    for (const Parameter& row : *declared) {
        RvcVantrelParamValue value = row.value;
        if (const Parameter* known = find(old, row.name)) {
            if (known->kind == row.kind)
                value = known->value;
            else
                convert(known->value, value);
            params.deleteParam(known->name, known->kind);
        }
        follow(row.value, ordered, value);
        *params.addParam(row.name, row.kind) = std::move(value);
    }
    if (const std::string lost = listed(removeOthers(params, old, *declared)); !lost.empty())
        RvcSAChangeTracker::Instance().addLostValues(subassembly.objectId(), lost);
    return store(subassembly, params) ? ParamUpdate::changed : ParamUpdate::unchanged;
}
