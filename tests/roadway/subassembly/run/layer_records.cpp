#include "roadway/subassembly/run/layer_records.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

struct LayerRecords : testing::Test {
    CxDbDatabase drawing;
    const CxDbObjectId subassembly = drawing.modelSpace(), layer = drawing.currentLayer(),
                       other = drawing.currentMaterial(); // any objects

    RvcParameterData row(int32_t region, std::string name, std::set<CxDbObjectId> layers) const {
        RvcParameterData row;
        row.baselineIndex = 0;
        row.regionIndex = region;
        row.subassemblyId = subassembly;
        row.name = std::move(name);
        row.layers = std::move(layers);
        return row;
    }
};

} // namespace

TEST_F(LayerRecords, ComeBackInTheOrderOfTheirPlaces) {
    RvcParamLayerRecordSet records(drawing);
    const std::vector rows{row(2, "Edge", {layer}), row(1, "Edge", {layer, other}), row(1, "Curb", {other})};
    records.merge(rows);
    RvcParamLayerRecordSet again(drawing);
    again.read(records.write());
    EXPECT_EQ(again.records(), records.records());
    EXPECT_EQ(again.records().begin()->first.param, "Curb");
    EXPECT_EQ(*again.layersOf(rows[1]), rows[1].layers);

    const std::vector emptied{row(1, "Edge", {})};
    again.merge(emptied);
    EXPECT_EQ(again.layersOf(rows[1]), nullptr);
    again.removeRecordsOf(emptied);
    EXPECT_EQ(again.records().size(), 1u) << "all parameters of that region are gone";
}

TEST_F(LayerRecords, PassOverWhatMakesNoSense) {
    const std::string sa = std::to_string(subassembly.handle().value), good = std::to_string(layer.handle().value);
    const auto record = [](const std::string& region, const std::string& sa, const char* param,
                           const std::string& layers) {
        return R"({"baseline": 0, "region": )" + region + R"(, "sa": )" + sa + R"(, "param": ")" + param +
               R"(", "layers": )" + layers + "}";
    };
    RvcParamLayerRecordSet records(drawing);
    records.read("[" + record("-1", sa, "A", "[" + good + "]") + "," + record("0", "999999", "B", "[" + good + "]") +
                 "," + record("0", sa, "", "[" + good + "]") + "," + record("0", sa, "C", "[999999]") + "," +
                 record("0", sa, "D", "5") + ", 7, " + record("0", sa, "E", "[999999, " + good + "]") + "]");
    ASSERT_EQ(records.records().size(), 1u);
    EXPECT_EQ(records.records().begin()->first.param, "E");
    records.read("no JSON");
    EXPECT_EQ(records.records().size(), 1u);
}
