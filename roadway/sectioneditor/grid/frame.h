// Where the lines of the section editor's grid lie.
//
// All of it is in the eye frame of a window: x across the section, y up. Lines have numbers that stay the same while
// the user moves the view; so do those that are drawn as major ones.
#pragma once

#include "platform/geometry/point.h"

#include <cstdint>
#include <optional>
#include <utility>
#include <vector>

/// A rectangle by its centre. Its right and upper edge do not belong to it.
struct RvcCSVRectangle {
    CxGePoint3d centre;
    double width = 0, height = 0;

    static RvcCSVRectangle between(const CxGePoint3d& corner, const CxGePoint3d& opposite);

    double left() const { return centre.x - width / 2; }
    double right() const { return centre.x + width / 2; }
    double bottom() const { return centre.y - height / 2; }
    double top() const { return centre.y + height / 2; }
    CxGePoint3d lowerLeft() const { return {left(), bottom(), centre.z}; }
    CxGePoint3d upperLeft() const { return {left(), top(), centre.z}; }
    CxGePoint3d lowerRight() const { return {right(), bottom(), centre.z}; }
    CxGePoint3d upperRight() const { return {right(), top(), centre.z}; }

    bool isEmpty() const { return !(width > 0 && height > 0); }
    bool contains(const CxGePoint3d& point) const {
        return left() <= point.x && point.x < right() && bottom() <= point.y && point.y < top();
    }
};

struct RvcCSVGridFrame {
    struct Line {
        double at = 0;
        int64_t number = 0;
    };
    using Segment = std::pair<CxGePoint3d, CxGePoint3d>;

    RvcCSVRectangle area;
    double axis = 0;       // x from which vertical lines are counted
    double across = 0;     // distance between vertical lines; 0: there are none
    double up = 0;         // distance between horizontal lines; 0: there are none
    Line lowestHorizontal; // in the area, or above it

    /// Lists the vertical lines from the axis to the right, then from the axis to the left. When the axis lies outside
    /// the area the lines stand at whole multiples of their distance, from left to right.
    std::vector<Line> verticalLines() const;
    /// Lists the horizontal lines upwards.
    std::vector<Line> horizontalLines() const;

    Segment vertical(double x) const { return {{x, area.top(), area.centre.z}, {x, area.bottom(), area.centre.z}}; }
    Segment horizontal(double y) const { return {{area.left(), y, area.centre.z}, {area.right(), y, area.centre.z}}; }

    /// The crossing of lines nearest to the pick; none when lines of one direction are missing.
    std::optional<CxGePoint3d> nearestNode(const CxGePoint3d& pick) const;
    /// The line nearest to the pick; the edges of the area count too. Of two at the same distance the vertical one.
    Segment nearestSegment(const CxGePoint3d& pick) const;
};

/// The distance of lines: an interval times a power of `majorEvery`, so that lines come as near to each other as
/// `leastPixels` allows, but not nearer than `finest`, which labels can still tell apart.
struct GridSpacing {
    double interval = 0, pixelsPerUnit = 1, finest = 0;
};
double adaptiveGridScale(const GridSpacing& across, const GridSpacing& up, int majorEvery, int leastPixels);
