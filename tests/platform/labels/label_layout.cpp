#include "platform/labels/label_layout.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/display.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"
#include "platform/styles/marker_style.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// Labels like poles, each with a line to the ground and a text on each side of that.
struct LabelLayout : testing::Test {
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
    const CxDbObjectId style = findStyle(styles::label(attr::pointLabel), "Poles", &drawing, true);
    std::vector<RvcAttributeBin> poles;
    std::vector<CxGePoint2dArray> areas; // that the first labels name
    LabelRoom room;

    LabelLayout() {
        const auto opened = open<RvcDbLabelStyle>(style, Access::write);
        LabelComponent line(LabelComponent::line, "Pole"), text(LabelComponent::text, "Text");
        line.set({attr::lineAnchor, int32_t(attr::pointBottom)});
        text.set({attr::textHeight, 1.0});
        text.set({attr::textPlace, 0});
        text.set({attr::lineAngle, std::numbers::pi / 2});
        text.set({attr::labelContents, "${04001005}"});
        opened->addComponent(line, attr::labelAnchor);
        opened->addComponent(text, attr::labelAnchor);
        opened->attach("Text", attr::linkEnd, "Pole");
    }
    void addPole(double x, const char* words, bool isDragged = false) {
        RvcAttributeBin& pole = poles.emplace_back();
        setValue(pole, attr::labelAnchor, CxGePoint3d{x, 20, 0});
        setValue(pole, attr::pointBottom, CxGePoint3d{x, 0, 0});
        setValue(pole, attr::description, words);
        setValue(pole, attr::isDragged, isDragged);
    }
    Picture draw(GiveWay way, Primitive::Kind kind) {
        std::vector<WaitingLabel> labels;
        for (const RvcAttributeBin& pole : poles)
            labels.push_back({open<RvcDbLabelStyle>(style, Access::read), &pole, 1});
        for (size_t i = 0; i < areas.size(); ++i)
            labels[i].area = areas[i];
        Recording recording;
        const DrawContext out(recording);
        TesStreamCxGi stream(&out);
        for (const PlacedLabel& each : placeLabels(stream, std::move(labels), 1, way, &room))
            each.draw(stream, 1);
        std::erase_if(recording.picture, [&](const Primitive& each) { return each.kind != kind; });
        return recording.picture;
    }
};

} // namespace

TEST_F(LabelLayout, SpreadsWhatStandsTooClose) {
    addPole(10.4, "second");
    addPole(10, "first");
    addPole(10, "first");
    addPole(30, "far");
    addPole(10.2, "dragged", true);
    const Picture texts = draw(GiveWay::sideways, Primitive::Kind::text);
    ASSERT_EQ(texts.size(), 4u) << "the same text at the same place is drawn once";
    const auto xOf = [&](size_t i) { return texts[i].points[0].x; };
    EXPECT_GE(xOf(0) - xOf(1), 1.0) << "as wide as a line of text is high";
    EXPECT_NEAR(xOf(0) + xOf(1), 2 * 10.2 + 2, 1e-9) << "both give way";
    EXPECT_NEAR(xOf(2), 31, 1e-9);
    EXPECT_NEAR(xOf(3), 11.2, 1e-9);

    // The lines of labels that gave way still start at what they name, and run straight along the texts
    const Picture lines = draw(GiveWay::sideways, Primitive::Kind::polyline);
    const CxGePoint3dArray& bent = lines[0].points;
    ASSERT_EQ(bent.size(), 4u);
    EXPECT_TRUE(bent[0].isEqualTo({10.4, 20, 0}));
    EXPECT_NEAR(bent[1].x, 10.4, 1e-9);
    EXPECT_NEAR(bent[2].x, bent[3].x, 1e-9);
    EXPECT_GE(bent[2].y, 6 * 0.7 - 1e-9) << "six letters";
    EXPECT_EQ(lines[2].points.size(), 2u);
}

TEST_F(LabelLayout, FindsRoomBetweenTextsAndLines) {
    addPole(10, "first");
    addPole(10.4, "second");
    addPole(10.6, "third");
    room.addLine(CxGePoint3dArray{{11.5, -20, 0}, {11.5, 20, 0}});
    Picture texts = draw(GiveWay::around, Primitive::Kind::text);
    ASSERT_EQ(texts.size(), 3u);
    EXPECT_LT(texts[0].points[0].x, 11.5 + 1) << "also the first one lay on the line";
    std::ranges::sort(texts, {}, [](const Primitive& text) { return text.points[0].x; });
    std::vector<PlanBox> boxes;
    for (const Primitive& text : texts) {
        PlanBox& box = boxes.emplace_back();
        for (const CxGePoint3d& corner : text.points)
            box.add(corner.inPlan());
        EXPECT_FALSE(box.low.x < 11.5 && box.high.x > 11.5) << text.words;
        for (size_t i = 0; i + 1 < boxes.size(); ++i)
            EXPECT_FALSE(boxes[i].touches(box)) << text.words;
    }
}

TEST_F(LabelLayout, NamesAnAreaFromOutsideWhenALineRunsThroughIt) {
    addPole(10, "sand");
    room.addLine(CxGePoint3dArray{{11, -9, 0}, {11, 9, 0}});
    areas = {{{10, 0}, {12, 0}, {12, 5}, {10, 5}}};
    const Picture texts = draw(GiveWay::around, Primitive::Kind::text);
    ASSERT_EQ(texts.size(), 1u);
    const auto [low, high] = std::ranges::minmax(texts[0].points, {}, &CxGePoint3d::x);
    EXPECT_TRUE(low.x >= 11 || high.x <= 11);
}

TEST(LabelRoom, TakesTextsAsTheyLie) {
    LabelRoom room({{-10, -10}, {10, 10}});
    const TextBox steep{{0, 0}, {3, 3}, {-0.5, 0.5}};
    room.addLine(CxGePoint3dArray{{0, -0.1, 0}, {3, 2.9, 0}});
    EXPECT_TRUE(room.isFree(steep)) << "it stands on the line";
    EXPECT_FALSE(room.isFree(steep.moved({0.2, -0.2})));
    EXPECT_FALSE(room.isFree(steep.moved({0, 7})));
    room.addText(steep);
    EXPECT_FALSE(room.isFree(steep.moved({1, 1})));
    EXPECT_TRUE(room.isFree(steep.moved({-1, 1}))) << "one above the other";
}
