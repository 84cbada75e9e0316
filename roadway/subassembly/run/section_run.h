// What the module keeps of a cross-section while subassembly code draws it. Code files see none of it.
#pragma once

#include "platform/alignments/section_line.h"
#include "platform/framework/object_reference.h"
#include "roadway/roadwaystate/current_state.h"
#include "roadway/sections/subassembly_data.h"
#include "roadway/subassembly/run/section_code.h"

class RvcDbRoadwayState;

struct Subassembly::CrossSection::Run {
    /// Where the point lies from which the subassembly hangs.
    struct Place {
        CxDbObjectId alignment; // null while the subassembly is laid out by itself
        double station = 0, offset = 0, elevation = 0;
        RoadStretch road = {}; // of the alignment
        /// The profile of an offset baseline along its own alignment: sections that meet at a corner have its level.
        CxDbObjectId profile = {};
    };
    /// Draws into the record. The state has the subassemblies that were drawn before.
    Run(RvcSubassemblyData& record, const Place& place, const RvcDbRoadwayState* state = nullptr);

    RvcSubassemblyData& record;
    const RvcDbRoadwayState* state;
    Place place;
    double direction; // 1 to the right, -1 to the left
    std::optional<SectionLine> line;
    AxisOfRotationRecord axisOfRotation;

    /// Gives the value that a parameter has in this run; null when it has none of this type.
    template <class Value> const Value* given(std::string_view name, ParamKind kind) const {
        const auto found = record.findParam(name, kind);
        return found ? found.value->getIf<Value>() : nullptr;
    }
    /// The object that the user has chosen for a target; of several the run setup has left one.
    TesObjectReference object(const Target& target) const;
    AlignmentSide sideTowards(int towards) const;
    /// The elevation in the drawing from which a point at an offset counts: where the subassembly hangs, or as much
    /// above the corner at which sections meet there.
    double levelAt(double offset) const;
    /// The offset of a place, straight across the road from where the subassembly hangs.
    double offsetOf(const CxGePoint3d& place) const { return direction * (line->offsetOf(place) - this->place.offset); }
    RoadStation station() const { return {place.alignment, place.station, place.road}; }
    /// Where links with a code end that were drawn before, straight above or below the point at which the subassembly
    /// hangs: in the section from which it hangs, or in the first one up the chain that has such links. On the baseline
    /// those that hang there too count.
    std::optional<double> endOfLinksBefore(std::string_view code) const;
};
