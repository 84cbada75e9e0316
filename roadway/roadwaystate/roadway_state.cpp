/*
 * Keeps the state through which subassembly code reads and writes while an assembly is applied to
 * a drawing. The context says which subassembly is current, and the parameter and point calls work
 * on the record of that one in the result data. Once a subassembly has run, its parameters can be
 * saved in the context, where references from other subassemblies and the attributes find them. So
 * the current subassembly must be set before its parameters are used, and saved before the next
 * one is set. A reset drops both the data and the context.
 */
#include "roadway/roadwaystate/roadway_state.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/framework/drawing_data.h"
#include "platform/host/db/audit.h"
#include "platform/host/db/undo.h"
#include "roadway/common/texts.h"
#include "roadway/roadwaystate/attribute_ids.h"

namespace {

std::vector<AttributeDefinition> definitions() {
    return {
        attributeRow(attr::roadwayStateMode, "RoadwayStateMode", {1441}),
        attributeRow(attr::parameterReferenceBool, "RoadwayStateParameterReferenceBool", {1442}),
        attributeRow(attr::parameterReferenceDouble, "RoadwayStateParameterReferenceDouble", {1443}),
        attributeRow(attr::parameterReferenceLong, "RoadwayStateParameterReferenceLong", {1444}),
        attributeRow(attr::parameterReferenceString, "RoadwayStateParameterReferenceString", {1445}),
    };
}
// Stands at namespace scope, so the definitions are handed over when the module is initialized,
// without a call from elsewhere.
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

/// The kind of parameter that an attribute refers to.
std::optional<ParamKind> referredKind(uint32_t attribute) {
    switch (attribute) {
    case attr::parameterReferenceBool: return ParamKind::boolean;
    case attr::parameterReferenceLong: return ParamKind::integer;
    case attr::parameterReferenceDouble: return ParamKind::real;
    case attr::parameterReferenceString: return ParamKind::text;
    default: return {};
    }
}

// Sets the attribute with the type that the value really holds. A value of any other type, such as
// a point, leaves the attribute as it was.
void take(RvcAttribute& attribute, const RvcVantrelParamValue& value) {
    if (const bool* flag = value.getIf<bool>()) attribute.set(*flag);
    if (const int32_t* number = value.getIf<int32_t>()) attribute.set(*number);
    if (const double* number = value.getIf<double>()) attribute.set(*number);
    if (const std::string* text = value.getIf<std::string>()) attribute.set(*text);
}

} // namespace

// Gives null without a drawing, so callers have to check the result.
RvcDbRoadwayState* RvcDbRoadwayState::getRoadwayState(CxDbDatabase* drawing) {
    return drawing ? &drawingData<RvcDbRoadwayState>(*drawing) : nullptr;
}

// Both steps belong together: the context names the current subassembly, and the later calls for
// parameters and points look for its data under the same id.
void RvcDbRoadwayState::setSubassemblyId(CxDbObjectId subassembly) {
    imp().context.subassemblyId = subassembly;
    imp().data.provideSubassemblyData(subassembly);
}

// An empty result means that there is no record of the subassembly, which is different from any
// status of a run.
std::optional<RvcSubassemblyRunStatus> RvcDbRoadwayState::getRunStatus(CxDbObjectId subassembly) const {
    const RvcSubassemblyData* record = imp().data.getSubassemblyData(subassembly);
    return record ? std::optional(record->getRunStatus()) : std::nullopt;
}

CxDbObjectIdArray RvcDbRoadwayState::getBaselineSubassemblyIds(std::string_view baseline) const {
    return imp().data.getBaselineSubassemblyIds(baseline);
}

void RvcDbRoadwayState::reset() {
    // While the state is taken nothing is reset, neither here nor in the base class.
    if (imp().isTaken()) return;
    RvcDbRuntimeState::reset();
    imp().data.clear();
    // This also drops the saved parameter sets, so references find nothing until subassemblies are
    // saved again.
    imp().context = {};
}

/// Gives no class to the command that lists what users can select: they cannot select the state.
Crvx::ErrorStatus RvcDbRoadwayState::subGetClassID(Guid& id) const {
    return CommandScope::name() == "QSELECT" ? Crvx::eClassIdRefused : automationClassId({1015}, id);
}

bool RvcDbRoadwayState::getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context) const {
    if (attribute.id() == attr::roadwayStateMode) {
        attribute.set(static_cast<int32_t>(imp().runMode));
        return true;
    }
    const auto kind = referredKind(attribute.id());
    if (kind && context.parameter) {
        // The selector of the parameter carries the id of the subassembly as a number.
        const CxDbObjectId subassembly(static_cast<uint64_t>(context.parameter->selector));
        // The kind comes from the attribute, so a saved parameter of the same name but another
        // kind does not count. If nothing is found, the base class gets to answer, as it does for
        // all other attributes.
        if (const auto* value = imp().context.savedParam({subassembly, context.parameter->name}, *kind)) {
            take(attribute, *value);
            return true;
        }
    }
    return RvcDbBridgeImpl::getAttribute(attribute, context);
}

// ---- Parameters

const RvcVantrelParamValue* RvcCurrentRoadwayState::savedParam(const ParamReference& reference, ParamKind kind) const {
    const auto set = savedParamSets.find(reference.subassembly);
    return set == savedParamSets.end() ? nullptr : set->second.findParam(reference.name, kind);
}

// With `own` the search goes to the parameters of the state itself, otherwise to those of the
// current subassembly. There is no fallback from one to the other; null also means that no
// subassembly with a record is current.
const RvcVantrelParamValue* RvcImpRoadwayState::findParam(std::string_view name, ParamKind kind, bool own) const {
    if (own) return ownParams.findParam(name, kind);
    const RvcSubassemblyData* record = currentRecord();
    return record ? record->findParam(name, kind).value : nullptr;
}

RvcVantrelParamValue* RvcImpRoadwayState::changeParam(std::string_view name, ParamKind kind, bool own) {
    if (own) return ownParams.getParam(name, kind);
    RvcSubassemblyData* record = currentRecord();
    return record ? record->changeParam(name, kind) : nullptr;
}

RvcVantrelParamValue* RvcImpRoadwayState::addParam(std::string_view name, ParamKind kind, bool own) {
    if (own) return ownParams.addParam(name, kind);
    RvcSubassemblyData* record = currentRecord();
    return record ? record->setRunParam(name, kind, false) : nullptr;
}

// For own parameters the target is replaced and the result is true, even if there are none of this
// kind. For the current subassembly the data decides about the result.
bool RvcImpRoadwayState::getParams(RvcVantrelScriptParamMap& target, ParamKind kind, bool own) const {
    if (!own) return data.getParams(context.subassemblyId, target, kind, RvcRoadwayStateData::ParamSource::merged);
    target = ownParams.map(kind);
    return true;
}

std::optional<std::string> RvcDbRoadwayState::getPointCode(uint32_t point, uint32_t code) const {
    const auto* found = imp().data.getPoint(imp().context.subassemblyId, point);
    // Codes are counted from 0: a point with two codes answers to 0 and 1, and 2 gives nothing.
    if (!found || code >= found->codes.size()) return {};
    return found->codes[code];
}

std::optional<CxGePoint3d> RvcDbRoadwayState::getPointParam(std::string_view name, bool searchAll) const {
    // The search among all subassemblies is only a fallback, so a point found by the first step
    // hides others of the same name.
    if (const auto own = getParam<CxGePoint3d>(name, ParamKind::point); own || !searchAll) return own;
    const RvcVantrelParamValue* found = imp().data.findParamOfAny(name, ParamKind::point);
    return found ? found->get<CxGePoint3d>() : std::nullopt;
}

std::optional<RvcVantrelRoadwayParams> RvcDbRoadwayState::getSubassemblyParams() const {
    RvcVantrelRoadwayParams params;
    if (!imp().data.copyParams(imp().context.subassemblyId, params, RvcRoadwayStateData::ParamSource::merged))
        return {};
    return params;
}

bool RvcDbRoadwayState::saveSubassemblyParams() {
    RvcCurrentRoadwayState& context = imp().context;
    if (context.subassemblyId.isNull()) return false;
    auto params = getSubassemblyParams();
    const bool found = params.has_value();
    // Replaces what was saved for this subassembly before. If it has no parameters now, an empty
    // set is stored and the result is false; references then find nothing instead of values from
    // an earlier station.
    context.savedParamSets[context.subassemblyId] = std::move(params).value_or(RvcVantrelRoadwayParams());
    return found;
}

// ---- Framework

void RvcImpRoadwayState::fields(FieldList& file) {
    RvcImpRuntimeState::fields(file);
    // The fields of the base class come first and the mode follows as 32 bits. Order and width
    // make up the stored format, so changing either would make data already written unreadable.
    // Context and result data are not filed here.
    file.valueAs<uint32_t>(runMode);
}

/// Checks that the state stands beside its drawing: one that lies in there is an error.
Crvx::ErrorStatus RvcImpRoadwayState::audit(CxDbAuditInfo& info) {
    const Crvx::ErrorStatus status = RvcImpRuntimeState::audit(info);
    // Only the second pass looks for the error, so it is counted once. Without an entity the state
    // is not in the drawing, and the status of the base class stands.
    if (info.pass != 2 || !entity()) return status;
    info.errorsFound(1);
    if (!info.fixErrors) return Crvx::eAuditLeft;
    entity()->erase();
    info.errorsFixed(1);
    return Crvx::eAuditFixed;
}
