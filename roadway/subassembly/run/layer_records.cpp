/*
 * Turns the JSON text that holds the layers of parameters into a sorted map and back. Reading
 * takes the list entry by entry: an entry gives a whole record or is left out, so a bad one costs
 * the others nothing. Both ways use the same member names and hold objects as handles, so a change
 * to one needs the same change to the other.
 */
#include "roadway/subassembly/run/layer_records.h"

#include "platform/host/db/database.h"
#include "roadway/common/json_text.h"

#include <limits>
#include <optional>

using qjx::Dom;
using qjx::member;

namespace {

// The fallback of -1 fails the same test as a negative number. The upper bound is 2147483647, the
// largest signed 32-bit number, though the result is unsigned.
std::optional<uint32_t> placeIn(const Dom& record, std::string_view name) {
    const int64_t place = qjx::asInt(member(record, name), -1);
    if (place < 0 || place > std::numeric_limits<int32_t>::max()) return {};
    return static_cast<uint32_t>(place);
}

std::optional<RvcParamLayerRecords::value_type> readRecord(const Dom& record, const CxDbDatabase& drawing) {
    const auto baseline = placeIn(record, "baseline"), region = placeIn(record, "region");
    const CxDbObjectId subassembly = objectIdFromJsonHandle(member(record, "sa"), drawing);
    std::string param = qjx::asString(member(record, "param"));
    std::set<CxDbObjectId> layers;
    for (const Dom& handle : qjx::elements(member(record, "layers")))
        if (const CxDbObjectId layer = objectIdFromJsonHandle(handle, drawing); layer.isValid()) layers.insert(layer);
    // The places are tested as optionals, not as numbers, because 0 is a good baseline or region.
    if (!baseline || !region || !subassembly.isValid() || param.empty() || layers.empty()) return {};
    return RvcParamLayerRecords::value_type({*baseline, *region, subassembly, std::move(param)}, std::move(layers));
}

} // namespace

RvcParamLayerRecords readParamLayerRecords(std::string_view text, const CxDbDatabase& drawing) {
    RvcParamLayerRecords records;
    const Dom list = parseJsonFromString(text);
    for (const Dom& each : qjx::elements(list))
        if (auto record = readRecord(each, drawing)) records.insert(std::move(*record));
    return records;
}

std::string writeParamLayerRecords(const RvcParamLayerRecords& records) {
    qjx::Array list;
    for (const auto& [key, layers] : records) {
        qjx::Array handles;
        for (const CxDbObjectId layer : layers)
            handles.push_back(layer.handle().value);
        list.push_back({{"baseline", key.baseline},
                        {"region", key.region},
                        {"sa", key.subassembly.handle().value},
                        {"param", key.param},
                        {"layers", std::move(handles)}});
    }
    return jsonToString(list, true);
}
