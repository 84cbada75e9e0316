// Outlines that follow each other from station to station.
#pragma once

#include "platform/geometry/plan_box.h"
#include "platform/solid/body.h"
#include "roadway/roadwaystate/between_results.h"

/// The outline of one element at one station, in the drawing.
struct Outline {
    Kgm::Wire wire;
    std::vector<Outline> holes;
    PlanBox reach; // of its offsets and elevations in the cross-section
};

/// One element on its way along the road.
struct OutlineRun {
    std::vector<double> stations;
    std::vector<Outline> outlines; // one at each station
    bool isProlonged = false;      // the last one was made for a station that lacks the element, see GapFiller
};

/// Elements that are alike, on their way along the road. Where their number changes between two stations they are
/// paired in their order so that they move least; what is left over begins or ends there.
class OutlineRuns {
public:
    void goOn(double station, std::vector<Outline>&& outlines);

    std::vector<OutlineRun>& all() { return runs_; }

private:
    static constexpr size_t none = SIZE_MAX;
    /// The runs that outlines go on, of which there are more or fewer than at the last station; `none` for new ones.
    std::vector<size_t> runsOf(std::span<const Outline> outlines) const;

    std::vector<OutlineRun> runs_; // in the order of their beginnings
    std::vector<size_t> open_;     // the places of those that the last station has, in their order there
};

/// Closes the gap between two neighbouring stations of subassemblies: what only one of them has grows out of what it
/// touches there, so that a cut in between meets all of it.
class GapFiller {
public:
    GapFiller(double before, double now) : before_(before), now_(now) {}

    /// Adds the elements with some codes that may begin or end there, or go on.
    void add(const CodeList& codes, OutlineRuns& runs);
    /// Whether anything is at one of the stations only.
    bool isOpen() const { return !ended_.empty() || !begun_.empty(); }
    /// Prolongs what is at one of the stations only up to the other one, by what the subassemblies have drawn at both.
    /// What goes on there as an element of another subassembly meets that.
    void fill(const DrawnSection& before, const DrawnSection& now);

private:
    /// The places of one corner at the station that has it, and at the other one.
    struct Move {
        CxGePoint3d here, there;
    };
    /// Notes where a corner lies that both stations have.
    void join(const CxGePoint3d& before, const CxGePoint3d& now);
    /// Gives a run that begins or ends between the stations an outline at the other one.
    void prolong(OutlineRun& run) const;

    double before_, now_;
    std::vector<Move> onwards_, back_; // from the station before to the present one, and from this to that
    /// An element that has an outline at one of the stations only.
    struct Loose {
        const CodeList* codes;
        OutlineRun* run;
    };
    std::vector<Loose> ended_, begun_;
};
