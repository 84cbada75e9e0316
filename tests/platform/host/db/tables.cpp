#include "platform/host/db/tables.h"

#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

class Tables : public testing::Test {
protected:
    CxDbObjectId addLayer(std::string_view name) {
        return open<ObjectDictionary>(drawing.layers(), Access::write)
            ->set(name, std::make_unique<LayerRecord>())
            ->objectId();
    }
    CxDbObjectId layer(std::string_view name) {
        return open<ObjectDictionary>(drawing.layers(), Access::read)->find(name);
    }
    void rename(CxDbObjectId id, std::string name) {
        auto record = open<LayerRecord>(id, Access::write);
        record->assertWriteEnabled();
        record->name = std::move(name);
    }

    const CxRxClass* registered = TestSign::registerIt();
    CxDbDatabase drawing;
};

} // namespace

TEST_F(Tables, NamesAreKeptAsWrittenAndFoundWithoutRegardToCase) {
    const auto road = addLayer("Straße"), newer = addLayer("STRAßE");
    EXPECT_EQ(layer("straße"), newer);
    EXPECT_TRUE(road.isErased()) << "its name was taken by another";
    auto named = open<ObjectDictionary>(drawing.namedObjects(), Access::write);
    named->set("a", std::make_unique<TestSign>());
    EXPECT_TRUE(named->find("A").isNull()) << "dictionaries that are no tables regard case";
}

TEST_F(Tables, ARenamedRecordGetsItsNewPlace) {
    const auto road = addLayer("Road"), kerb = addLayer("Kerb");
    {
        const CommandScope command(drawing, "rename");
        rename(road, "Lane");
    }
    EXPECT_EQ(layer("lane"), road);
    EXPECT_TRUE(layer("road").isNull());
    rename(kerb, "LANE");
    EXPECT_EQ(open<LayerRecord>(kerb, Access::read)->name, "Kerb") << "the name is taken";
    drawing.undo().undo();
    EXPECT_EQ(layer("Road"), road);
    EXPECT_EQ(open<LayerRecord>(road, Access::read)->name, "Road");
}

TEST_F(Tables, EntitiesTakeOnlyLayersOfTheirDrawing) {
    const auto sign = drawing.add(std::make_unique<TestSign>());
    const CxDbObjectId before = sign->layerId();
    const CxDbDatabase other;
    EXPECT_EQ(sign->setLayer(other.currentLayer()), Crvx::eNotFound);
    EXPECT_EQ(sign->layerId(), before);
    EXPECT_EQ(sign->setLayer(addLayer("Road")), Crvx::eOk);
}

TEST_F(Tables, EntitiesComeInTheOrderOfAddingAndAreDrawnByTheirs) {
    CxDbObjectIdArray ids;
    for (int i = 0; i < 4; ++i)
        ids.push_back(drawing.add(std::make_unique<TestSign>())->objectId());
    auto space = open<CxDbBlockTableRecord>(drawing.modelSpace(), Access::write);
    space->moveToTop({ids[1], ids[0]});
    open<TestSign>(ids[2], Access::write)->erase();
    EXPECT_EQ(space->entities(), (CxDbObjectIdArray{ids[0], ids[1], ids[3]}));
    EXPECT_EQ(space->drawOrder(), (CxDbObjectIdArray{ids[3], ids[1], ids[0]}));
}

TEST_F(Tables, PaperSpaceIsMadeWhenItIsNeeded) {
    drawing.setModelSpaceCurrent(false);
    EXPECT_NE(drawing.currentSpace(), drawing.modelSpace());
    EXPECT_TRUE(open<CxDbBlockTableRecord>(drawing.currentSpace(), Access::read));
    drawing.undo().undo();
    EXPECT_EQ(drawing.currentSpace(), drawing.modelSpace());
}

TEST_F(Tables, WhatADrawingNeedsStays) {
    for (const auto id : {drawing.settings(), drawing.layers(), drawing.modelSpace()})
        EXPECT_EQ(open<CxDbObject>(id, Access::write)->erase(), Crvx::eEraseRefused);
    auto blocks = open<ObjectDictionary>(drawing.blocks(), Access::write);
    const auto replaced = blocks->set("*MODEL_SPACE", std::make_unique<CxDbBlockTableRecord>());
    EXPECT_EQ(replaced.status(), Crvx::eEraseRefused);
    EXPECT_EQ(blocks->find("*Model_Space"), drawing.modelSpace());
}
