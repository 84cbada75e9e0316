// Small marks that are shown for a while, and lines that are as wide on the screen as their lineweight says.
//
// A drawing may leave lineweights out; what must be seen all the same is then drawn as wide lines. `pixel` is always
// the size of one in drawing units, as `pixelSize` gives it.
#pragma once

#include "platform/host/gi/draw_context.h"

#include <span>
#include <vector>

class CxDbDatabase;

/// A mark that is shown while it stands in `transientDrawables()`; its maker owns it. Draws nothing by itself: a
/// derived class draws for all viewports (`draw`), or for each of them (`subViewportDraw`).
class RvcGlyph : public CxGiDrawable {
public:
    virtual void draw(CxGiWorldDraw&) {}

    bool subWorldDraw(CxGiWorldDraw& out) final {
        draw(out);
        return false;
    }
};

/// A mark at a point that keeps its size on the screen.
class RvcPointGlyph : public RvcGlyph {
public:
    static constexpr int arrow = 2; // a head whose base is at the point; every other kind is a circle around it

    RvcPointGlyph(const CxGePoint3d& point, const CxGeVector3d& direction, double size = 4, int kind = arrow)
        : point_(point),
          direction_(direction),
          size_(size),
          kind_(kind) {}

    bool filled = false;
    double scale = 1;

    void draw(CxGiWorldDraw& out) override { drawInto(out); }
    void drawInto(DrawContext& out) const;
    /// The length of the arrow, or the diameter of the circle: 4 pixels for each unit of size.
    double worldSize(double pixel) const { return size_ * scale * 4 * pixel; }
    /// The closed outline of the mark: the first point comes again at the end.
    std::vector<CxGePoint3d> outline(double pixel) const;

private:
    CxGePoint3d point_;
    CxGeVector3d direction_;
    double size_;
    int kind_;
};

/// Whether the drawing shows lineweights, as it does at first; null: the working one.
bool showsLineweights(const CxDbDatabase* drawing);

/// The size of a pixel in drawing units, at this point.
double pixelSize(const DrawContext& context, const CxGePoint3d& at = {});

/// The width of a lineweight in 1/100 mm, at 96 pixels an inch and at least one pixel; below 0 it counts as 25.
double lineWidth(int lineweight, double pixel);

/// Draws a line as wide as the lineweight in force says.
void drawWide(DrawContext& out, std::span<const CxGePoint3d> points, double pixel, bool closed = false);
/// Draws an arc or a full circle as wide as the lineweight in force says.
void drawWide(DrawContext& out, const CxGeCircArc3d& arc, double pixel);
