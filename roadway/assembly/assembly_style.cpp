/*
 * Gives each thing that an assembly draws a marker style of its own, held as an object id in an
 * attribute. The `markers` array ties it together: the position is the component number, the value
 * is the attribute that holds the style. Defaults, copying and auditing all go through
 * createMarkerStyle, which makes a style for one such attribute. The attributes themselves are
 * defined when the module is loaded, by a constant at namespace scope.
 */
#include "roadway/assembly/assembly_style.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/common/guid.h"
#include "platform/framework/reference_audit.h"
#include "platform/framework/resource_texts.h"
#include "platform/host/db/database.h"
#include "platform/settings/units.h"
#include "platform/styles/marker_style.h"
#include "roadway/assembly/attribute_ids.h"

#include <algorithm>
#include <array>

namespace {

// The attributes of the marker styles, in the order of the components
constexpr std::array markers{attr::markerAtOrigin, attr::markerAtMainBaseline, attr::markerAtMainBaselineOrigin,
                             attr::markerAtOffsetBaseline, attr::markerAtOffsetBaselineOrigin};

using headings::defaultStyles;

// Has to stay above `initializer`: constants of one source file are initialised in the order in
// which they stand, and definitions() reads this one.
const AttributeDetails ofMarkers{.ofClass = styles::marker.className};
std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::markerComponent, "AssemblyStyleMarkerComponent", {1040}, {}, choice, defaultStyles,
                     {.choices = {{0, {1361}}, {1, {1362}}, {2, {1363}}, {3, {1364}}, {4, {1365}}}}),
        attributeRow(attr::markerAtOrigin, "AssemblyStyleMarkerAtAssemblyOrigin", {1039}, {}, style, defaultStyles,
                     ofMarkers),
        attributeRow(attr::markerAtMainBaseline, "AssemblyStyleMarkerAtMainBaseline", {1041}, {}, style, defaultStyles,
                     ofMarkers),
        attributeRow(attr::markerAtMainBaselineOrigin, "AssemblyStyleMarkerAtMainBaselineOrigin", {1042}, {}, style,
                     defaultStyles, ofMarkers),
        attributeRow(attr::markerAtOffsetBaseline, "AssemblyStyleMarkerAtOffsetBaseline", {1043}, {}, style,
                     defaultStyles, ofMarkers),
        attributeRow(attr::markerAtOffsetBaselineOrigin, "AssemblyStyleMarkerAtOffsetBaselineOrigin", {1044}, {}, style,
                     defaultStyles, ofMarkers),
    };
}
const RvcAttributeInitializer initializer("RvcRoadway130", definitions());

} // namespace

// The number is signed, so negative values are tested as well. Names exist for 0 to 4; -1 or 5
// gives an empty string.
std::string RvcDbAssemblyStyle::displayComponentName(int component) const {
    constexpr ResourceText names[] = {{1371}, {1372}, {1373}, {1374}, {1375}};
    return component >= 0 && component < std::ssize(names) ? resourceText(names[component]) : std::string();
}

// Takes an unsigned number, so a negative one converted to it becomes huge and ends up as null,
// like any other number past the last marker.
CxDbObjectId RvcDbAssemblyStyle::markerStyle(size_t component) const {
    return component < markers.size() ? valueOf(*this, markers[component], CxDbObjectId()) : CxDbObjectId();
}

std::vector<RvcDbAssemblyStyle::Component> RvcDbAssemblyStyle::getDisplayComponents(int view) const {
    CxDbObjectIdArray owned;
    // Null ids are added as well, so that the position in the list stays the component number.
    for (size_t component = 0; component < markers.size(); ++component)
        owned.push_back(markerStyle(component));
    return componentsOf(owned, view);
}

bool RvcDbAssemblyStyle::createMarkerStyle(uint32_t attributeId, CxDbObjectId from) {
    return RvcDbMarkerStyle::createFor(*this, attributeId, from, [&](RvcDbMarkerStyle& marker) {
        marker.addDisplayComponent(0, StyleView::plan).colour = 6;
        // Only the two markers for baselines get a size here; those at the three origins keep what
        // they have.
        const bool isLine = attributeId == attr::markerAtMainBaseline || attributeId == attr::markerAtOffsetBaseline;
        if (isLine) setValue(marker, attr::markerSize, plotSize(database(), 30, 1.2)); // sticks out of a pavement
    });
}

void RvcDbAssemblyStyle::listAttributeIds(std::vector<uint32_t>& ids) const {
    RvcRoadwayStyle::listAttributeIds(ids);
    ids.push_back(attr::markerComponent);
    ids.insert(ids.end(), markers.begin(), markers.end());
}

// Made without a pattern, so each marker style begins with defaults and not as a copy.
void RvcDbAssemblyStyle::initStyleDefaults() {
    RvcRoadwayStyle::initStyleDefaults();
    for (const uint32_t id : markers)
        createMarkerStyle(id);
}

void RvcDbAssemblyStyle::duplicateComponents() {
    setAttribute(RvcAttribute(attr::markerComponent)); // a panel chose it for the other style
    // The attribute still names the marker style it held before this call. That id is read first
    // and serves as the pattern for the new one.
    for (const uint32_t id : markers)
        createMarkerStyle(id, valueOf(*this, id, CxDbObjectId()));
}

void RvcDbAssemblyStyle::auditAttribute(const RvcAttribute& attribute, ReferenceAudit& audit) {
    const uint32_t id = attribute.id();
    // The other attributes of this style hold no marker style, so there is nothing to check
    // against that class.
    if (std::ranges::find(markers, id) == markers.end()) return;
    // A missing value is checked as a null id. The function passed along is the repair: it makes a
    // new marker style with defaults, which changes this style and so needs it open for writing.
    audit.check(attribute.get<CxDbObjectId>().value_or(CxDbObjectId()), desc<RvcDbMarkerStyle>(), [&] {
        assertWriteEnabled();
        return createMarkerStyle(id);
    });
}
