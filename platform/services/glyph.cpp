/*
 * Draws marks and lines whose size is reckoned in pixels and turned into drawing units. The
 * caller's pixel size feeds both worldSize() and lineWidth(), so it must belong to the view being
 * drawn.
 */
#include "platform/services/glyph.h"

#include "platform/host/db/database.h"

#include <algorithm>

void RvcPointGlyph::drawInto(DrawContext& out) const {
    const TraitsScope scope(out);
    out.traits.fillType = filled ? 1 : 2;
    const double pixel = pixelSize(out, point_);
    if (kind_ == arrow)
        out.polyline(outline(pixel), true);
    else
        out.circle(point_, worldSize(pixel) / 2, {0, 0, 1});
}

std::vector<CxGePoint3d> RvcPointGlyph::outline(double pixel) const {
    const double size = worldSize(pixel);
    if (kind_ != arrow) return pointsAlong({CxGeCircArc3d::circle(point_, size / 2)}, pixel / 4);
    const CxGeVector3d along = direction_.normalized(0), aside = along.perpVector().normalized(0);
    // The base is two thirds as wide as the arrow is long. Size 4 at scale 1 and a pixel of 0.5
    // give a length of 8 and a base of about 5.3.
    const CxGePoint3d left = point_ + aside * (size / 3);
    return {left, point_ - aside * (size / 3), point_ + along * size, left};
}

bool showsLineweights(const CxDbDatabase* drawing) {
    if (!drawing) drawing = CxDbDatabase::working();
    return !drawing || drawing->showsLineweights();
}

double pixelSize(const DrawContext& context, const CxGePoint3d& at) { return 1 / context.view().pixelsPerUnit(at).x; }

double lineWidth(int lineweight, double pixel) {
    constexpr double pixelsPerHundredth = 96 / 2540.0;
    // A weight of 100 gives about 3.8 pixels; 25 gives 0.94 and is raised to 1.
    return pixel * std::max(1.0, (lineweight < 0 ? 25 : lineweight) * pixelsPerHundredth);
}

void drawWide(DrawContext& out, std::span<const CxGePoint3d> points, double pixel, bool closed) {
    CurvePath path;
    for (size_t i = 0; i + 1 < points.size(); ++i)
        path.push_back(LineSegment{points[i], points[i + 1]});
    // An outline that already repeats its first point gets no extra segment of zero length.
    if (closed && points.size() > 2 && points.front() != points.back())
        path.push_back(LineSegment{points.back(), points.front()});
    out.path(path, lineWidth(out.traits.lineweight, pixel));
}

void drawWide(DrawContext& out, const CxGeCircArc3d& arc, double pixel) {
    out.path({arc}, lineWidth(out.traits.lineweight, pixel));
}
