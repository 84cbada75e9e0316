// Roads on which the cost of single edits is measured: a project as large as real ones get, and small ones with bends.
#pragma once

#include "platform/alignments/alignment_path.h"
#include "platform/host/db/database.h"
#include "platform/host/db/object_id.h"
#include "roadway/module/host_program.h"
#include "sample/road.h"

/// The time that the program has had a processor: what else runs on the machine does not count.
double secondsNow();

/// A road in open country with sample lines, in a drawing of its own.
struct MeasuredRoad {
    /// Rebuilds what is out of date, as a command of its own.
    void rebuild();

    CxDbDatabase drawing;
    const WorkingDatabase working{&drawing};
    SampleRoad road;
    CxDbObjectId assembly, lane; // the lane on the right
    CxDbObjectId corridor, sampleLineGroup;

protected:
    void addAssembly();
};

/// A road with, for each kilometre, 40 regions, 4 junctions with side roads, 50 sample lines with their section views
/// and 60 lines at which the lanes aim by layer. Each sample line cuts the ground, the corridors of road and junctions,
/// and three corridor surfaces with masks.
struct Project : MeasuredRoad {
    /// Makes and builds the road; says how long each part of it took.
    explicit Project(int kilometres);

    const int kilometres;
    CxDbObjectId junctionCorridor, targetLayer;
    CxDbObjectIdArray junctions, sideProfiles, targetLines;

private:
    void addRoad();
    void addJunctions();
    void addCorridor();
    void addTargets();
    void addSurfaces();
    void addSections();
};

/// A road of one region on level ground, made and built. Its sections can meet in bends, and most of its sample lines
/// lie between two of them.
struct CurvedRoad : MeasuredRoad {
    CurvedRoad(const AlignmentPath& path, double sectionDistance);
};

/// Hairpin bends with a radius of 25 m, to the left and to the right in turn.
AlignmentPath windingPath(int kilometres);
/// A whole circle with a radius of 15 m.
AlignmentPath roundaboutPath();
