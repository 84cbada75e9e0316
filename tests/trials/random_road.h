// Roads that trials draw at random.
#pragma once

#include "platform/host/db/database.h"
#include "platform/sections/sample_line.h"
#include "sample/road.h"
#include "tests/trials/trial.h"

#include <vector>

/// Where random roads begin: as far from the origin as real ones, so that the rounding of coordinates is as coarse.
constexpr CxGePoint2d siteOfRoads{4'500'000, 5'300'000};
/// A square of ground around the site, at an elevation there that rises by so much per length to the east.
CxGePoint3dArray groundOfSite(double level, double rise, double metre = 1);

/// A road with a corridor that is built. The plainest one is straight, level and has one region.
struct RandomRoad {
    SampleRoad road;
    CxDbObjectId corridor;
    CxDbObjectIdArray assemblies; // of the regions, in their order
    double length = 0;

    /// What a road may be like beyond tangents and wide bends on which streets begin where others end. A trial that
    /// asks about one thing leaves the others out.
    struct Kind {
        bool hasCorners = false;
        bool hasTightBends = false; // tighter than the road is wide
        bool hasPaths = false;      // beside it, on offset baselines
        bool hasSurfaces = false;
        bool hasHills = false;
        bool hasEdits = false; // it may lean, its lanes may widen, and cross-sections are changed by hand
    };

    /// Makes a road and tells what it is like.
    RandomRoad(CxDbDatabase& drawing, Choices& choices) : RandomRoad(drawing, choices, Kind{}) {}
    RandomRoad(CxDbDatabase& drawing, Choices& choices, const Kind& kind);
    /// Adds a line across the road that cuts its corridor, square to it or turned, and gives its section.
    CxDbObjectId cut(double station, double turn = 0) const;
    /// The stations of all cross-sections, region by region. None: a region was not built.
    std::vector<double> stations() const;
    /// Goes on in a copy of the drawing that has all objects under the same handles.
    void moveTo(const CxDbDatabase& copy);

private:
    CxDbObjectId sampleLines_; // their group
};
