// What the labels of points, links and shapes say, whoever draws them: subassemblies, corridors or sections of these.
#pragma once

#include "platform/attributes/attribute.h"
#include "roadway/styles/element_label.h"

#include <optional>
#include <string>

/// What is known of a labelled element. The attributes that tell it are those of group 0x04D, see attribute_ids.h.
struct LabelContents {
    /// The place of an element. Offsets count from the middle of the road, to the right; a place may have none.
    struct Place {
        std::optional<double> offset;
        double elevation = 0;
    };

    ElementKind kind = ElementKind::point;
    std::string code;
    CxDbObjectId codeSetStyle;       // describes the code
    CxDbDatabase* drawing = nullptr; // has words for left and right
    Place start, end;                // points and shapes have only a start
    double slopeLength = 0;          // of a link
    std::optional<double> distance;  // of a point from where offsets and elevations are 0
    std::optional<double> area;      // of a shape

    /// Whether an attribute is one of these at all.
    static bool isContent(uint32_t attribute) { return (attribute >> 8 & 0xFFFF) == 0x04D2; }
    /// Answers an attribute of the element. False: an element of this kind has no such attribute, or it is not known.
    bool getAttribute(RvcAttribute& attribute) const;
};
