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
    int most; // so many of them are made
    void (*prepare)(Work&);
    void (*make)(Work&, int number);
    void (*change)(Work&, int number);
    void (*erase)(Work&, int number);
};
std::span<const Thing> allThings();
