/*
 * Draws labels that stand close together and checks in the resulting picture how they give way.
 * The fixture builds one style, a line with a text attached to its end; addPole() stores the
 * values of one label, and draw() lays out all of them and keeps the primitives of one kind. Poles
 * must be added before draw(), which gathers them anew each time.
 */
#include "platform/base/label_layout.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/marker_style.h"
#include "platform/framework/display.h"
#include "platform/host/db/database.h"
#include "platform/host/gi/picture.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

/// Labels like poles, each with a line to the ground and a text on each side of that.
struct LabelLayout : testing::Test {
    CxDbDatabase drawing;
    // The drawing must be built first and the style last, so the order of these members counts.
    const WorkingDatabase working{&drawing};
    const CxDbObjectId style = findStyle(styles::label(attr::pointLabel), "Poles", &drawing, true);
    std::vector<RvcAttributeBin> poles;

    LabelLayout() {
        const auto opened = open<RvcDbLabelStyle>(style, Access::write);
        LabelComponent line(LabelComponent::line, "Pole"), text(LabelComponent::text, "Text");
        line.set({attr::lineAnchor, int32_t(attr::pointBottom)});
        text.set({attr::textHeight, 1.0});
        text.set({attr::textPlace, 0});
        // The text reads upwards, so its height of 1 is the room it takes sideways.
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
    Picture draw(GiveWay way, Primitive::Kind kind) const {
        // The labels point into poles, which therefore must not grow while this list is in use.
        std::vector<WaitingLabel> labels;
        for (const RvcAttributeBin& pole : poles)
            labels.push_back({open<RvcDbLabelStyle>(style, Access::read), &pole, 1});
        Recording recording;
        const DrawContext out(recording);
        TesStreamCxGi stream(&out);
        drawApart(stream, labels, 1, way);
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
    // Left alone, the texts would stand at 11.4 and 11, only 0.4 apart. Moving both by the same
    // amount keeps their sum at 22.4.
    EXPECT_GE(xOf(0) - xOf(1), 1.0) << "as wide as a line of text is high";
    EXPECT_NEAR(xOf(0) + xOf(1), 2 * 10.2 + 2, 1e-9) << "both give way";
    EXPECT_NEAR(xOf(2), 31, 1e-9);
    // A dragged label stays at its own place, 10.2 + 1, though others are close.
    EXPECT_NEAR(xOf(3), 11.2, 1e-9);

    // The lines of labels that gave way still start at what they name, and run straight along the texts
    const Picture lines = draw(GiveWay::sideways, Primitive::Kind::polyline);
    // Down from the anchor, across, and down along the text makes 4 points. The pole at 30 did not
    // move and keeps 2.
    const CxGePoint3dArray& bent = lines[0].points;
    ASSERT_EQ(bent.size(), 4u);
    EXPECT_TRUE(bent[0].isEqualTo({10.4, 20, 0}));
    EXPECT_NEAR(bent[1].x, 10.4, 1e-9);
    EXPECT_NEAR(bent[2].x, bent[3].x, 1e-9);
    EXPECT_GE(bent[2].y, 6 * 0.7 - 1e-9) << "six letters";
    EXPECT_EQ(lines[2].points.size(), 2u);
}

TEST_F(LabelLayout, StacksWhatStandsTooClose) {
    addPole(10, "first");
    addPole(10.4, "second");
    const Picture texts = draw(GiveWay::upwards, Primitive::Kind::text);
    EXPECT_NEAR(texts[0].points[0].y, 0, 1e-9);
    // The second text starts where the first one ends, or higher.
    EXPECT_GE(texts[1].points[0].y, texts[0].points[1].y - 1e-9);
}
