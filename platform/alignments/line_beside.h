// How a line runs beside a road, like a path that lies there on an alignment of its own.
#pragma once

#include "platform/alignments/section_line.h"

#include <cstdint>
#include <optional>
#include <vector>

/// Knows which place of a road each place of a line belongs to, and the other way round.
///
/// A place of the line belongs to the nearest place of the road. Where the road comes back, as in a loop or a hairpin,
/// the nearest one may lie on another leg: there the road has turned farther than the line, or less, and does not
/// count. Nor does what lies outside of the part of the road to which the line belongs, if that is known.
class LineBeside {
public:
    LineBeside(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner = {});

    /// The place of the road beside which a station of the line lies. None: the line has no such station.
    std::optional<StationOffset> placeOf(double onLine) const;
    /// The station of the line to which the road's cross-section at a station leads. On the inner side of corners and
    /// tight bends cross-sections would cross before they reach the line: there all of them lead to one place of it,
    /// which lies as near to the road before them as to the road behind them. None: the line does not run beside the
    /// road there.
    std::optional<double> at(double station) const;
    /// A number for how the line runs beside a stretch of the road: as long as it is the same, and so are the line and
    /// the stretch, cross-sections there lead to where they did, whatever changes elsewhere.
    uint64_t fingerprint(double from, double to) const;
    /// Whether it is made from these, or from copies of them.
    bool isOf(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner) const {
        return road.isCopyOf(road_) && line.isCopyOf(line_.curve) && owner == owner_;
    }

private:
    /// An alignment that knows how far it has turned since its start, be it more than a circle.
    struct Course {
        explicit Course(AlignmentCurve of);
        double turnAt(double station) const;

        AlignmentCurve curve;
        std::vector<double> turns; // before each element, and at the end
    };
    /// How much farther than the line the road has turned.
    double turnBetween(double onLine, double onRoad) const { return part_.turnAt(onRoad) - line_.turnAt(onLine); }

    AlignmentCurve road_;
    RoadStretch owner_;
    Course part_, line_; // the part of the road to which the line belongs, and the line
    double turn_ = 0;    // between both where they run beside each other
};
