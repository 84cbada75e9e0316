// Placing points of cross-sections in the drawing.
#pragma once

#include "platform/alignments/alignment.h"
#include "platform/alignments/section_line.h"
#include "platform/geometry/point.h"

class CxGeMatrix3d;
class RvcDbVAlignment;

/// Places local points (x station along an alignment, y offset from it, z height above its profile) in the drawing.
///
/// It remembers the one station of the last `evaluateAtStation`, so that the many points of one cross-section ask
/// alignment and profile only once. Both may be missing and must outlive it.
class StationEvaluation {
public:
    /// Takes the lines along which points are placed. With `elevationOnly` evaluations ask the profile alone; the
    /// location then never comes from what is remembered. With `turnsAtCorners` points lie on the SectionLine of their
    /// station, else straight across the alignment.
    explicit StationEvaluation(const RvcDbAlignment* alignment = nullptr, const RvcDbVAlignment* profile = nullptr,
                               bool elevationOnly = false, bool turnsAtCorners = false)
        : alignment_(alignment),
          profile_(profile),
          elevationOnly_(elevationOnly),
          turnsAtCorners_(turnsAtCorners) {}

    /// Moves to a station; false where there is no alignment. For the elevation see `levelOf`.
    bool evaluateAtStation(double station);

    /// The elevation of a local point in the drawing; without a profile the height of the point itself.
    double elevationAtStationOffset(const CxGePoint3d& local) const;

    struct Placement {
        bool placed = false; // false: the alignment has no such place; the location is then the origin, level with it
        CxGePoint3d location;
        CxGeVector3d direction; // of the alignment; zero when it was not asked, the z axis when it has no such place
    };
    Placement locationAtStationOffset(const CxGePoint3d& local) const;

    /// Transforms the point, takes the result for a local point and places that, `above` higher. With elevationOnly it
    /// stays where it is in plan. Without an alignment it is only transformed.
    Placement transformPointAndResetElevation(CxGePoint3d point, const CxGeMatrix3d& transform, double above,
                                              bool elevationOnly) const;

private:
    bool remembers(double station) const { return valid_ && station == station_; }
    double levelAt(double station) const;
    std::optional<SectionLine> lineAt(double station) const;
    Placement placeOn(const SectionLine& line, const CxGePoint3d& local) const;

    const RvcDbAlignment* alignment_;
    const RvcDbVAlignment* profile_;
    bool elevationOnly_, turnsAtCorners_;
    bool valid_ = false;
    double station_ = 0;
    double elevation_ = 0;
    std::optional<SectionLine> line_;
};
