// Labels of the points, links and shapes of cross-sections: what each of them names, which way it reads, and the
// settings that it has for itself.
//
// Whoever draws cross-sections labels their elements in the label styles of their codes, and keeps one of these records
// under the marker of each label.
#pragma once

#include "platform/labels/label_layout.h"
#include "platform/labels/label_place.h"
#include "platform/labels/label_properties.h"
#include "roadway/sections/elements.h"

#include <map>
#include <string>

class ReferenceCollector;

/// Names a label among those of the points, of the links or of the shapes of a subassembly.
struct ElementLabelKey {
    uint32_t index = 0;   // of the element
    uint32_t segment = 0; // of a link
    std::string code;     // "": the element has none
    auto operator<=>(const ElementLabelKey&) const = default;
};

/// A label of an element, which has one for each of its codes, a link one at each of its segments.
struct ElementLabel {
    ElementKind kind = ElementKind::point;
    uint32_t index = 0;   // of the element
    uint32_t segment = 0; // of a link
    std::string code;     // "": the element has none
    int32_t side = 0;     // of a link, see SegmentRun

    // The part that is seen. The label of a link runs from start to end; every other one stands at the start.
    CxGePoint3d start, end;
    // The whole element, also where nobody sees it
    CxGePoint3d wholeStart = start, wholeEnd = end; // for a link
    CxGePoint3dArray outline;                       // for a shape

    ElementLabelKey key() const { return {index, segment, code}; }
    bool isSamePiece(const ElementLabel& other) const { return kind == other.kind && key() == other.key(); }
    LabelPlace place() const {
        return kind == ElementKind::link ? LabelPlace::along(start, end) : LabelPlace::at(start);
    }
};

/// The direction of the label of a link's segment: from the middle of the road outwards, whichever way the link leads.
struct SegmentRun {
    int32_t side = 0;        // 1 right of the middle, -1 left of it; 0: the segment crosses it or lies on it
    bool isReversed = false; // from the second end to the first one; by itself never when the side is 0

    /// Finds the direction from the offsets of both ends. An upright segment on the right is reversed, on the left not.
    static SegmentRun between(double first, double second);
};

/// The grade that the label of a link gives: the rise over a level run. 1e8 when the link is upright or so steep that
/// nobody would take the slope for a number.
double labelledGrade(double run, double rise);

/// The kind of label styles that elements of a kind take, like attr::pointLabel.
uint32_t labelKindOf(ElementKind kind);

/// The labels in one picture of a cross-section.
template <class Label> using ElementLabels = ByElementKind<std::vector<Label>>;
/// The kinds of elements in the order in which their labels are drawn, one kind over the other.
constexpr std::array labelLayers{ElementKind::shape, ElementKind::point, ElementKind::link};
/// Finds places for the labels of a cross-section, see placeLabels.
ElementLabels<PlacedLabel> placeElementLabels(const TesStreamCxGi& out, ElementLabels<WaitingLabel> labels,
                                              double scale, LabelRoom& room);

/// The settings that single labels of one kind of elements have of their own.
using OwnLabelSettings = std::map<ElementLabelKey, RvcLabel>;

/// Gives one label settings of its own. It loses them again when they are those that all labels share.
void setLabelSettings(OwnLabelSettings& own, const ElementLabelKey& key, RvcLabel settings, const RvcLabel& shared);
/// Collects the styles that users have chosen for single labels.
void collectLabelStyles(const OwnLabelSettings& own, ReferenceCollector& references);
