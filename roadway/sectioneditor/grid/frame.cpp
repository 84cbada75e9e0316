/*
 * Works out where the grid lines lie in a window and which of them is nearest to a pick. The lines
 * are computed anew from the frame's fields on each call, so an unchanged frame gives the same
 * lines in the same order. The scale function stands apart: its factor is applied to the intervals
 * before they go into a frame.
 */
#include "roadway/sectioneditor/grid/frame.h"

#include <algorithm>
#include <cmath>

using Lines = std::vector<RvcCSVGridFrame::Line>;

RvcCSVRectangle RvcCSVRectangle::between(const CxGePoint3d& corner, const CxGePoint3d& opposite) {
    const CxGePoint3d middle{(corner.x + opposite.x) / 2, (corner.y + opposite.y) / 2, (corner.z + opposite.z) / 2};
    return {middle, std::abs(corner.x - opposite.x), std::abs(corner.y - opposite.y)};
}

// Positions are multiplied out, not summed, so rounding does not build up. With the axis at 0, an
// area from -7 to 12 and a distance of 5, the lines are 0, 5, 10, then -5. With the axis outside,
// an area from 12 to 31 begins at ceil(2.4) = 3, which is 15.
Lines RvcCSVGridFrame::verticalLines() const {
    Lines lines;
    if (!(across > 0) || area.isEmpty()) return lines;
    const bool isAxisInside = area.left() <= axis && axis < area.right();
    const double origin = isAxisInside ? axis : 0;
    const auto place = [&](int64_t number) { return origin + static_cast<double>(number) * across; };
    const auto first = isAxisInside ? 0 : static_cast<int64_t>(std::ceil(area.left() / across));
    for (int64_t number = first; place(number) < area.right(); ++number)
        lines.push_back({place(number), number});
    for (int64_t number = -1; isAxisInside && place(number) > area.left(); --number)
        lines.push_back({place(number), number});
    return lines;
}

Lines RvcCSVGridFrame::horizontalLines() const {
    Lines lines;
    if (!(up > 0) || area.isEmpty()) return lines;
    const auto place = [&](size_t above) { return lowestHorizontal.at + static_cast<double>(above) * up; };
    for (size_t above = 0; place(above) < area.top(); ++above)
        lines.push_back({place(above), lowestHorizontal.number + static_cast<int64_t>(above)});
    return lines;
}

// The list must not be empty, since the result of the search is dereferenced. Of equally near
// lines the first listed wins.
static double nearest(const Lines& lines, double wanted) {
    return std::ranges::min_element(lines, {},
                                    [&](const RvcCSVGridFrame::Line& line) { return std::abs(line.at - wanted); })
        ->at;
}

std::optional<CxGePoint3d> RvcCSVGridFrame::nearestNode(const CxGePoint3d& pick) const {
    const Lines vertical = verticalLines(), horizontal = horizontalLines();
    if (vertical.empty() || horizontal.empty()) return {};
    return CxGePoint3d{nearest(vertical, pick.x), nearest(horizontal, pick.y), 0};
}

RvcCSVGridFrame::Segment RvcCSVGridFrame::nearestSegment(const CxGePoint3d& pick) const {
    Lines upright = verticalLines(), level = horizontalLines();
    // The edges keep both lists from being empty, which the search needs even when an interval is
    // 0.
    upright.insert(upright.end(), {{area.left()}, {area.right()}});
    level.insert(level.end(), {{area.bottom()}, {area.top()}});
    const double x = nearest(upright, pick.x), y = nearest(level, pick.y);
    return std::abs(y - pick.y) >= std::abs(x - pick.x) ? vertical(x) : horizontal(y);
}

double adaptiveGridScale(const GridSpacing& across, const GridSpacing& up, int majorEvery, int leastPixels) {
    constexpr double nearly = 1 - 1e-9; // else rounding would decide between two scales that both fit
    // A factor of 1 would never widen the lines, and the loop below would not end.
    if (majorEvery < 2) return 1;
    const auto fits = [&](const GridSpacing& lines, double scale) {
        const double pixels = lines.interval * lines.pixelsPerUnit * scale;
        return !(pixels > 0) || pixels >= leastPixels * nearly;
    };
    const auto canBeRead = [&](const GridSpacing& lines, double scale) {
        return !(lines.interval > 0) || lines.interval * scale >= lines.finest * nearly;
    };
    double scale = 1;
    // An interval of 10 at 0.2 pixels per unit gives 2 pixels; with a factor of 5 and 10 pixels
    // required, one step is enough.
    if (!fits(across, scale) || !fits(up, scale)) {
        while (!fits(across, scale) || !fits(up, scale))
            scale *= majorEvery;
        return scale;
    }
    // Spacings of 0 fit at every scale, so without this check refining might never stop.
    const bool hasLines = across.interval * across.pixelsPerUnit > 0 || up.interval * up.pixelsPerUnit > 0;
    for (double finer = scale / majorEvery;
         hasLines && fits(across, finer) && fits(up, finer) && canBeRead(across, finer) && canBeRead(up, finer);
         finer /= majorEvery)
        scale = finer;
    return scale;
}
