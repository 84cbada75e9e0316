// Shows where along a road transitions lead a parameter of a subassembly from one value to another.
#pragma once

#include "roadway/corridor/display/highlight.h"
#include "roadway/transitions/transition.h"

/// Shows the subassemblies that a group of transitions drives, and a flag at each end of its transitions: on the side
/// of the subassembly, higher than the road is wide there. An editor of another module fills it.
class RvcCorridorTransitionHighlightDrawable : public RvcCorridorHighlightDrawable {
public:
    enum class Role : uint32_t { start = 1, end = 2 };

    RvcCorridorTransitionHighlightDrawable(CxDbObjectId corridor, const Guid& baseline)
        : RvcCorridorHighlightDrawable(corridor),
          baseline_(baseline) {
        resetDisplay();
    }

    /// What marks the stations and the regions; at first neither of them is shown.
    RvcHighlightGraphics stations, regions;
    void resetDisplay();
    void setShow(bool showStations, bool showRegions) {
        stations.enabled = showStations;
        regions.enabled = showRegions;
    }
    /// Adds a flag at an end of a transition. The end of a transition follows its start.
    void addStation(double station, Role role, RvcTransitionSide side) { flags_.push_back({station, role, side}); }
    void setRegionBindings(RegionBindings bindings) { bindings_ = std::move(bindings); }
    /// The alignment of the baseline; null: the corridor has no such baseline any more.
    CxDbObjectId alignmentId() const;

    void draw(CxGiWorldDraw& out) override;

private:
    struct Flag {
        double station = 0;
        Role role{};
        RvcTransitionSide side{};
    };
    void drawRegions(CxGiWorldDraw& out, const RvcDbCorridor& corridor, uint32_t baseline);
    void drawStations(CxGiWorldDraw& out, const RvcDbCorridor& corridor, uint32_t baseline) const;

    Guid baseline_;
    std::vector<Flag> flags_;
    RegionBindings bindings_;
};
