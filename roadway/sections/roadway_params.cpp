/*
 * Changes parameter sets whose values copies may share. `write()` ends the sharing, so `getParam`,
 * `deleteParam` and both `clear` methods first look whether there is anything to change.
 */
#include "roadway/sections/roadway_params.h"

#include "platform/host/db/field_list.h"

RvcVantrelParamValue* RvcVantrelRoadwayParams::getParam(std::string_view name, ParamKind kind) {
    return findParam(name, kind) ? values_.write().find(name, kind) : nullptr;
}

RvcVantrelParamValue* RvcVantrelRoadwayParams::addParam(std::string_view name, ParamKind kind) {
    return typeOf(kind) ? values_.write().add(name, kind) : nullptr;
}

bool RvcVantrelRoadwayParams::deleteParam(std::string_view name, ParamKind kind) {
    return findParam(name, kind) && values_.write().remove(name, kind);
}

static bool admitsAll(uint32_t selector) {
    return Usage::admits(selector, Usage::input) && Usage::admits(selector, Usage::output);
}

void RvcVantrelRoadwayParams::clear(uint32_t selector) {
    if (admitsAll(selector)) {
        values_.reset();
    } else if (paramCount(selector) > 0) {
        values_.write().clear(selector);
    }
}

void RvcVantrelRoadwayParams::clear(ParamKind kind, uint32_t selector) {
    if (typeOf(kind) && map(kind).count(selector) > 0) values_.write().clear(kind, selector);
}

void RvcVantrelRoadwayParams::mergeParams(const RvcVantrelRoadwayParams& other, uint32_t selector) {
    // Sets that share their values are equal, so there is nothing to take over.
    if (values_.isSharedWith(other.values_)) return;
    if (admitsAll(selector) && isEmpty()) {
        // An empty set that takes everything can share the other's values instead of merging them.
        values_ = other.values_;
    } else {
        values_.write().merge(*other.values_, selector);
    }
}

void RvcVantrelRoadwayParams::fields(FieldList& file) { file.value(values_); }
