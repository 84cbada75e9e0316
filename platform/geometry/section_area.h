// The area of what lies between lines, and in outlines, of a cross-section.
//
// Points are offsets and elevations.
#pragma once

#include "platform/geometry/point.h"

#include <vector>

/// An area of a cross-section, and where it lies.
struct SectionArea {
    double area = 0;
    double moment = 0; // the area times the offset of its middle

    void add(const SectionArea& other) {
        area += other.area;
        moment += other.moment;
    }
};

/// Lines from left to right around an area: it lies under some and over others, where one of each is known. Each may
/// have gaps, and so consist of several; in a gap the others bound the area.
struct LinesAround {
    std::vector<std::vector<CxGePoint2dArray>> under, over;
    /// Those among them without which there is no area: it ends where all of these do. None: it lies everywhere.
    std::vector<std::vector<CxGePoint2dArray>> needed = {};
};

struct FilledAreas {
    std::vector<LinesAround> bounded;
    /// The outline of each shape, and those of its holes. An outline that a user has moved may cross itself.
    std::vector<std::vector<CxGePoint2dArray>> shapes, takenAway;
};

/// What lies in any of these areas and not in what is taken away; where several have a place, it counts once.
SectionArea areaIn(const FilledAreas& areas);
