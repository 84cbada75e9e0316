// Outlines that follow each other from station to station.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/solid/body.h"
#include "roadway/roadwaystate/between_results.h"

/// The outline of one element at one station, in the drawing.
struct Outline {
    Kgm::Wire wire;
    std::vector<Outline> holes;
    PlanBox reach;              // of its offsets and elevations in the cross-section
    CxGePoint2dArray corners{}; // of a closed one: the offsets and elevations at which its edges start
};

/// One element on its way along the road.
struct OutlineRun {
    std::vector<double> stations;
    std::vector<Outline> outlines; // one at each station
    bool isEndDone = false;        // the gap behind it is closed, see GapFiller
};

class GapFiller;

/// Elements that are alike, on their way along the road. Where their number changes between two stations they are
/// paired in their order so that they move least; what is left over begins or ends there.
class OutlineRuns {
public:
    /// Takes the outlines at the next station. With a gap an element only goes on as one into which all of its corners
    /// lead: the others are for the gap to fill.
    void goOn(double station, std::vector<Outline>&& outlines, GapFiller* gap = nullptr);

    std::vector<OutlineRun>& all() { return runs_; }

private:
    static constexpr size_t none = SIZE_MAX;
    /// The runs that outlines go on, of which there are more or fewer than at the last station; `none` for new ones.
    std::vector<size_t> runsOf(std::span<const Outline> outlines) const;
    std::vector<size_t> runsAcross(GapFiller& gap, std::span<const Outline> outlines) const;

    std::vector<OutlineRun> runs_; // in the order of their beginnings
    std::vector<size_t> open_;     // the places of those that the last station has, in their order there
};

/// Closes the gap between two neighbouring stations of subassemblies: what only one of them has grows out of what it
/// touches there, so that a cut in between meets all of it.
class GapFiller {
public:
    /// What a subassembly has drawn at the two stations.
    struct Drawn {
        const DrawnSection *before, *now;
    };
    /// Takes the subassemblies that go on as each other, one at least. Their sections must outlive it.
    GapFiller(double before, double now, std::vector<Drawn> sections)
        : before_(before),
          now_(now),
          sections_(std::move(sections)) {}

    /// Whether all corners of an outline at the station before lead into those of one at the present station.
    bool goesOn(const Outline& before, const Outline& now);

    /// Adds the elements with some codes that may begin or end there, or go on.
    void add(const CodeList& codes, OutlineRuns& runs);
    /// Prolongs what is at one of the stations only up to the other one, by what the subassemblies have drawn at both.
    /// What goes on there as an element of another subassembly meets that.
    void fill();

private:
    /// Whether the present station has more points: then its elements say what lies in between.
    bool isNowRicher() const;

    /// The places of one corner at the station that has it, and at the other one.
    struct Move {
        CxGePoint3d here, there;
    };
    /// From the station before to the present one, and from this to that.
    struct Moves {
        std::vector<Move> onwards, back;
    };
    /// The move of a corner; null: it has none.
    static const Move* moveOf(const CxGePoint3d& corner, const std::vector<Move>& moves);
    /// The moves of all points, which are only looked for where there is a gap.
    const Moves& ofPoints();
    /// Notes where a corner lies that both stations have.
    void join(const CxGePoint3d& before, const CxGePoint3d& now);
    /// Gives a run that begins or ends between the stations an outline at the other one.
    void prolong(OutlineRun& run);

    double before_, now_;
    std::vector<Drawn> sections_;
    std::optional<Moves> ofPoints_;
    Moves ofCorners_; // of elements that go on
    /// An element that has an outline at one of the stations only.
    struct Loose {
        const CodeList* codes;
        OutlineRun* run;
    };
    std::vector<Loose> ended_, begun_;
};
