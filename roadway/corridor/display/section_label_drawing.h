// Labels of a corridor's own cross-section, when that is looked at along the road.
#pragma once

#include "roadway/corridor/model/markers.h"
#include "roadway/styles/element_label.h"

struct RvcDispRepTDataCorridor;

/// The upright plane of a cross-section: offsets run to the right of the road, elevations up.
struct SectionPlane {
    CxGePoint3d origin; // at offset 0
    CxGeVector3d alongRoad;

    CxGeVector3d right() const { return alongRoad.perpVector() * -1.0; }
    double offsetOf(const CxGePoint3d& point) const { return (point - origin).dot(right()); }
};

/// Draws the label upright in the plane, under a marker of its own. The element says where in the corridor it lies.
void drawLabelInSection(const RvcDispRepTDataCorridor& data, const CorridorMarker::Element& element,
                        const ElementLabel& label, CxDbObjectId style, const SectionPlane& plane);
