// The ground that roads cover, cross-section after cross-section.
#pragma once

#include "platform/geometry/point.h"

#include <cstddef>
#include <vector>

/// Says whether roads cover some ground twice: where one crosses another, or where slopes meet beside a narrow median.
/// It costs a few milliseconds for 50 km, where the triangles of a surface take a hundred times as long.
class CoveredGround {
public:
    /// Adds a place on the next cross-section.
    void addPlace(const CxGePoint2d& place) { places_.push_back(place); }
    /// Ends the cross-section, whose outermost points these are. All ground between it and the last one is covered.
    void endSection(const CxGePoint2d& left, const CxGePoint2d& right);
    /// Ends the road: the next cross-section begins another one.
    void endRoad() { goesOn_ = false; }
    /// Goes on with cross-sections that were noted by themselves.
    void append(const CoveredGround& next);

    /// Whether a place lies on the ground between other cross-sections than its own.
    bool isAnyTwice() const;

private:
    struct Section {
        CxGePoint2d left, right;
        size_t placesEnd = 0; // its places lie between those of the last section and here
        bool isFirst = false; // of its road
    };

    std::vector<Section> sections_;
    CxGePoint2dArray places_;
    bool goesOn_ = false;
};
