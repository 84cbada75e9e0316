// What the labels of points, links and shapes say, whoever draws them: subassemblies, corridors or sections of these.
//
// Everything that such a label can say is a row of the table in label_contents.cpp: what people read of it, and how it
// is measured.
#pragma once

#include "platform/attributes/attribute.h"
#include "roadway/styles/element_label.h"

#include <functional>
#include <optional>
#include <string>

/// The word for the side on which an offset lies, as the drawing has it; empty in the middle of the road.
std::string sideWord(double offset, CxDbDatabase* drawing);

/// A labelled element and its cross-section, of which the contents are measured.
struct LabelContents {
    /// Where a point of the element lies in the cross-section. Offsets count from the middle of the road, to the right;
    /// a place may have none.
    struct Place {
        std::optional<double> offset;
        double elevation = 0;
    };

    const ElementLabel& element;     // in its true size
    CxDbObjectId codeSetStyle;       // describes the codes
    CxDbDatabase* drawing = nullptr; // has words for left and right
    /// Finds the place of a point of the element. Where nothing else is said, x and y are its offset and elevation.
    std::function<Place(const CxGePoint3d&)> placeOf = [](const CxGePoint3d& point) { return Place{point.x, point.y}; };
    double level = 0;          // the elevation from which distances are measured
    double verticalFactor = 1; // of heights in the drawing: distances are those that one sees there

    /// Whether an attribute is one of these at all.
    static bool isContent(uint32_t attribute) { return (attribute >> 8 & 0xFFFF) == 0x04D2; }
    /// Answers an attribute of the element. False: an element of this kind has no such attribute, or it is not known.
    bool getAttribute(RvcAttribute& attribute) const;

    /// Lists what people can put into labels of this kind, like attr::pointLabel.
    static void listFields(uint32_t labelKind, std::vector<uint32_t>& fields);
};
