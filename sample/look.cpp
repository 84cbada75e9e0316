/*
 * Turns tables of codes, colours and materials into the styles with which the sample road is
 * drawn. styleSample makes these styles, gives them colours and labels and enters them in the code
 * set of the corridor, where a code then finds its look. addSheetCodes derives a second set for
 * sheets: it copies a given one and exchanges the label styles that are there, so it belongs after
 * styleSample. addSheetLegend reads the same table of layers as styleSample, which keeps the
 * legend in step with the sections.
 */
#include "sample/look.h"

#include "platform/attributes/attribute_ids.h"
#include "platform/host/db/database.h"
#include "platform/host/db/polyline.h"
#include "platform/host/db/tables.h"
#include "platform/host/db/text.h"
#include "platform/labels/label_style.h"
#include "platform/settings/layers.h"
#include "platform/settings/name_templates.h"
#include "platform/settings/settings.h"
#include "platform/settings/units.h"
#include "platform/surfaces/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/quantities/criteria.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/styles/style_classes.h"
#include "roadway/subassembly/attribute_ids.h"
#include "sample/corridor.h"

#include <algorithm>
#include <numbers>

namespace {

// One row of the tables below. The code is the key of an entry in the code set and also the name
// of the style made for it. The colour holds red, green and blue with eight bits each, so 0x336633
// is a dark green.
struct Look {
    std::string_view code;
    uint32_t colour;
    // Set for layers
    std::string_view material = {};
    // A colour index, unlike the colour above; it goes to the section view and to the legend as it
    // is.
    uint16_t onPaper = 0; // pale, for there are words on it
};
// Codes of links, whose areas get a fill and a material. SubBase, Curb and Sidewalk are in the
// table of layers too, and both loops of styleSample look up the shape style by its code. Their
// colours have to agree in both tables, since the loop over layers runs later and would win.
constexpr Look areas[] = {{"SubBase", 0x664D33},  {"Pave", 0x5C5C5C},  {"Curb", 0xADADAD},
                          {"Sidewalk", 0x858585}, {"Ditch", 0x336633}, {"Slope_Link", 0x4D6633}};
// The legend shows the layers in this order. The material serves as text for labels, legend and
// reports, and countLayers tells materials apart by it: of two layers with the same words only the
// first would be counted.
constexpr Look layers[] = {{"Pave1", 0x333333, "Asphalt, surface course", 253},
                           {"Pave2", 0x5C5C5C, "Asphalt, binder course", 254},
                           {"Base", 0x997A4D, "Crushed stone", 31},
                           {"SubBase", 0x664D33, "Gravel", 33},
                           {"Curb", 0xADADAD, "Concrete", 143},
                           {"Sidewalk", 0x858585, "Paving stones", 11}};
// Codes of points that get a feature line style of their own. A code that is missing here gets no
// entry from styleSample.
constexpr Look lines[] = {{"ETW", 0xFFFFFF},           {"EPS", 0xADADAD},
                          {"Hinge", 0x858585},         {"Ditch_In", 0x858585},
                          {"Ditch_Out", 0x858585},     {"Back_Curb", 0x858585},
                          {"Sidewalk_Out", 0x858585},  {"Daylight_Cut", 0xE8604C},
                          {"Daylight_Fill", 0x7FE07F}, {"Flowline_Gutter", 0x6FB8E8}};
constexpr uint32_t crossSections = 0x858585, contours = 0x664D33;
// Shared by the section style and the legend, so that the ground has one colour in both.
constexpr uint16_t groundOnPaper = 34;

// What labels name: where the road changes, without those that stand too close to each other
constexpr std::string_view labelledPoints[] = {"ETW", "EPS", "Hinge", "Sidewalk_Out", "Daylight_Cut", "Daylight_Fill"};
// A name has an effect here only if it is also a code in the table of areas, for styleSample goes
// through that table and merely looks up here whether a label is due. The same holds for the
// shapes below and the table of layers.
constexpr std::string_view labelledLinks[] = {"Pave", "Sidewalk", "Slope_Link"};
constexpr std::string_view labelledShapes[] = {"Base", "SubBase"};

/// The text of a label style; the default one has a single text.
LabelComponent& textOf(RvcDbLabelStyle& style) { return *style.editComponent(style.componentNames().front()); }

/// Makes labels that stand below the cross-section, at the end of a line: slopes stand above it.
CxDbObjectId pointLabelStyle(CxDbDatabase& drawing) {
    const CxDbObjectId id = findStyle(styles::label(attr::pointLabel), "Below the section", &drawing, true);
    const auto style = open<RvcDbLabelStyle>(id, Access::write);
    const std::string text = style->componentNames().front();
    LabelComponent leader(LabelComponent::line, "Leader");
    leader.set({attr::lineLength, 1.0});
    // Angles are in radians, and a negative quarter turn points straight down.
    leader.set({attr::lineAngle, -std::numbers::pi / 2});
    style->addComponent(leader, attr::labelAnchor);
    style->attach(text, attr::linkEnd, "Leader");
    constexpr int32_t above = 1; // the middle of its upper edge lies at the line
    textOf(*style).set({attr::textPlace, above});
    // Negative is downwards. The upper edge is what gets placed, so the text begins 0.25 below the
    // end of the leader, which is 1.25 below the point.
    textOf(*style).set({attr::textDistance, -0.25});
    textOf(*style).set({attr::textHeight, 0.2});
    textOf(*style).set({attr::labelContents, fieldText(attr::pointOffset) + "\n" + fieldText(attr::pointElevation)});
    return id;
}

/// Makes labels with a line from the point to the lower edge of the view; offset and elevation stand beside it.
CxDbObjectId sheetLabelStyle(CxDbDatabase& drawing) {
    const CxDbObjectId id = findStyle(styles::label(attr::pointLabel), "At the edge of the view", &drawing, true);
    const auto style = open<RvcDbLabelStyle>(id, Access::write);
    const std::string offset = style->componentNames().front(), elevation = "Elevation", leader = "Leader";
    LabelComponent line(LabelComponent::line, leader), text(LabelComponent::text, elevation);
    line.set({attr::lineAnchor, int32_t(attr::pointBottom)});
    line.set({attr::lineLength, 2.0}); // where there is no view
    line.set({attr::lineAngle, -std::numbers::pi / 2});
    style->addComponent(line, attr::labelAnchor);
    style->addComponent(text, attr::labelAnchor);
    constexpr int32_t upperLeft = 0, lowerLeft = 6; // of the text, at the end of the line
    // Turns a text by a quarter so that it reads upwards; what was above it now lies to its left.
    // The offset has its lower edge at the line and a distance of 0.05, so it stands to the left
    // of the leader. The elevation has its upper edge there and a distance of -0.05, so it stands
    // to the right.
    const auto stand = [&](const std::string& name, int32_t place, double aside, uint32_t value) {
        LabelComponent& upright = *style->editComponent(name);
        upright.set({attr::lineAngle, std::numbers::pi / 2});
        upright.set({attr::textPlace, place});
        upright.set({attr::textDistance, aside});
        upright.set({attr::textGap, 0.05});
        upright.set({attr::textHeight, 0.16});
        upright.set({attr::labelContents, fieldText(value)});
        style->attach(name, attr::linkEnd, leader);
    };
    stand(offset, lowerLeft, 0.05, attr::pointOffset);
    stand(elevation, upperLeft, -0.05, attr::pointElevation);
    return id;
}

/// Makes labels that are small enough for layers of a pavement.
CxDbObjectId shapeLabelStyle(CxDbDatabase& drawing) {
    const CxDbObjectId id = findStyle(styles::label(attr::shapeLabel), "In the layer", &drawing, true);
    LabelComponent& text = textOf(*open<RvcDbLabelStyle>(id, Access::write));
    text.set({attr::textHeight, 0.12});
    text.set({attr::labelContents, fieldText(attr::shapeCodeDescription)});
    return id;
}

// Gives a component the same colour in plan, model and section. Display styles take an index, so
// the exact colour is lost here. A separate look for sections has to be set after this call, or it
// would be overwritten.
void setColour(CxDbObjectId style, int component, uint32_t colour) {
    const auto nearest = static_cast<uint16_t>(CxCmColor::rgb(colour).colorIndex());
    const auto opened = open<RvcDbStyle>(style, Access::write);
    opened->assertWriteEnabled();
    for (const int view : {StyleView::plan, StyleView::model, StyleView::section})
        opened->addDisplayComponent(component, view).colour = nearest;
}

// Keeps the full colour, where setColour reduces it to an index. The id is taken from the stored
// object, because the pointer here is empty once it has been moved.
CxDbObjectId addMaterial(CxDbDatabase& drawing, const Look& look) {
    auto material = std::make_unique<CxDbMaterial>();
    material->colour = CxCmColor::rgb(look.colour);
    return open<ObjectDictionary>(drawing.materials(), Access::write)->set(look.code, std::move(material))->objectId();
}

// Switches off component 0 only; other components of the style stay as they are.
void hide(CxDbObjectId style, std::initializer_list<int> views) {
    const auto opened = open<RvcDbStyle>(style, Access::write);
    opened->assertWriteEnabled();
    for (const int view : views)
        opened->addDisplayComponent(0, view).visible = false;
}

/// Lets reports say how much each layer takes, beside the earthworks.
void countLayers(CxDbDatabase& drawing) {
    using Data = RvcDbQuantityTakeoffCriteriaData;
    // These criteria belong to the drawing and not to one road, so a second call meets the
    // materials of the first.
    const CxDbObjectId criteria = RvcDbQuantityTakeoffCriteria::getDefaultCriteriaId(&drawing, true);
    Data& data = open<RvcDbQuantityTakeoffCriteria>(criteria, Access::write)->editData();
    for (const Look& layer : layers) {
        const auto isKnown = [&](const auto& material) { return material.name == layer.material; };
        if (std::ranges::any_of(data.materials, isKnown)) continue; // there is another sample road
        Data::MATERIAL_CRITERIA& material = data.materials.emplace_back();
        material.name = layer.material;
        material.kind = Data::structure;
        // Shapes with the code of the layer add to its material: those with Pave1, for instance,
        // count as the asphalt of the surface course.
        material.shapes = {{std::string(layer.code), Data::added}};
    }
}

/// Sets the look of a line on the sheet of cross-sections.
void setSectionLook(CxDbObjectId style, int component, uint16_t colour, int32_t lineweight) {
    const auto opened = open<RvcDbStyle>(style, Access::write);
    opened->assertWriteEnabled();
    DisplayStyle& line = opened->addDisplayComponent(component, StyleView::section);
    line.colour = colour;
    line.lineweight = lineweight;
}

} // namespace

// The order matters in several places: general colours come before the looks for sections that
// replace them, and label styles exist before the entries that refer to them. The sample needs
// both its corridor and its ground, since both are opened here.
void styleSample(CxDbDatabase& drawing, const SampleCorridor& sample) {
    setColour(defaultStyle(styles::link, &drawing, true), 0, crossSections);
    setSectionLook(defaultStyle(styles::link, &drawing, true), 0, 7, 25);
    setSectionLook(defaultStyle(styles::section, &drawing, true), 0, groundOnPaper, 35);
    // The ground needs a style of its own, because the default one is hidden below for the
    // surfaces of the corridor.
    const CxDbObjectId ground = findStyle(styles::surface, "Ground", &drawing, true);
    open<RvcDbSurfaceTin>(sample.road.ground, Access::write)->setStyleId(ground);
    setColour(ground, 0, contours);
    hide(ground, {StyleView::model});
    // The corridor shows what its surfaces show
    hide(defaultStyle(styles::surface, &drawing, true), {StyleView::plan, StyleView::model});

    const CxDbObjectId pointLabels = pointLabelStyle(drawing), shapeLabels = shapeLabelStyle(drawing);
    // Only the id of the code set is needed from the corridor. The changes go into that set, so
    // they also show in other corridors that use it.
    const auto corridor = open<RvcDbCorridor>(sample.corridor, Access::read);
    RvcRoadwayStyleSetData& codes = open<RvcDbRoadwayStyleSet>(corridor->codeSetStyleId(), Access::write)->editStyles();
    for (const Look& area : areas) {
        // Starts as a copy of the entry for codes without a match, so whatever is not set below
        // looks as it does for them.
        RvcCodeStyleEntry entry = codes.of(ElementKind::link).unmatched;
        entry.areaStyleId = findStyle(styles::shape, area.code, &drawing, true);
        entry.areaMaterialId = addMaterial(drawing, area);
        setColour(entry.areaStyleId, RvcDbRoadwayShapeStyle::fill, area.colour);
        if (std::ranges::count(labelledLinks, area.code))
            entry.labelStyleId = defaultStyle(styles::label(attr::linkLabel), &drawing, true);
        codes.of(ElementKind::link).add(area.code, entry);
    }
    for (const Look& layer : layers) {
        RvcCodeStyleEntry entry = codes.of(ElementKind::shape).unmatched;
        entry.styleId = findStyle(styles::shape, layer.code, &drawing, true);
        // The label for shapes prints the description of the code, so this is what puts the name
        // of the material into the layer.
        entry.description = entry.extraText = layer.material;
        setColour(entry.styleId, RvcDbRoadwayShapeStyle::fill, layer.colour);
        // Replaces, in sections only, the colour that the line before has set; plan and model keep
        // the darker one.
        setSectionLook(entry.styleId, RvcDbRoadwayShapeStyle::fill, layer.onPaper, -1);
        setSectionLook(entry.styleId, RvcDbRoadwayShapeStyle::outline, 7, 9);
        if (std::ranges::count(labelledShapes, layer.code)) entry.labelStyleId = shapeLabels;
        codes.of(ElementKind::shape).add(layer.code, entry);
    }
    countLayers(drawing);
    const CxDbObjectId points = codes.of(ElementKind::point).unmatched.styleId;
    // Labelled points need a separate marker: the one for unmatched codes is hidden in sections
    // below, and the labelled points would vanish with it.
    const CxDbObjectId labelledPoint = findStyle(styles::marker, "Labelled", &drawing, true);
    for (const CxDbObjectId marker : {points, labelledPoint})
        setValue(*open<RvcDbStyle>(marker, Access::write), attr::markerSize, 0.1);
    hide(points, {StyleView::section});
    for (const Look& line : lines) {
        RvcCodeStyleEntry entry = codes.of(ElementKind::point).unmatched;
        entry.featureLineStyleId = findStyle(styles::featureLine, line.code, &drawing, true);
        setColour(entry.featureLineStyleId, 0, line.colour);
        // Other codes in the table, such as Back_Curb, get a coloured line but keep the marker
        // that is hidden in sections.
        if (std::ranges::count(labelledPoints, line.code)) {
            entry.styleId = labelledPoint;
            entry.labelStyleId = pointLabels;
        }
        codes.of(ElementKind::point).add(line.code, entry);
    }
    // Most other feature lines lie below the road
    const CxDbObjectId notShown = findStyle(styles::featureLine, "Not shown", &drawing, true);
    hide(notShown, {StyleView::plan, StyleView::model});
    // Makes the hidden style the one that the corridor settings name for feature lines. The codes
    // in the table of lines have their own styles by now.
    open<RvcDbSettings>(commandSettings(&drawing, corridorSettings), Access::write)
        ->setAttribute(RvcAttribute(attr::featureLineStyle, notShown));
}

void addSheetLegend(CxDbDatabase& drawing, const CxGePoint2d& upperLeft, std::string_view title) {
    const CxDbObjectId layer = provideLayer("Legend", &drawing);
    CxGePoint2d next = upperLeft;
    // Writes at the current place and does not move it; the callers do that.
    const auto write = [&](double height, std::string_view words) {
        const auto text = drawing.add(std::make_unique<CxDbMText>());
        text->contents = words;
        text->textHeight = height;
        text->attachment = 4; // the middle of its left edge
        text->location = {next.x, next.y, 0};
        text->setLayer(layer);
    };
    write(0.5, title);
    next.x += 20;
    // The scale is fixed text. Only the unit follows the drawing.
    write(0.3, std::string("Scale 1 : 100, offsets and elevations in ") + (isMetric(&drawing) ? "metres" : "feet"));
    next = upperLeft - PlanVector{0, 0.9};
    // Draws a sample of the line or fill with its words behind it and moves on to the right. One
    // entry takes 1.8 + 4.6 = 6.4, so the ground begins at 0, the first layer at 6.4 and the
    // second at 12.8.
    const auto explain = [&](uint16_t colour, double width, std::string_view words) {
        const auto sample = drawing.add(std::make_unique<CxDbPolyline>());
        // Two points make a stroke 1.5 long. Its width turns it into a thin line for the ground,
        // 0.05, or a bar for a layer, 0.4.
        sample->vertices = {{next}, {next + PlanVector{1.5, 0}}};
        sample->constantWidth = width;
        sample->setColor(CxCmColor::index(colour));
        sample->setLayer(layer);
        next.x += 1.8;
        write(0.25, words);
        next.x += 4.6;
    };
    explain(groundOnPaper, 0.05, "Ground");
    for (const Look& look : layers)
        explain(look.onPaper, 0.4, look.material);
}

CxDbObjectId hiddenSections(CxDbDatabase& drawing) {
    const CxDbObjectId id = findStyle(styles::section, "Not shown", &drawing, true);
    hide(id, {StyleView::section});
    return id;
}

// The drawing is taken from the id, so the given code set must already be in one.
CxDbObjectId addSheetCodes(CxDbObjectId codeSet) {
    CxDbDatabase& drawing = *codeSet.database();
    const CxDbObjectId id = findStyle(styles::codeSet, "Cross-sections on a sheet", &drawing, true);
    const CxDbObjectId pointLabels = sheetLabelStyle(drawing);
    RvcRoadwayStyleSetData& codes = open<RvcDbRoadwayStyleSet>(id, Access::write)->editStyles();
    // Copies the entries as a whole, so the exchange of labels below leaves the given set alone.
    // The styles themselves are shared through their ids: a new colour in one of them shows in
    // both sets.
    codes = open<RvcDbRoadwayStyleSet>(codeSet, Access::read)->styles();
    for (auto& [code, entry] : codes.of(ElementKind::point).codes)
        if (!entry.labelStyleId.isNull()) entry.labelStyleId = pointLabels;
    // These labels keep clear of the lines, which are wider on paper
    const CxDbObjectId slopes = findStyle(styles::label(attr::linkLabel), "Above the line", &drawing, true);
    textOf(*open<RvcDbLabelStyle>(slopes, Access::write)).set({attr::textDistance, 0.08});
    // An entry without a label stays without one, so the sheet labels the same links as the given
    // set.
    for (auto& [code, entry] : codes.of(ElementKind::link).codes)
        if (!entry.labelStyleId.isNull()) entry.labelStyleId = slopes;
    return id;
}
