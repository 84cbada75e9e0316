// The things that a designer makes many of, and how he makes, changes and erases one.
#pragma once

#include "platform/host/db/database.h"
#include "sample/road.h"

#include <span>

/// A drawing with a straight road of 40 km.
struct Work {
    Work();
    /// Adds a corridor along the road, with cross-sections at this distance.
    void addCorridor(int regions, double distance);

    static constexpr double length = 40000;
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
    SampleRoad road;
    CxDbObjectId assembly, lane, corridor, sampleLineGroup, junctionCorridor;
    CxDbObjectIdArray made; // by number; none for what is no object of its own
};

struct Thing {
    const char* name;
    int count; // as many as a large project has
    void (*prepare)(Work&);
    void (*make)(Work&, int number);
    void (*change)(Work&, int number);
    void (*erase)(Work&, int number);
    double longest = 5; // how many milliseconds an edit may take without anybody waiting for it
};
std::span<const Thing> allThings();
