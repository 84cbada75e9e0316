// How the cross-sections of a road run over the ground.
#pragma once

#include "platform/alignments/alignment_path.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>
#include <vector>

/// The stretch of an alignment that has a road. Corners at its ends and beyond are none for the road.
struct RoadStretch {
    double start = std::numeric_limits<double>::lowest(), end = std::numeric_limits<double>::max();
    auto operator<=>(const RoadStretch&) const = default;
};

/// The line over the ground on which the cross-section of a station stands.
///
/// It runs straight across the alignment. At a corner it halves the angle between the two legs. Beside a corner, on the
/// inner side, it would cross the sections of the other leg: there it turns, and follows the section of the corner. Of
/// all corners only the next one and the last one count.
///
/// Offsets are measured square to the alignment all along the line, left ones negative. So lines that keep their offset
/// are parallels of both legs, and meet at the corner.
class SectionLine {
public:
    /// A section this near to a corner stands on it.
    static constexpr double onCorner = 0.0001;
    /// How the section of a corner leads to the right while its offset grows by 1. The turn is left positive.
    static CxGeVector3d acrossCorner(double turn, const PlanVector& before);

    /// Finds the line at a station; none beyond the ends of the alignment.
    static std::optional<SectionLine> at(const AlignmentCurve& alignment, double station, const RoadStretch& road = {});

    /// Makes the line straight across an alignment at a station, whatever corners there are.
    static SectionLine across(const AlignmentFrame& frame, double station);

    /// The place on the alignment.
    const CxGePoint3d& centre() const { return centre_; }
    /// The direction in which the alignment runs.
    const CxGeVector3d& direction() const { return direction_; }
    /// A place on the line, at elevation 0, and the station from whose level the section counts there: beyond a turn
    /// that of the corner, for all sections that meet there.
    struct Place {
        CxGePoint3d point;
        double station;
    };
    Place placeAt(double offset) const {
        const Bend* bend = bendBefore(offset);
        if (!bend) return {centre_ + across_ * offset, station_};
        return {centre_ + across_ * bend->offset + bend->across * (offset - bend->offset), bend->station};
    }
    CxGePoint3d pointAt(double offset) const { return placeAt(offset).point; }
    double stationAt(double offset) const { return placeAt(offset).station; }
    /// The offset of a place on the line. Of others it is how far they lie to the right of the alignment.
    double offsetOf(const CxGePoint3d& place) const { return (place - centre_).dot(square_); }

    /// A straight piece of the line, from a place on it outwards or back over the alignment.
    struct Piece {
        CxGePoint3d start;
        CxGeVector3d along; // how far the line leads in plan while the offset changes by 1
        double reach;       // the change of the offset along the piece; the last one has no end
        double station;     // see Place
    };
    /// The line from an offset to the right or to the left, piece by piece.
    std::vector<Piece> from(double offset, bool toRight) const;
    /// The line between two offsets, as a chain of places.
    std::vector<CxGePoint3d> between(double from, double to) const;
    bool isStraight() const { return std::isinf(left_.offset) && std::isinf(right_.offset); }

    /// Finds what the section meets first, going out from an offset to one side, or to both: the nearer counts then. It
    /// calls `find` with the start and the direction of one straight piece after the other, and whether to look both
    /// ways; `find` gives an optional value that has a `point`.
    template <class Find> auto firstMet(double offset, AlignmentSide side, Find find) const;

private:
    /// Where the line turns on one side, and how it leads on to the right there.
    struct Bend {
        double offset;
        CxGeVector3d across = {};
        double station = 0; // of the corner
    };
    void bendAt(const AlignmentCorner& corner);
    /// Where the line turns between the alignment and an offset; null: it does not.
    const Bend* bendBefore(double offset) const {
        return offset < left_.offset ? &left_ : offset > right_.offset ? &right_ : nullptr;
    }
    const CxGeVector3d& acrossAt(double offset) const {
        const Bend* bend = bendBefore(offset);
        return bend ? bend->across : across_;
    }

    double station_ = 0;
    CxGePoint3d centre_;
    CxGeVector3d direction_, square_, across_; // square_ and across_ lead to the right
    Bend left_{-std::numeric_limits<double>::infinity()}, right_{std::numeric_limits<double>::infinity()};
};

template <class Find> auto SectionLine::firstMet(double offset, AlignmentSide side, Find find) const {
    constexpr double rounding = 1e-6;
    if (side == AlignmentSide::bothSides && isStraight()) return find(pointAt(offset), -across_.normalized(0), true);
    decltype(find(centre_, across_, false)) first;
    double nearest = std::numeric_limits<double>::infinity();
    for (const AlignmentSide each : {AlignmentSide::left, AlignmentSide::right}) {
        if (side != each && side != AlignmentSide::bothSides) continue;
        for (const Piece& piece : from(offset, each == AlignmentSide::right)) {
            auto found = find(piece.start, piece.along.normalized(0), false);
            if (!found || piece.start.planDistanceTo(found->point) > piece.reach * piece.along.length() + rounding)
                continue;
            if (const double away = std::abs(offsetOf(found->point) - offset); away < nearest) {
                nearest = away;
                first = std::move(found);
            }
            break;
        }
    }
    return first;
}
