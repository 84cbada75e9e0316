// A project as large as real ones get: the road on which the cost of single edits is measured.
#pragma once

#include "platform/host/db/database.h"
#include "platform/host/db/object_id.h"
#include "roadway/module/host_program.h"
#include "sample/road.h"

/// The time that the program has had a processor: what else runs on the machine does not count.
double secondsNow();

/// A road in open country with, for each kilometre, 40 regions, 4 junctions with side roads, 50 sample lines with their
/// section views and 60 lines at which the lanes aim by layer. Each sample line cuts the ground, the corridors of road
/// and junctions, and three corridor surfaces with masks.
struct Project {
    /// Makes and builds the road; says how long each part of it took.
    explicit Project(int kilometres);

    /// Rebuilds what is out of date, as a command of its own.
    void rebuild();

    const int kilometres;
    const LoadedModule module;
    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
    SampleRoad road;
    CxDbObjectId assembly, lane; // the lane on the right
    CxDbObjectId corridor, junctionCorridor, sampleLineGroup, targetLayer;
    CxDbObjectIdArray junctions, sideProfiles, targetLines;

private:
    void addRoad();
    void addAssembly();
    void addJunctions();
    void addCorridor();
    void addTargets();
    void addSurfaces();
    void addSections();
};
