// What the pavement of a junction is like, measured on the results of the corridor that builds it.
#pragma once

#include "platform/geometry/extents.h"
#include "roadway/intersection/intersection.h"

#include <cmath>
#include <string>
#include <vector>

struct CorridorBaseline;
struct CorridorRegion;

/// Whether every curb return of a junction fits between the edges as they are now. Else it waits, and the user was
/// told.
bool haveCornersRoom(const RvcDbIntersection& junction);

/// The pavement and the sidewalks of a corridor, as pieces between neighbouring cross-sections.
class Pavement {
public:
    /// `slack`: how far a straight line between two sections may lie beside a road that bends.
    explicit Pavement(const RvcDbCorridor& corridor, double slack = 0);

    /// How often a place is paved at least: what touches it only with an edge does not count.
    size_t surelyOver(const CxGePoint3d& place) const { return countOver(place, slack_, true); }
    /// How often a place is paved at most: what touches it with an edge counts.
    size_t perhapsOver(const CxGePoint3d& place) const { return countOver(place, -slack_, true); }

    /// Says what is wrong with a junction of the corridor: places of its roads and corners that are not paved once,
    /// steps in the pavement, and sidewalks where they are none. "": it is as it must be. The sliver may stay open that
    /// a bend hides from the sections of a corner, and a corner may have steps whose curb return has to climb a wall.
    std::string faultsOf(const RvcDbIntersection& junction) const;

private:
    struct Range {
        double low = HUGE_VAL, high = -HUGE_VAL;
        bool isEmpty() const { return low > high; }
    };
    /// A piece of the surface between two neighbouring sections.
    struct Strip {
        CxGePoint3d corners[4]; // in their order around it
        bool isPavement;
        bool isWall; // the baseline climbs there more than it goes on
        CxDbExtents box;

        bool isNear(const CxGePoint3d& place) const;
        /// Whether a place lies on the strip, at least this far inside its edges.
        bool covers(const CxGePoint3d& place, double inside) const;
        /// The elevations that its edges have so near to a place; empty: they pass farther away.
        Range elevationsWithin(double distance, const CxGePoint3d& place) const;
    };

    void addRegion(const CorridorBaseline& baseline, const CorridorRegion& region);
    size_t countOver(const CxGePoint3d& place, double inside, bool ofPavement) const;
    /// The greatest difference in height between pieces of pavement that meet in a place, each taken as high and as low
    /// as it is within the slack. So a piece that is narrower than that joins its neighbours, however steep it is.
    double stepAt(const CxGePoint3d& place) const;
    std::string unevenness() const;

    std::vector<Strip> strips_;
    double slack_, leastStep_;
};
