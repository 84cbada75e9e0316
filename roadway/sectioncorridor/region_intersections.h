// Where a line in plan meets a corridor, and how its cross-section can be had there.
#pragma once

#include "platform/common/guid.h"
#include "platform/geometry/point.h"
#include "platform/host/db/object_id.h"

#include <cstdint>
#include <string>
#include <vector>

class FieldList;
class RvcDbCorridor;

/// Names a piece of the cross-section of a corridor: what one region gives to it, on its baseline or on one of its
/// offset baselines. The numbers are those that baseline and region had when the corridor was cut. Until it is built
/// again others may have them: then only the GUIDs tell what the piece belongs to.
struct RvcSectionCorridorDataKey {
    enum Kind : int32_t { baselineRegion = 1, offsetBaseline = 2 };

    uint32_t baselineIndex = 0, regionIndex = 0;
    int32_t kind = baselineRegion;
    std::string offsetBaselineName; // none for the baseline itself
    Guid baseline, region;

    auto operator<=>(const RvcSectionCorridorDataKey&) const = default;
    void fields(FieldList& file);
};

struct RvcSectionCutLine {
    std::vector<CxGePoint2d> vertices;
    double startOffset = 0;    // of the first vertex; offsets count on along the line
    CxDbObjectId alignmentId;  // the alignment from which they are measured, or null
    bool takesNearest = false; // of several crossings with a baseline the one next to the middle of the line

    bool operator==(const RvcSectionCutLine&) const = default;
};

/// A piece of the corridor's cross-section that the line cuts out.
struct RvcSectionHitRecord {
    /// How the piece is had: at right angles to its alignment it is the cross-section of that station, at any other
    /// angle the line cuts what the cross-sections sweep.
    enum Kind : uint32_t { none = 0, fromCorridorAssembly = 1, fromSolidModel = 2 };

    Kind kind = none;
    RvcSectionCorridorDataKey region;
    double station = 0,
           offsetStation = 0;        // of an assembly: on the baseline, and on the alignment of the offset baseline
    std::vector<double> stations;    // of a solid: the results that it is swept from
    bool isStraightCrossing = false; // of the baseline, once and at right angles

    bool operator==(const RvcSectionHitRecord&) const = default;
};

/// Finds the pieces by baseline, region and offset baseline; those that are hidden or have no results are passed over.
/// The corridor is open for read. Nothing for a line with fewer than two vertices.
std::vector<RvcSectionHitRecord> findRegionIntersections(const RvcDbCorridor& corridor, const RvcSectionCutLine& line);

// ---- What only other modules call
/// Whether the piece has results at the station, which counts along the alignment of an offset baseline.
bool findOffsetBaselineStationEntry(const RvcDbCorridor& corridor, const RvcSectionCorridorDataKey& piece,
                                    double station);
