#include "platform/host/db/clone.h"

#include "platform/host/db/tables.h"
#include "tests/platform/host/db/sign.h"

#include <gtest/gtest.h>

namespace {

class Clone : public testing::Test {
protected:
    static CxDbObjectId addSign(CxDbDatabase& drawing, std::string text, CxDbObjectId post = {},
                                CxDbObjectId neighbour = {}, CxDbObjectId owner = {}) {
        auto sign = drawing.add(std::make_unique<TestSign>(), owner);
        sign->text = std::move(text);
        sign->post = post;
        sign->neighbour = neighbour;
        return sign->objectId();
    }
    static Opened<TestSign> sign(CxDbObjectId id) { return open<TestSign>(id, Access::read); }
    static CxDbObjectId addLayer(CxDbDatabase& drawing, std::string_view name, int colour) {
        auto layer =
            open<ObjectDictionary>(drawing.layers(), Access::write)->set(name, std::make_unique<LayerRecord>());
        layer->colour = CxCmColor::index(colour);
        return layer->objectId();
    }

    const CxRxClass* registered = TestSign::registerIt();
    CxDbDatabase drawing, other;
};

} // namespace

TEST_F(Clone, InOneDrawingOnlyIdsOfClonedObjectsChange) {
    const auto pole = addSign(drawing, "pole"), a = addSign(drawing, "a", pole);
    const auto b = addSign(drawing, "b", a, pole), plate = addSign(drawing, "plate", b, {}, b);
    const IdMap ids = cloneObjects({b, a});
    EXPECT_EQ(ids.status, Crvx::eOk);
    EXPECT_EQ(sign(ids.find(b))->post, ids.find(a));
    EXPECT_EQ(sign(ids.find(b))->neighbour, pole);
    EXPECT_EQ(sign(ids.find(a))->post, pole);
    EXPECT_EQ(sign(ids.find(plate))->post, ids.find(b)) << "what an object owns is cloned with it";
    EXPECT_EQ(sign(ids.find(plate))->ownerId(), ids.find(b));
    EXPECT_TRUE(ids.find(pole).isNull());
}

TEST_F(Clone, InADictionaryGetsAFreeName) {
    const auto layer = addLayer(drawing, "Road", 3);
    const auto first = cloneObjects({layer}).find(layer), second = cloneObjects({layer}).find(layer);
    EXPECT_EQ(open<LayerRecord>(first, Access::read)->name, "Road (1)");
    EXPECT_EQ(open<ObjectDictionary>(drawing.layers(), Access::read)->find("road (2)"), second);
}

TEST_F(Clone, InsertingADrawingKeepsNamesThatAreThere) {
    const auto road = addLayer(drawing, "Road", 3);
    addLayer(other, "ROAD", 5);
    const auto kerb = addLayer(other, "Kerb", 6);
    auto styles = open<ObjectDictionary>(other.namedObjects(), Access::write)
                      ->set("Styles", std::make_unique<ObjectDictionary>());
    const auto style = styles->set("Basic", std::make_unique<TestSign>())->objectId();
    styles.close();
    const auto a = addSign(other, "a", style);
    open<TestSign>(a, Access::write)->setLayer("Road");
    const auto b = addSign(other, "b", a);
    open<TestSign>(b, Access::write)->setLayer(kerb);

    const size_t objectsBefore = objectsOf<CxDbObject>(&drawing).size();
    const IdMap ids = insertDrawing(drawing, other);
    EXPECT_EQ(objectsOf<CxDbObject>(&drawing).size(), objectsBefore + 5) << "kerb, styles, style, a, b";
    EXPECT_EQ(sign(ids.find(a))->layerId(), road);
    EXPECT_EQ(open<LayerRecord>(road, Access::read)->colour, CxCmColor::index(3));
    EXPECT_EQ(sign(ids.find(b))->layerId(), open<ObjectDictionary>(drawing.layers(), Access::read)->find("Kerb"));
    EXPECT_EQ(sign(ids.find(b))->ownerId(), drawing.modelSpace());
    EXPECT_EQ(sign(ids.find(b))->post, ids.find(a));
    const auto ours = open<ObjectDictionary>(drawing.namedObjects(), Access::read)->find("Styles");
    EXPECT_EQ(open<ObjectDictionary>(ours, Access::read)->find("Basic"), sign(ids.find(a))->post);

    insertDrawing(drawing, other);
    EXPECT_EQ(objectsOf<CxDbObject>(&drawing).size(), objectsBefore + 7) << "only the entities came again";
    drawing.undo().undo();
    EXPECT_EQ(objectsOf<CxDbObject>(&drawing).size(), objectsBefore - 1);
}

TEST_F(Clone, WritingOutTakesAlongWhatIsHeldHard) {
    const auto kerb = addLayer(drawing, "Kerb", 6);
    const auto pole = addSign(drawing, "pole"), neighbour = addSign(drawing, "neighbour");
    const auto a = addSign(drawing, "a", pole, neighbour);
    open<TestSign>(a, Access::write)->setLayer(kerb);
    const auto written = writeOut({a});
    const auto signs = objectsOf<TestSign>(written.get());
    ASSERT_EQ(signs.size(), 2u);
    EXPECT_EQ(sign(signs[0])->text, "a");
    EXPECT_EQ(sign(signs[0])->post, signs[1]);
    EXPECT_TRUE(sign(signs[0])->neighbour.isNull());
    EXPECT_EQ(open<LayerRecord>(sign(signs[0])->layerId(), Access::read)->colour, CxCmColor::index(6));
}
