// Parameters by name, wherever they are kept.
#pragma once

#include "platform/base/parameters.h"

class CxDbObject;

/// A subassembly answers from its layout, the roadway state from the subassembly that runs. Both have a second set: the
/// subassembly the values that overrule its own in a run, the roadway state those that no subassembly has.
class IRvcRoadwayRuntimeParams {
public:
    virtual ~IRvcRoadwayRuntimeParams() = default;

    /// Null: there is no such value. Values that overrule come first.
    virtual const RvcVantrelParamValue* findParam(std::string_view name, ParamKind kind,
                                                  bool secondSet = false) const = 0;
    /// The same for a change: the owner is written to.
    virtual RvcVantrelParamValue* changeParam(std::string_view name, ParamKind kind, bool secondSet = false) = 0;
    /// The value that is there, or a new one.
    virtual RvcVantrelParamValue* addParam(std::string_view name, ParamKind kind, bool secondSet = false) = 0;
    /// All of one kind, in place of what the map held. False: the kind holds no such values.
    virtual bool getParams(RvcVantrelScriptParamMap& target, ParamKind kind, bool secondSet = false) const = 0;
    virtual CxDbObject* paramOwner() const = 0;
};
