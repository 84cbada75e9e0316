#include "platform/labels/label_style.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/framework/display.h"
#include "platform/hooks/land_hooks.h"
#include "platform/host/db/text.h"
#include "platform/styles/marker_style.h"
#include "tests/support/reopened.h"

#include <gtest/gtest.h>

#include <numbers>

namespace {

constexpr int64_t marker = 77;

/// An object that answers places and texts for one marker only.
class Labelled : public RvcAttributeBin {
public:
    bool getAttribute(RvcAttribute& attribute, const RvcAttributeContext& context = {}) const override {
        return context.marker == marker && RvcAttributeBin::getAttribute(attribute, context);
    }
};

CxDbObjectId pointLabelStyle(CxDbDatabase& drawing) {
    return findStyle(styles::label(attr::pointLabel), "Road", &drawing, true);
}

Picture draw(const RvcDbLabelStyle& style, const Labelled& labelled) {
    Recording recording;
    const DrawContext out(recording);
    TesStreamCxGi stream(&out);
    style.draw(stream, labelled, 2, marker);
    return recording.picture;
}

} // namespace

TEST(LabelStyle, ModulesFillNewStylesOfTheirKind) {
    CxDbDatabase drawing;
    std::vector<uint32_t> kinds;
    const HookEntry entry = landHooks().initLabelStyle.add([&](CxDbObjectId id, uint32_t kind) {
        kinds.push_back(kind);
        open<RvcDbLabelStyle>(id, Access::write)->addComponent(LabelComponent(LabelComponent::text, "Code"), 1);
    });
    const auto style = open<RvcDbLabelStyle>(pointLabelStyle(drawing), Access::read);
    EXPECT_EQ(kinds, std::vector<uint32_t>{attr::pointLabel});
    EXPECT_EQ(style->componentNames(), std::vector<std::string>{"Code"});
}

TEST(LabelStyle, DrawsWhatTheObjectAnswers) {
    CxDbDatabase drawing;
    const WorkingDatabase working(&drawing);
    {
        const auto style = open<RvcDbLabelStyle>(pointLabelStyle(drawing), Access::write);
        LabelComponent line(LabelComponent::line, "Leader"), text(LabelComponent::text, "Code"),
            other(LabelComponent::text, "Other");
        line.set({attr::lineLength, 3.0});
        line.set({attr::lineAngle, std::numbers::pi / 2});
        text.set({attr::textHeight, 0.5});
        text.set({attr::textPlace, 7});
        text.set({attr::textDistance, 0.25});
        text.set({attr::labelContents, "Code " + std::string("${04001005}")});
        EXPECT_TRUE(style->addComponent(line, attr::labelAnchor));
        EXPECT_TRUE(style->addComponent(text, attr::labelAnchor));
        EXPECT_TRUE(style->addComponent(other, attr::pointTop)); // a place that is not answered
        EXPECT_FALSE(style->addComponent(text, attr::labelAnchor));
        style->attach("Code", attr::linkEnd, "Leader");
    }
    const auto read = reopened(drawing);
    const auto style = open<RvcDbLabelStyle>(pointLabelStyle(*read), Access::read);
    Labelled labelled;
    setValue(labelled, attr::labelAnchor, CxGePoint3d{10, 20, 0});
    setValue(labelled, attr::description, "Edge");

    const Picture picture = draw(*style, labelled);
    ASSERT_EQ(picture.size(), 2u);
    EXPECT_TRUE(picture[0].points.at(1).isEqualTo({10, 26, 0})); // lengths are scaled
    EXPECT_EQ(picture[0].traits.marker, marker);
    EXPECT_EQ(picture[1].words, "Code Edge");

    setValue(labelled, attr::labelVisible, false);
    EXPECT_TRUE(draw(*style, labelled).empty());
}

TEST(MarkerStyle, DrawsWithTheTraitsOfItsComponent) {
    CxDbDatabase drawing;
    const CxDbObjectId id = defaultStyle(styles::marker, &drawing, true);
    const auto style = open<RvcDbMarkerStyle>(id, Access::write);
    setValue(*style, attr::markerSize, 4.0);
    style->displayComponent(0, StyleView::section)->colour = 3;
    style->displayComponent(0, StyleView::model)->visible = false;

    Recording recording;
    const DrawContext out(recording);
    TesStreamCxGi stream(&out);
    style->drawMarker(stream, {1, 1, 0}, style->markerSize() / 2, StyleView::model);
    EXPECT_TRUE(recording.picture.empty());
    const CxGeVector3d alongRoad{0, 1, 0};
    style->drawMarker(stream, {1, 1, 0}, style->markerSize() / 2, StyleView::section, &alongRoad);
    ASSERT_EQ(recording.picture.size(), 3u);
    EXPECT_NEAR(recording.picture[1].points[0].distanceTo({1, 1, 0}), 1, 1e-12);
    for (const Primitive& each : recording.picture) {
        EXPECT_EQ(each.traits.trueColor, CxCmColor::index(3));
        for (const CxGePoint3d& point : each.points)
            EXPECT_NEAR(point.y, 1, 1e-12); // upright, across the road
    }
}
