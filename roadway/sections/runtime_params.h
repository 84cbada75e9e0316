// Parameters by name, wherever they are kept.
#pragma once

#include "platform/subassemblycode/parameters.h"

/// The parameters of a subassembly, or of the roadway state, which asks the subassembly that runs. Both have a second
/// set: the subassembly the values that overrule its own in a run, the roadway state those that no subassembly has.
class IRvcRoadwayRuntimeParams {
public:
    virtual ~IRvcRoadwayRuntimeParams() = default;

    /// The value with a name and kind, or null. Values that overrule come first.
    virtual const RvcVantrelParamValue* findParam(std::string_view name, ParamKind kind,
                                                  bool secondSet = false) const = 0;
    /// The value that `findParam` gives, for a change: the owner is written to.
    virtual RvcVantrelParamValue* changeParam(std::string_view name, ParamKind kind, bool secondSet = false) = 0;
    /// Gives the value that is there, or a new one.
    virtual RvcVantrelParamValue* addParam(std::string_view name, ParamKind kind, bool secondSet = false) = 0;
    /// Fills the map with all values of a kind, in place of what it held. False: the kind holds no such values.
    virtual bool getParams(RvcVantrelScriptParamMap& target, ParamKind kind, bool secondSet = false) const = 0;
};
