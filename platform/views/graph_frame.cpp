#include "platform/views/graph_frame.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/geometry/fuzzy.h"
#include "platform/geometry/measure.h"
#include "platform/geometry/polygon.h"
#include "platform/geometry/round_step.h"
#include "platform/geometry/whole_number.h"
#include "platform/host/db/text.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/styles/display.h"

#include <cmath>

namespace styles {
const StyleClass sectionView{"RvcDbSectionViewStyle", 60008};
const StyleClass profileView{"RvcDbProfileViewStyle", 60009};
} // namespace styles

bool GraphFrame::contains(double at, double elevation) const {
    const double tolerance = CxGeContext::gTol.equalPoint;
    const auto isIn = [&](double value, const ValueRange& range) {
        return RvcGeUtils::fuzzyBetween(value, range.first, range.second, tolerance);
    };
    return isIn(at, along) && isIn(elevation, elevations);
}

ViewPoint GraphFrame::toDrawing(double at, double elevation) const {
    const double x = place.x + at - along.first, y = place.y + (elevation - elevations.first) * verticalFactor;
    return {{x, y}, contains(at, elevation)};
}

CxGePoint2d GraphFrame::fromDrawing(const CxGePoint2d& point) const {
    return {point.x - place.x + along.first, (point.y - place.y) / verticalFactor + elevations.first};
}

CxGePoint2dArray GraphFrame::corners() const {
    const CxGePoint2d high = toDrawing(along.second, elevations.second).point;
    return {place, {high.x, place.y}, high, {place.x, high.y}};
}

PlanBox GraphFrame::box() const {
    PlanBox box = PlanBox::around(corners());
    box.expandBy(CxGeContext::gTol.equalPoint);
    return box;
}

std::vector<CxGePoint3dArray> GraphFrame::clip(std::span<const CxGePoint2d> line) const {
    CxGePoint3dArray drawn;
    for (const CxGePoint2d& each : line) {
        const CxGePoint2d point = toDrawing(each.x, each.y).point;
        drawn.push_back({point.x, point.y, 0});
    }
    return RvcGeUtils::clipPolyline(corners(), drawn);
}

double RvcDbGraphViewStyle::verticalFactor() const {
    const double own = valueOf(*this, attr::verticalFactor, 0.0);
    return own > 0 ? own : usualVerticalFactor();
}

void RvcDbGraphViewStyle::createDisplayComponents() {
    constexpr struct {
        uint16_t colour;
        int32_t lineweight;
    } looks[componentCount] = {{7, 35}, {252, 9}, {8, -1}, {1, 18}, {7, -1}};
    for (int component = 0; component < componentCount; ++component) {
        DisplayStyle& display = addDisplayComponent(component, StyleView::plan);
        display.colour = looks[component].colour;
        display.lineweight = looks[component].lineweight;
    }
}

namespace {

/// Sizes on paper.
struct Sizes {
    double text, title, gap, alongStep, elevationStep;

    explicit Sizes(const RvcDbGraphViewStyle& style) {
        const auto size = [&](double millimetres, double inches) {
            return plotSize(style.database(), millimetres, inches) * style.plotScale();
        };
        text = size(2, 0.08);
        title = size(4, 0.16);
        gap = size(1.5, 0.06);
        alongStep = roundStep(size(20, 0.8));
        elevationStep = roundStep(size(10, 0.4) / style.verticalFactor());
    }
};

int decimalsOf(double step) { return wholeNumber(std::ceil(-std::log10(step) - 1e-9), 0, 15); }

std::string elevationText(double elevation, double step, CxDbDatabase* drawing) {
    ValueFormat format = valueFormat(attr::elevationFormat, commandSettings(drawing, "", false));
    format.precision = decimalsOf(step);
    return formatValue(elevation, format);
}

/// Calls `visit` with each multiple of the step in the range. Where there are more than anyone could tell apart, as in
/// damaged drawings, there are none.
template <class Visit> void eachMultiple(const ValueRange& range, double step, Visit&& visit) {
    constexpr double most = 10'000;
    if (!areMeasures({range.first, range.second}) || !(range.second - range.first <= most * step)) return;
    const double tolerance = step * 1e-6;
    const double first = std::ceil((range.first - tolerance) / step);
    for (int k = 0; (first + k) * step <= range.second + tolerance; ++k)
        visit(first + k == 0 ? 0.0 : (first + k) * step);
}

enum Attachment { topCentre = 2, middleLeft = 4, middleRight = 6, bottomCentre = 8 };

void drawText(TesStreamCxGi& out, std::string words, const CxGePoint2d& at, double height, Attachment attachment) {
    CxDbMText text;
    text.contents = std::move(words);
    text.location = {at.x, at.y, 0};
    text.textHeight = height;
    text.attachment = attachment;
    out.text(text);
}

} // namespace

ValueRange roundedElevations(const ValueRange& elevations, const RvcDbGraphViewStyle& style) {
    const double step = Sizes(style).elevationStep;
    return {(std::floor(elevations.first / step + 1e-6) - 1) * step,
            (std::ceil(elevations.second / step - 1e-6) + 1) * step};
}

void GraphPaper::draw(TesStreamCxGi& out) const {
    const Sizes sizes(style);
    const auto within = [&](RvcDbGraphViewStyle::Component component, auto&& drawing) {
        const DisplayStyle* shown = shownComponent(out, style, component, StyleView::plan);
        if (!shown) return;
        const TraitsScope look = out.pushDisplayStyle(*shown);
        drawing();
    };
    const auto [low, high] = frame.elevations;
    const auto upright = [&](double at) {
        const CxGePoint2d foot = frame.toDrawing(at, low).point, head = frame.toDrawing(at, high).point;
        out.line({foot.x, foot.y, 0}, {head.x, head.y, 0});
    };
    const auto level = [&](double elevation) {
        const CxGePoint2d left = frame.toDrawing(frame.along.first, elevation).point,
                          right = frame.toDrawing(frame.along.second, elevation).point;
        out.line({left.x, left.y, 0}, {right.x, right.y, 0});
    };

    within(RvcDbGraphViewStyle::grid, [&] {
        eachMultiple(frame.along, sizes.alongStep, upright);
        eachMultiple(frame.elevations, sizes.elevationStep, level);
    });
    within(RvcDbGraphViewStyle::centreLine, [&] {
        if (centre && frame.contains(*centre, low)) upright(*centre);
    });
    within(RvcDbGraphViewStyle::border, [&] { out.polyline(RvcGeUtils::inSpace(frame.corners()), true); });
    within(RvcDbGraphViewStyle::axisTexts, [&] {
        CxDbDatabase* drawing = style.database();
        eachMultiple(frame.along, sizes.alongStep, [&](double at) {
            const CxGePoint2d foot = frame.toDrawing(at, low).point;
            drawText(out, textAt(at), {foot.x, foot.y - sizes.gap}, sizes.text, topCentre);
        });
        eachMultiple(frame.elevations, sizes.elevationStep, [&](double elevation) {
            const std::string words = elevationText(elevation, sizes.elevationStep, drawing);
            const CxGePoint2d left = frame.toDrawing(frame.along.first, elevation).point,
                              right = frame.toDrawing(frame.along.second, elevation).point;
            drawText(out, words, {left.x - sizes.gap, left.y}, sizes.text, middleRight);
            drawText(out, words, {right.x + sizes.gap, right.y}, sizes.text, middleLeft);
        });
    });
    within(RvcDbGraphViewStyle::title, [&] {
        const CxGePoint2d top = frame.toDrawing((frame.along.first + frame.along.second) / 2, high).point;
        drawText(out, title, {top.x, top.y + 2 * sizes.gap}, sizes.title, bottomCentre);
    });
}
