#include "platform/styles/slope_pattern.h"

#include "platform/settings/units.h"
#include "platform/styles/display.h"

[[maybe_unused]] static const CxRxClass* const registered = registerClass(
    {"RvcDbSlopePatternStyle", "RvcDbStyle", "RVC_SLOPE_PATTERN_STYLE", 25, 0, make<RvcDbSlopePatternStyle>});

double RvcDbSlopePatternStyle::spacing() const { return plotSize(database(), 20, 0.8); }

void RvcDbSlopePatternStyle::draw(TesStreamCxGi& out, RvcSlopePatternIterator& lines) const {
    const DisplayStyle* display = shownComponent(out, *this, 0, StyleView::plan);
    if (!display) return;

    const TraitsScope traits = out.pushDisplayStyle(*display);
    const double step = spacing();
    bool isLong = true;
    for (lines.start(); !lines.isDone() && !lines.isPastEnd(); lines.next(step)) {
        CxGePoint3d upper, lower;
        if (lines.getCurrentLine(upper, lower) && !upper.isEqualTo(lower))
            out.line(upper, isLong ? lower : upper + (lower - upper) * 0.5);
        isLong = !isLong;
    }
}

void RvcDbSlopePatternStyle::createDisplayComponents() { addDisplayComponent(0, StyleView::plan); }
