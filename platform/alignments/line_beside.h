// How a line runs beside a road, like a path that lies there on an alignment of its own.
#pragma once

#include "platform/alignments/section_line.h"

#include <cstdint>
#include <optional>
#include <vector>

/// Knows which stretch of a road each place of a line belongs to.
///
/// Where the road comes back, as in a loop or a hairpin, several of its cross-sections lead to one place of the line,
/// and each of them to several places. But the line runs on along with the road, and does not turn back: of all such
/// ways to assign its places this takes the one with the fewest jumps, and of these the one that keeps nearest to the
/// road. The line may be known to belong to a part of the road: then it runs beside that as far as it can.
///
/// On the inner side of corners and tight bends cross-sections would cross before they reach the line. There all of
/// them lead to one place of it: that which lies as near to the road before them as to the road behind them.
class LineBeside {
public:
    /// Assigns the places of the line. Costs as much as some hundred questions for the nearest place.
    LineBeside(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner = {});

    /// The station of the line to which the road's cross-section at a station leads. None: the line does not run beside
    /// the road there.
    std::optional<double> at(double station) const;
    /// The station in a range of the road whose cross-section meets the line at a station of that; of several the one
    /// nearest to the line. None: there is no such cross-section.
    std::optional<double> facing(double onLine, double from, double to) const;
    /// The place of the road beside which a station of the line lies, which is the nearest one of the part to which the
    /// line belongs there, and the first one along the road where two are as near. None: the line or the road has no
    /// such place.
    std::optional<StationOffset> placeOf(double onLine) const;
    /// A number for how the line runs beside a stretch of the road: as long as it is the same, and so is the stretch,
    /// cross-sections there meet the line where they did, whatever changes elsewhere.
    uint64_t fingerprint(double from, double to) const;
    /// Whether it is made from these, or from copies of them.
    bool isOf(const AlignmentCurve& road, const AlignmentCurve& line, const RoadStretch& owner) const {
        return road.isCopyOf(road_) && line.isCopyOf(line_) && owner == owner_;
    }

private:
    struct Place {
        double onLine = 0, onRoad = 0; // stations
    };
    struct Stretch {
        double start = 0, end = 0;
    };
    /// The stretch of the road to which the places around one of the line belong.
    Stretch stretchBeside(double onLine) const;
    /// Whether the stretch of the road beside a place of the line comes no nearer to it than this.
    bool isNearest(const AlignmentHit& place, double distance) const;
    /// The place of the line where it comes from the road before a station to that behind it. None: it does not.
    std::optional<double> passing(double station) const;

    AlignmentCurve road_, line_;
    RoadStretch owner_;         // the part of the road to which the line belongs
    std::vector<Place> places_; // along the line
    Stretch passed_;            // the part of the road beside which it runs: for the line no corner stands at its ends
    bool isReversed_ = false;   // the line runs against the road
};
