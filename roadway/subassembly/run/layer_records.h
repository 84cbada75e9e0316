// Layers whose objects are all targets of a parameter, as a corridor files them among its attributes. While it is open
// its regions have them, see CorridorRegion::targetLayers.
//
//     [{"baseline": 0, "region": 2, "sa": 1234, "param": "Edge", "layers": [56, 78]}]
//
// Subassemblies and layers are handles of the drawing.
#pragma once

#include "platform/host/db/object_id.h"

#include <map>
#include <set>
#include <string>
#include <string_view>

class CxDbDatabase;

struct RvcParamLayerRecordKey {
    uint32_t baseline = 0, region = 0;
    CxDbObjectId subassembly;
    std::string param;
    auto operator<=>(const RvcParamLayerRecordKey&) const = default;
};
/// The layers of each parameter, in the order of their places.
using RvcParamLayerRecords = std::map<RvcParamLayerRecordKey, std::set<CxDbObjectId>>;

/// Reads layer records, without those that make no sense, and without second ones for a parameter.
RvcParamLayerRecords readParamLayerRecords(std::string_view text, const CxDbDatabase& drawing);
std::string writeParamLayerRecords(const RvcParamLayerRecords& records);
