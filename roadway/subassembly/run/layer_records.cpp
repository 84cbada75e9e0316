#include "roadway/subassembly/run/layer_records.h"

#include "platform/host/db/database.h"
#include "roadway/frame/json_text.h"

#include <limits>
#include <optional>

using qjx::Dom;
using qjx::member;

namespace {

using Key = RvcParamLayerRecordSet::Key;

Key keyOf(const RvcParameterData& row) { return {row.baselineIndex, row.regionIndex, row.subassemblyId, row.name}; }

/// -1: missing, or no place at all.
int32_t placeIn(const Dom& record, std::string_view name) {
    const int64_t place = qjx::asInt(member(record, name), -1);
    return place >= 0 && place <= std::numeric_limits<int32_t>::max() ? static_cast<int32_t>(place) : -1;
}

std::optional<std::pair<Key, std::set<CxDbObjectId>>> readRecord(const Dom& record, const CxDbDatabase& drawing) {
    const Key key{placeIn(record, "baseline"), placeIn(record, "region"),
                  objectIdFromJsonHandle(member(record, "sa"), drawing), qjx::asString(member(record, "param"))};
    std::set<CxDbObjectId> layers;
    const Dom& handles = member(record, "layers");
    if (handles.is_array())
        for (const Dom& handle : handles)
            if (const CxDbObjectId layer = objectIdFromJsonHandle(handle, drawing); layer.isValid())
                layers.insert(layer);
    if (key.baseline < 0 || key.region < 0 || !key.subassembly.isValid() || key.param.empty() || layers.empty())
        return {};
    return std::pair(key, std::move(layers));
}

} // namespace

void RvcParamLayerRecordSet::read(std::string_view text) {
    const Dom list = parseJsonFromString(text);
    if (!list.is_array()) return;
    for (const Dom& each : list)
        if (auto record = readRecord(each, drawing_)) records_.insert(std::move(*record));
}

std::string RvcParamLayerRecordSet::write() const {
    Dom list = Dom::array();
    for (const auto& [key, layers] : records_) {
        Dom handles = Dom::array();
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

void RvcParamLayerRecordSet::removeRecordsOf(std::span<const RvcParameterData> rows) {
    for (const RvcParameterData& row : rows)
        std::erase_if(records_, [&](const auto& record) {
            const Key& key = record.first;
            return key.baseline == row.baselineIndex && key.region == row.regionIndex &&
                   key.subassembly == row.subassemblyId;
        });
}

void RvcParamLayerRecordSet::merge(std::span<const RvcParameterData> rows) {
    for (const RvcParameterData& row : rows)
        if (row.layers.empty())
            records_.erase(keyOf(row));
        else
            records_.insert_or_assign(keyOf(row), row.layers);
}

const std::set<CxDbObjectId>* RvcParamLayerRecordSet::layersOf(const RvcParameterData& row) const {
    const auto found = records_.find(keyOf(row));
    return found == records_.end() ? nullptr : &found->second;
}
