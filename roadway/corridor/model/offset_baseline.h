// The place of an offset baseline in a region.
#pragma once

#include "roadway/corridor/model/imp_corridor.h"
#include "roadway/roadwaystate/roadway_state_data.h"

#include <memory>
#include <utility>

/// How an offset baseline of the assembly lies in a region. It runs along an alignment and a profile of its own, over a
/// part of the region; without an alignment it lies beside the main baseline.
struct OffsetBaseline {
    /// Makes an offset baseline that follows its region.
    OffsetBaseline(StationReferenceKind kind, CxDbObjectId baselineAlignment, StationSpan region = {})
        : range(kind, baselineAlignment, region) {}

    Guid key; // of the assembly baseline
    CxDbObjectId offsetAlignmentId, offsetProfileId;
    CxDbObjectId creationAlignmentId, secondProfileId; // what these two are made from, or null
    CxDbObjectId lostAlignmentId, lostSourceId;        // the alignment and its source, while that is erased
    StationRange range;
    StationPairs stationValues;

    /// The stations of the baseline beside which the offset baseline was applied, each once.
    std::vector<double> stations() const;
    /// The same for another region of the baseline. None reaches out of its region, whatever its own ends are.
    OffsetBaseline copy(StationReferenceKind kind, CxDbObjectId baselineAlignment) const;
    /// Files the offset baseline. `partial`: see RvcImpCorridor::isAttributeOptionSet.
    void fields(FieldList& file, StationReferenceKind kind, bool partial);
};

/// The result with the subassemblies of an offset baseline at this station of the main line, under which it is kept.
/// They may have been built along an alignment of their own that is gone.
RvcRoadwayStateData besideMainLine(RvcRoadwayStateData result, const RvcAssemblyBaseline& offset, double station);

/// Marks an alignment that the corridor keeps in step with another object: it is not listed for people.
void markFollowingAlignment(CxDbObjectId alignment, bool follows = true);
