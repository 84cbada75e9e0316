#include "roadway/subassembly/run/layer_records.h"

#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

struct LayerRecords : testing::Test {
    CxDbDatabase drawing;
    const CxDbObjectId subassembly = drawing.modelSpace(), layer = drawing.currentLayer(),
                       other = drawing.currentMaterial(); // any objects
};

} // namespace

TEST_F(LayerRecords, ComeBackInTheOrderOfTheirPlaces) {
    const RvcParamLayerRecords records{{{0, 2, subassembly, "Edge"}, {layer}},
                                       {{0, 1, subassembly, "Edge"}, {layer, other}},
                                       {{0, 1, subassembly, "Curb"}, {other}}};
    const RvcParamLayerRecords again = readParamLayerRecords(writeParamLayerRecords(records), drawing);
    EXPECT_EQ(again, records);
    EXPECT_EQ(again.begin()->first.param, "Curb");
}

TEST_F(LayerRecords, PassOverWhatMakesNoSense) {
    const std::string sa = std::to_string(subassembly.handle().value), good = std::to_string(layer.handle().value);
    const auto record = [](const std::string& region, const std::string& sa, const char* param,
                           const std::string& layers) {
        return R"({"baseline": 0, "region": )" + region + R"(, "sa": )" + sa + R"(, "param": ")" + param +
               R"(", "layers": )" + layers + "}";
    };
    const auto records = readParamLayerRecords(
        "[" + record("-1", sa, "A", "[" + good + "]") + "," + record("0", "999999", "B", "[" + good + "]") + "," +
            record("0", sa, "", "[" + good + "]") + "," + record("0", sa, "C", "[999999]") + "," +
            record("0", sa, "D", "5") + ", 7, " + record("0", sa, "E", "[999999, " + good + "]") + "]",
        drawing);
    ASSERT_EQ(records.size(), 1u);
    EXPECT_EQ(records.begin()->first.param, "E");
    EXPECT_TRUE(readParamLayerRecords("no JSON", drawing).empty());
}
