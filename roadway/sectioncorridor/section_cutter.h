// Cross-sections of a corridor along a line in plan.
#pragma once

#include "roadway/roadwaystate/roadway_state_data.h"
#include "roadway/sectioncorridor/cut_log.h"

struct RvcSectionCutResult {
    enum Source : uint32_t { assembly = 0, solid = 1 };

    Source source = assembly;
    RvcSectionCorridorDataKey key;
    double station = 0; // on the baseline; only set for a section of an assembly
    /// The section in place: points are (along, offset, elevation), with offsets of the line and drawing elevations.
    RvcRoadwayStateData data;
    /// Whether nobody can tell any more what stands there: the section is what lies between two results.
    bool isBetween = false;
    /// Stands for the results that the section follows from, and for its place.
    uint64_t basis = 0;
};

/// Cuts a corridor along a line. Where the line runs straight across a baseline, it finds the cross-section that the
/// corridor has at that station. Elsewhere it is cut out of what the cross-sections of the region sweep.
class RvcCorridorSectionCutter {
public:
    /// Prepares a cut. The corridor stays open for read while the cutter lives.
    RvcCorridorSectionCutter(const RvcDbCorridor& corridor, RvcSectionCutLine line);

    /// Sets the text that says in the log what is cut, for those who look for a fault.
    void setLogText(std::string text) { logText_ = std::move(text); }

    /// Cuts the corridor. False: the line has fewer than two vertices. A line that meets nothing gives no results.
    bool run();
    /// Cuts at intersections that are known already.
    void cutIntersections(std::span<const RvcSectionHitRecord> hits);

    /// The sections that were cut, in the order of the intersections.
    std::vector<RvcSectionCutResult>& results() { return results_; }

private:
    void cutFromCorridorAssembly(const RvcSectionHitRecord& hit);
    /// Puts a cross-section of the corridor in place where the line meets it.
    RvcRoadwayStateData placed(const RvcRoadwayStateData& applied, const RvcSectionHitRecord& hit) const;
    bool cutFromSolidModel(const RvcSectionHitRecord& hit, RvcSectionCutLog& log);
    /// Lets offsets that count from an alignment, at a station of it, count along the line.
    void shiftIntoLine(RvcRoadwayStateData& section, const CxDbObjectIdArray& subassemblies,
                       const RvcDbAlignment& alignment, double station) const;

    const RvcDbCorridor& corridor_;
    const RvcSectionCutLine line_;
    std::string logText_;
    std::vector<RvcSectionCutResult> results_;
};
