/*
 * Draws a slope pattern style over a made-up straight slope and checks the lines that arrive.
 * draw() links the parts: the style steps through the iterator and writes to the stream, which
 * passes through the context into the recording.
 */
#include "platform/styles/slope_pattern.h"

#include "platform/framework/display.h"
#include "platform/host/db/database.h"

#include <gtest/gtest.h>

namespace {

/// A slope 8 wide along the x axis.
class StraightSlope : public RvcSlopePatternIterator {
public:
    explicit StraightSlope(double length) : length_(length) {}
    void start() override { at_ = 0; }
    void next(double spacing) override { at_ += spacing; }
    bool isPastEnd() const override { return at_ > length_; }
    // A slope of length 0 is not past its end at position 0, so this is what keeps it from getting
    // a line.
    bool isDone() const override { return length_ <= 0; }
    bool getCurrentLine(CxGePoint3d& upper, CxGePoint3d& lower) const override {
        upper = {at_, 8, 4};
        lower = {at_, 0, 0};
        return !isDone();
    }
    bool getPatternGlyph(std::vector<CxGePoint3d>&, const CxGePoint3d&, double, double) const override { return false; }

private:
    double length_, at_ = 0;
};

Picture draw(const RvcDbSlopePatternStyle& style, double length) {
    Recording recording;
    const DrawContext out(recording);
    TesStreamCxGi stream(&out);
    StraightSlope slope(length);
    style.draw(stream, slope);
    return recording.picture;
}

} // namespace

TEST(SlopePattern, LongAndShortLinesTakeTurnsToTheEnd) {
    CxDbDatabase drawing;
    const auto style = open<RvcDbSlopePatternStyle>(defaultStyle(styles::slopePattern, &drawing, true), Access::read);
    ASSERT_TRUE(style);
    // Lines fall at 0, 1 and 2 spacings, as 3 is past 2.5. The second stops halfway down, at y = 4
    // and z = 2.
    const Picture picture = draw(*style, 2.5 * style->spacing());
    ASSERT_EQ(picture.size(), 3u);
    EXPECT_EQ(picture[0].points.at(1), (CxGePoint3d{0, 0, 0}));
    EXPECT_EQ(picture[1].points.at(1), (CxGePoint3d{style->spacing(), 4, 2}));
    EXPECT_TRUE(draw(*style, 0).empty());
}
