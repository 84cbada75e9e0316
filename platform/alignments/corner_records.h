// Where cross-sections along an alignment would cross each other, and where they end instead: at its corners, and in
// curves that are tighter than the road is wide.
#pragma once

#include "platform/geometry/point.h"

#include <optional>
#include <span>
#include <vector>

class AlignmentCurve;
class RvcDbAlignment;

/// What a corridor tells about the cross-sections along one of its baselines.
class IRvcCorridorCallbacks {
public:
    virtual ~IRvcCorridorCallbacks() = default;

    /// The stations of the cross-sections, ascending; two at the border of two regions. Along a closed alignment they
    /// may lie beyond its ends.
    virtual std::span<const double> stations() const = 0;
    /// How far a cross-section reaches, left offsets negative; 0: there is nothing on that side.
    struct Offsets {
        double left = 0, right = 0;
    };
    virtual Offsets getMaxMinOffset(size_t section) const = 0;
};

/// Ends one side of all cross-sections between two stations in one point: that where the edge of the road would run
/// over itself.
///
/// On the inner side of a corner or a tight bend these are the sections that would cross. Corners that lie closer
/// together than the road is wide have one point in common. On the outer side it is only the section at the corner
/// itself. Where the road turns back, as in a hairpin, the sections of both legs end half way between these, each for
/// itself.
struct CornerRecord {
    /// The station of the corner, between the first and the last one when there are several. Where a region that ends
    /// near a corner leans over a narrower neighbour, the neighbour's sections end on it: they have that of the border.
    double station = 0;
    double start = 0, end = 0;
    CxGePoint2d point;

    bool operator==(const CornerRecord&) const = default;
};

/// Where each cross-section ends, by its number; none: straight across the alignment.
struct CornerRecords {
    using Side = std::vector<std::optional<CornerRecord>>;
    Side left, right;
};

/// How far along the alignment two sections that meet can lie apart, as a multiple of the greatest width. The legs of a
/// hairpin divide the ground between them over half of that.
inline constexpr double cornerReach = 40;

/// What the round of a closed alignment in which a station lies adds to the stations of the first one. The start and
/// the end of the alignment both lie in that. An open alignment has no other.
double roundAt(const AlignmentCurve& curve, double station);
/// The station of the same place in the first round; beyond an end of an open alignment that of the end.
double inFirstRound(const AlignmentCurve& curve, double station);

/// Whether sections along an alignment can cross each other at all. Others need not be measured.
bool mayCross(const AlignmentCurve& curve);

/// Finds out where the sections of a road end that begins with the first and ends with the last of them. A closed
/// alignment has a corner where it ends, too. Empty sides: there is no corner. Takes a time that grows with the
/// sections.
CornerRecords cornerRecords(const RvcDbAlignment& alignment, const IRvcCorridorCallbacks& corridor);
