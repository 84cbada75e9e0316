// What subassembly code asks for, as rows for editors and for the rebuild.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/subassemblycode/parameters.h"
#include "roadway/sections/roadway_params.h"

#include <cstdint>
#include <map>
#include <set>
#include <vector>

/// A parameter with its value; or a logical name with what a region aims it at: `targetKind` is then one of
/// `LogicalName` and the value has the objects, with the way in which one of several is chosen.
struct RvcParameterData : RvcBaseParameterData {
    std::set<CxDbObjectId> layers; // whose objects are all aimed at; filled by the rebuild

    /// Takes over targets with the text that people see for them.
    void takeTargets(const RvcVantrelParamValue& targets);
};
using RvcParameterTable = std::vector<RvcParameterData>;

/// What code can aim at. Those by layer may also take all objects of some layers.
namespace LogicalName {
enum Kind : uint32_t {
    surface = 1,
    alignment = 2,
    profile = 3,
    offsetsByLayer = 4,
    elevationsByLayer = 5,
    offsets = 6,
    elevations = 7
};
/// The kind of parameter that holds targets of this kind. Nothing: there is no such kind.
std::optional<ParamKind> paramKind(uint32_t kind);
} // namespace LogicalName

// The functions below append to the table. Subassemblies without code have no rows; false: the code does not
// answer. The answer for a whole assembly is that of its last subassembly, and each failure goes to the event log.

/// Collects the parameters with this usage; an id of an assembly means all its subassemblies.
bool collectParamTableForId(RvcParameterTable& table, uint32_t usage, CxDbObjectId subassemblyOrAssembly);
/// Collects the logical names, without targets.
bool collectAssemblyLogicalNames(RvcParameterTable& table, CxDbObjectId assembly);
