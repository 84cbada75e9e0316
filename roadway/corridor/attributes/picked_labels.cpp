/*
 * Answers questions about a label picked on a corridor, in two ways that a caller can use apart.
 * The first takes the label as it lies in the drawing and gives its direction, its place or its
 * contents. The second moves the same element into the coordinates of the assembly and lets the
 * subassembly answer. Both use a short-lived helper that opens the alignment and profile of the
 * baseline for reading and measures offsets from the alignment.
 */
#include "roadway/corridor/attributes/picked_labels.h"

#include "platform/alignments/alignment.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/profiles/profile.h"
#include "roadway/corridor/model/accessors.h"
#include "roadway/subassembly/label_contents.h"
#include "roadway/subassembly/subassembly.h"

#include <algorithm>
#include <functional>
#include <iterator>

using Label = CorridorMarker::Label;

namespace {

/// The label and the alignment beside which its element lies.
class LabelOfCorridor {
public:
    // Keeps a reference to the label, which has to outlive this object. A baseline without an
    // alignment or profile leads to a null id and an `Opened` that tests false.
    LabelOfCorridor(const RvcDbCorridor& corridor, const Label& label)
        : label_(label),
          alignment_(open<RvcDbAlignment>(corridor.baselineAlignmentId(label.element.baseline).value_or(CxDbObjectId()),
                                          Access::read)),
          profile_(open<RvcDbVAlignment>(corridor.baselineProfileId(label.element.baseline).value_or(CxDbObjectId()),
                                         Access::read)) {}

    // A link with fewer than two outline points counts as a point, which also keeps `front()` and
    // `back()` from being called on an empty outline.
    bool isLink() const { return label_.element.kind == ElementKind::link && label_.outline.size() > 1; }
    const CxGePoint3d& start() const { return isLink() ? label_.outline.front() : label_.location; }
    const CxGePoint3d& end() const { return isLink() ? label_.outline.back() : label_.location; }

    std::optional<double> offsetOf(const CxGePoint3d& point) const {
        const auto place =
            alignment_ ? alignment_->curve().stationOffsetOf(point, label_.element.station) : std::nullopt;
        return place ? std::optional(place->offset) : std::nullopt;
    }
    LabelContents::Place placeOf(const CxGePoint3d& point) const { return {offsetOf(point), point.z}; }
    /// The elevation of the road, from which distances are measured.
    double level() const { return levelOf(profile_.get(), label_.element.station); }
    /// The element as its subassembly would label it, with all points where `place` puts them.
    template <class PlacePoint> ElementLabel element(PlacePoint place) const {
        ElementLabel element{.kind = label_.element.kind,
                             .index = label_.element.index,
                             .segment = label_.segment,
                             .code = label_.text,
                             .side = label_.side,
                             .start = place(start()),
                             .end = place(end())};
        std::ranges::transform(label_.outline, std::back_inserter(element.outline), place);
        return element;
    }
    /// The direction of an element: a link runs away from the middle of the road, all else is read to the right.
    std::optional<CxGeVector3d> direction() const {
        // On the left the link is turned round: from offset -2 to -5 the difference -3 becomes +3,
        // so its direction points to the right as well.
        if (isLink()) return (end() - start()) * (label_.side < 0 ? -1.0 : 1.0);
        const auto frame = alignment_ ? alignment_->frameAt(label_.element.station) : std::nullopt;
        return frame ? std::optional(frame->right()) : std::nullopt;
    }

private:
    const Label& label_;
    Opened<RvcDbAlignment> alignment_;
    Opened<RvcDbVAlignment> profile_;
};

} // namespace

bool getAttributeOfLabel(const RvcDbCorridor& corridor, const Label& label, RvcAttribute& attribute) {
    const LabelOfCorridor of(corridor, label);
    if (attribute.id() == attr::labelDirection) {
        const auto direction = of.direction();
        return direction && attribute.set(*direction) == Crvx::eOk;
    }
    if (!LabelContents::isContent(attribute.id())) {
        const LabelPlace place = of.isLink() ? LabelPlace::along(of.start(), of.end()) : LabelPlace::at(label.location);
        return place.getAttribute(attribute, {});
    }
    const ElementLabel element = of.element(std::identity());
    const LabelContents contents{.element = element,
                                 .codeSetStyle = corridor.codeSetStyleId(),
                                 .drawing = corridor.database(),
                                 .placeOf = [&](const CxGePoint3d& point) { return of.placeOf(point); },
                                 .level = of.level()};
    return contents.getAttribute(attribute);
}

bool askSubassemblyOfLabel(const RvcDbCorridor& corridor, const Label& drawn, RvcAttribute& attribute,
                           RvcAttributeContext context) {
    const auto subassembly = open<RvcDbSubassembly>(drawn.element.subassembly, Access::read);
    if (!subassembly) return false;
    const LabelOfCorridor of(corridor, drawn);
    const CxGePoint3d origin = subassembly->labelOrigin();
    bool isPlaced = true;
    const auto inAssembly = [&](const CxGePoint3d& point) {
        const auto offset = of.offsetOf(point);
        isPlaced = isPlaced && offset;
        // Offset becomes x and elevation becomes y: with the origin at (10, 20), a point 3.5 to
        // the right at elevation 4 lands on (13.5, 24). Without an offset the 0 only fills the
        // gap, as the answer is refused below.
        return origin + CxGeVector3d{offset.value_or(0), point.z, 0};
    };
    // Has to run before `isPlaced` is read, since placing the points is what sets it.
    const ElementLabel label = of.element(inAssembly);

    // A second attribute of the same id tries whether the question is about place, so that the
    // caller's attribute is not filled with a position inside the assembly.
    RvcAttribute place(attribute.id());
    if (!isPlaced || label.place().getAttribute(place, {})) return false;
    context.marker.reset(); // means nothing to the subassembly
    return subassembly->getAttributeOfLabel(label, attribute) || subassembly->getAttribute(attribute, context);
}
