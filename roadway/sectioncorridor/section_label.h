// The label of a point, link or shape in the cross-section of a corridor.
#pragma once

#include "platform/views/graph_frame.h"
#include "roadway/sectioncorridor/label_overrides.h"
#include "roadway/subassembly/label_contents.h"

/// A label as it stands in one section view.
struct SectionLabel {
    /// The label in the drawing. Segments of a link that are not seen do not count.
    ElementLabel drawn;
    LabelGroupIdentity group;
    GraphFrame frame; // of the view, when it was drawn

    /// The whole element in its true size: offsets and elevations are its x and y.
    ElementLabel inSection() const;
    bool isSamePiece(const SectionLabel& other) const { return drawn.isSamePiece(other.drawn) && group == other.group; }
};
