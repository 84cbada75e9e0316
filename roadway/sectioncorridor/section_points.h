// Points of a corridor's cross-section as places for labels.
//
// Markers change with every draw, so labels that stand in a drawing by themselves name a point by where it is kept: the
// piece of the section, the subassembly, the number of the point there, and one of its codes. When the section is cut
// anew, that may be another point, or none.
#pragma once

#include "platform/entities/anchor.h"
#include "platform/views/graph_frame.h"
#include "roadway/sections/elements.h"

#include <string>

class RvcDbSectionCorridor;

struct SectionPointAddress {
    TesObjectReference view; // the section view in which it is seen
    uint32_t baseline = 0, region = 0;
    uint32_t piece = 0; // of the region's sections
    CxDbObjectId subassembly;
    uint32_t point = 0;
    /// The corridor stands for one of another drawing, which has no results at the station: the point lies between
    /// two that it has.
    bool isInterpolated = false;
    Guid baselineGuid = {}, regionGuid = {}; // by which they are found again; null: by their places
};

/// Appends an anchor for each code of the point.
void buildSectionPointAnchors(std::vector<RvcFeatureAnchorDefinition>& anchors, const SectionPointAddress& address,
                              const RvcSubassemblyPointData& point, CxDbObjectId section);

/// Notes by their GUIDs which regions the labels of an old drawing mean, before these get other places.
void noteRegionsOfLabels(CxDbDatabase& drawing);

/// Whether an anchor that was kept names the same point as one of the anchors that the section has now. The region may
/// have another place in its list, and after a split the section may lie in the other part.
bool namesSamePoint(const RvcFeatureAnchorDefinition& kept, RvcFeatureAnchorDefinition present,
                    const std::vector<RvcFeatureAnchorDefinition>& section);

/// Collects the points with codes between two offsets; without these as far as the sample line reaches. Where the
/// section was cut for itself, equal points of a subassembly count once.
std::vector<RvcFeatureAnchorDefinition> collectPointReferences(const RvcDbSectionCorridor& section,
                                                               const TesObjectReference& view,
                                                               std::optional<double> lowOffset = {},
                                                               std::optional<double> highOffset = {});

struct ResolvedSectionPoint {
    std::string code;
    double offset = 0, elevation = 0;
    ViewPoint drawn;
    double verticalFactor = 1; // of heights in the view
};
/// Finds a point again; none when there is no such point any more, or its view does not label its code.
std::optional<ResolvedSectionPoint> resolvePointReference(const RvcDbSectionCorridor& section,
                                                          const RvcFeatureAnchorDefinition& reference);
