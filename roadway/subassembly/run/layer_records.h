// Layers whose objects are all targets of a parameter, as a corridor keeps them among its attributes.
//
//     [{"baseline": 0, "region": 2, "sa": 1234, "param": "Edge", "layers": [56, 78]}]
#pragma once

#include "roadway/subassembly/run/parameter_tables.h"

#include <map>
#include <span>
#include <string>

class CxDbDatabase;

/// In the order of their places, whatever order they were added in. Subassemblies and layers are handles of the drawing
/// in the text.
class RvcParamLayerRecordSet {
public:
    struct Key {
        int32_t baseline = 0, region = 0;
        CxDbObjectId subassembly;
        std::string param;
        auto operator<=>(const Key&) const = default;
    };

    explicit RvcParamLayerRecordSet(const CxDbDatabase& drawing) : drawing_(drawing) {}

    /// Adds the records of the text. Those that make no sense are passed over, and so are second ones for a parameter.
    void read(std::string_view text);
    std::string write() const;

    const std::map<Key, std::set<CxDbObjectId>>& records() const { return records_; }
    /// Of all parameters of the subassemblies and regions that the rows name.
    void removeRecordsOf(std::span<const RvcParameterData> rows);
    /// Each row replaces its record; one without layers removes it.
    void merge(std::span<const RvcParameterData> rows);
    /// Null: there is no record.
    const std::set<CxDbObjectId>* layersOf(const RvcParameterData& row) const;

private:
    const CxDbDatabase& drawing_;
    std::map<Key, std::set<CxDbObjectId>> records_;
};
