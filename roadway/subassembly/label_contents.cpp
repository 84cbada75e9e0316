/*
 * Measures what labels of points, links and shapes say, driven by one constant table. A request
 * finds its row by attribute id, checks that the row belongs to the kind of the labelled element,
 * and calls the row's measuring function, which reads the element through the places that placeOf
 * gives. An empty value stands for "not known" all the way through and becomes false at the end.
 * The same table supplies the attribute definitions and the list of fields offered to users, so a
 * new row takes effect in all three.
 */
#include "roadway/subassembly/label_contents.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/entities/entity.h"
#include "platform/framework/resource_texts.h"
#include "platform/geometry/polygon.h"
#include "platform/settings/settings.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/subassembly/attribute_ids.h"

#include <algorithm>
#include <cmath>
#include <span>

std::string sideWord(double offset, CxDbDatabase* drawing) {
    constexpr double inTheMiddle = 1e-6; // the coordinates of a country are rounded to about 1e-9
    // An offset of -0.0000005 counts as the middle and gets no word, while -0.5 gets the word for
    // left.
    if (std::abs(offset) <= inTheMiddle) return {};
    const bool isLeft = offset < 0;
    const auto words = open<RvcDbSettings>(classSettings(drawing, desc<RvcDbEntity>(), false), Access::read);
    const std::string word = words ? valueOf(*words, isLeft ? attr::leftWord : attr::rightWord, "") : "";
    // The drawing's own word comes first. The resource text steps in when the settings do not open
    // or hold no word.
    return word.empty() ? resourceText(isLeft ? leftSide : rightSide) : word;
}

namespace {

using Value = RvcAttribute::Value;
using Place = LabelContents::Place;

/// An element of which something is measured.
struct Element {
    // Only references are held, so an Element must not outlive the contents and their label. This
    // member has to stay before the next, which is initialised from it.
    const LabelContents& contents;
    const ElementLabel& label = contents.element;

    Place start() const { return contents.placeOf(label.start); }
    Place end() const { return contents.placeOf(label.end); }
    /// The level way from the start to the end, to the right.
    std::optional<double> run() const {
        // The sign is kept: from offset 5 to offset 3 the run is -2. If either place lacks an
        // offset, there is no run.
        const auto from = start().offset, to = end().offset;
        return from && to ? std::optional(*to - *from) : std::nullopt;
    }
    // Needs no check, since a place has an elevation even when it has no offset.
    double rise() const { return end().elevation - start().elevation; }
};

// ---- What labels say. No value: it is not known

Value codeOf(const Element& of) { return of.label.code; }
Value descriptionOf(const Element& of) {
    return codeDescription(of.contents.codeSetStyle, of.label.kind, of.label.code);
}

// The template argument is a pointer to Element::start or Element::end, so one function serves
// either end in the table.
template <auto end> Value level(const Element& of) { return (of.*end)().elevation; }
template <auto end> Value offset(const Element& of) {
    const Place place = (of.*end)();
    return place.offset ? Value(*place.offset) : Value();
}
template <auto end> Value side(const Element& of) {
    const Place place = (of.*end)();
    // In the middle of the road this is an empty text, which still counts as an answer; only a
    // place without an offset gives no value.
    return place.offset ? Value(sideWord(*place.offset, of.contents.drawing)) : Value();
}

/// The distance of a point from the middle of the road, at the level of that.
Value distanceOf(const Element& of) {
    const Place place = of.start();
    // The height is scaled before the two are combined: offset 3, 2 above the level and a factor
    // of 2 give hypot(3, 4) = 5.
    return place.offset
               ? Value(std::hypot(*place.offset, (place.elevation - of.contents.level) * of.contents.verticalFactor))
               : Value();
}

Value levelLengthOf(const Element& of) {
    const auto run = of.run();
    return run ? Value(std::abs(*run)) : Value();
}
// Measured between the label's own points and not through placeOf, so it is known even where
// places have no offset.
Value slopeLengthOf(const Element& of) { return of.label.start.distanceTo(of.label.end); }
Value gradeOf(const Element& of) {
    const auto run = of.run();
    // The run goes in with its sign, unlike in the level length, so the direction of the link can
    // count.
    return run ? Value(labelledGrade(*run, of.rise())) : Value();
}
Value riseOf(const Element& of) { return of.rise(); }

Value areaOf(const Element& of) { return RvcGeUtils::polygonArea(of.label.outline, true); }

// ---- The table

struct Row {
    ElementKind element;
    uint32_t attribute;
    std::string_view name;
    ResourceText displayName, description;
    ValueKind kind;
    // Gives an empty value for what is not known.
    Value (*measure)(const Element&);
    // A row with false still has a definition and answers requests; only listFields passes over
    // it.
    bool isOffered = true; // to people who compose labels
};

std::span<const Row> rows() {
    using enum ValueKind;
    // These pointers are constexpr because the table uses them as template arguments.
    constexpr auto start = &Element::start, end = &Element::end;
    constexpr auto ofPoint = ElementKind::point, ofLink = ElementKind::link, ofShape = ElementKind::shape;

    // Static, because the span that is returned refers to it after the function has ended.
    static constexpr Row all[] = {
        {ofPoint, attr::pointCode, "SubassemblyPointCode", {1262}, {}, text, codeOf},
        {ofPoint, attr::pointCodeDescription, "SubassemblyPointCodeDesc", {1263}, {}, text, descriptionOf},
        {ofPoint, attr::pointOffset, "SubassemblyPointOffset", {1266}, {}, distance, offset<start>},
        {ofPoint, attr::pointOffsetSide, "SubassemblyPointOffsetSide", {1267}, {1345}, text, side<start>},
        {ofPoint, attr::pointElevation, "SubassemblyPointElevation", {1265}, {}, elevation, level<start>},
        {ofPoint, attr::pointDistance, "SubassemblyPointCrossSlopeOffset", {1264}, {}, distance, distanceOf, false},

        {ofLink, attr::linkCode, "SubassemblyLinkCode", {1239}, {}, text, codeOf},
        {ofLink, attr::linkCodeDescription, "SubassemblyLinkCodeDesc", {1240}, {}, text, descriptionOf},
        {ofLink, attr::linkLength, "SubassemblyLinkSegmentLength", {1246}, {}, distance, levelLengthOf},
        {ofLink, attr::linkSlopeLength, "SubassemblyLinkSegmentSlopeLength", {1247}, {}, distance, slopeLengthOf},
        {ofLink, attr::linkGrade, "SubassemblyLinkSegmentGrade", {1245}, {}, slope, gradeOf},
        {ofLink, attr::linkStartOffset, "SubassemblyLinkSegmentStartOffset", {1249}, {}, distance, offset<start>},
        {ofLink, attr::linkStartSide, "SubassemblyLinkSegmentStartOffsetSide", {1250}, {1344}, text, side<start>},
        {ofLink, attr::linkStartElevation, "SubassemblyLinkSegmentStartElevation", {1248}, {}, elevation, level<start>},
        {ofLink, attr::linkEndOffset, "SubassemblyLinkSegmentEndOffset", {1243}, {}, distance, offset<end>},
        {ofLink, attr::linkEndSide, "SubassemblyLinkSegmentEndOffsetSide", {1244}, {1343}, text, side<end>},
        {ofLink, attr::linkEndElevation, "SubassemblyLinkSegmentEndElevation", {1242}, {}, elevation, level<end>},
        {ofLink, attr::linkElevationChange, "SubassemblyLinkSegmentElevationChange", {1241}, {}, elevation, riseOf},

        {ofShape, attr::shapeCode, "SubassemblyShapeCode", {1270}, {}, text, codeOf},
        {ofShape, attr::shapeCodeDescription, "SubassemblyShapeCodeDesc", {1271}, {}, text, descriptionOf},
        {ofShape, attr::shapeArea, "SubassemblyShapeArea", {1269}, {}, area, areaOf},
    };
    return all;
}

std::vector<AttributeDefinition> definitions() {
    std::vector<AttributeDefinition> all;
    for (const Row& row : rows())
        all.push_back(attributeRow(row.attribute, row.name, row.displayName, row.description, row.kind,
                                   headings::information, {.isField = true}));
    return all;
}
// Set up while the module loads. The table is constant data, so it is ready by then whatever the
// order of initialisation.
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

} // namespace

bool LabelContents::getAttribute(RvcAttribute& attribute) const {
    // The id alone picks the row, so an id may stand in the table only once. A link's id asked of
    // a point finds its row but fails the check of the kind.
    const auto row = std::ranges::find(rows(), attribute.id(), &Row::attribute);
    if (row == rows().end() || row->element != element.kind) return false;
    Value value = row->measure({*this});
    // Index 0 is the empty value; the attribute is then left as it was.
    return value.index() != 0 && attribute.set(std::move(value)) == Crvx::eOk;
}

void LabelContents::listFields(uint32_t labelKind, std::vector<uint32_t>& fields) {
    for (const Row& row : rows())
        if (row.isOffered && labelKindOf(row.element) == labelKind) fields.push_back(row.attribute);
}
