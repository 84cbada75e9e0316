#pragma once

#include "platform/geometry/curves.h"
#include "platform/host/db/entity.h"

#include <string>
#include <vector>

/// An area filled with parallel lines, or with its colour when the pattern is "SOLID". Only drawn, never stored: set it
/// up in any order, evaluate it, draw it.
class HatchEntity : public CxDbEntity {
public:
    struct Loop {
        bool external;
        CxGePoint2dArray points; // closes by itself
        std::vector<double> bulges;
    };

    CxGeVector3d normal{0, 0, 1};
    double elevation = 0;
    CxGePoint2d origin; // a line runs through it
    int patternType = 0;
    std::string patternName;
    double angle = 0, scale = 1, spacing = 1; // lines are spacing * scale apart
    bool crossed = false;                     // a second set of lines at a right angle
    std::vector<Loop> loops;                  // external first

    /// Makes what is drawn. eHatchFailed: no lines can be made, or far too many; eInvalidInput: no loop that encloses
    /// anything. Nothing is drawn then.
    Crvx::ErrorStatus evaluate();

    bool subWorldDraw(CxGiWorldDraw& out) override;
    Crvx::ErrorStatus subGetGeomExtents(CxDbExtents& extents) const override;

private:
    bool addLines(double angle);

    std::vector<CxGePoint3dArray> areas_; // of a solid one
    std::vector<LineSegment> lines_;
};
