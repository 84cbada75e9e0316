// Finding the stretches of a region that a line or a place in plan may lie in, see RvcCorridorRegionSearch.
#pragma once

#include "platform/geometry/plan_box.h"
#include "roadway/roadwaystate/region_search.h"

/// Whether a line in plan crosses or touches a box; false for a line with fewer than two vertices.
bool boxCrossesPolyline(PlanBox box, std::span<const CxGePoint2d> line);

/// The leaves whose ground the line meets, in the order of their stations.
std::vector<const RvcCorridorRegionSearch::Node*> collectHits(const RvcCorridorRegionSearch::Node* node,
                                                              std::span<const CxGePoint2d> line);

/// The stations that a leaf covers.
std::vector<double> getIntervalStations(const RvcCorridorRegionSearch::Tree& tree, int32_t leaf);

/// The stations around each stretch that the line may cut: what neighbouring leaves cover is one stretch.
std::vector<std::vector<double>> stationsNearLine(const RvcCorridorRegionSearch::Tree& tree,
                                                  std::span<const CxGePoint2d> line);

// ---- What only other modules call
/// The leaves whose ground holds the place or has it on its edge, in the order of their stations.
std::vector<const RvcCorridorRegionSearch::Node*> collectLeavesAtPoint(const RvcCorridorRegionSearch::Node* node,
                                                                       const CxGePoint2d& point);
