#include "sample/look.h"

#include "platform/base/attribute_ids.h"
#include "platform/base/settings.h"
#include "platform/host/db/database.h"
#include "platform/host/db/tables.h"
#include "platform/surface/surface_entity.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/styles/style_classes.h"
#include "sample/corridor.h"

namespace {

struct Look {
    std::string_view code;
    uint32_t colour;
    std::string_view material = {}; // of layers
};
constexpr Look areas[] = {{"SubBase", 0x664D33},  {"Pave", 0x5C5C5C},  {"Curb", 0xADADAD},
                          {"Sidewalk", 0x858585}, {"Ditch", 0x336633}, {"Slope_Link", 0x4D6633}};
constexpr Look layers[] = {{"Pave1", 0x333333, "Asphalt, surface course"},
                           {"Pave2", 0x5C5C5C, "Asphalt, binder course"},
                           {"Base", 0x997A4D, "Crushed stone"},
                           {"SubBase", 0x664D33, "Gravel"},
                           {"Curb", 0xADADAD, "Concrete"},
                           {"Sidewalk", 0x858585, "Paving stones"}};
constexpr Look lines[] = {{"ETW", 0xFFFFFF},           {"EPS", 0xADADAD},
                          {"Hinge", 0x858585},         {"Ditch_In", 0x858585},
                          {"Ditch_Out", 0x858585},     {"Back_Curb", 0x858585},
                          {"Sidewalk_Out", 0x858585},  {"Daylight_Cut", 0xE8604C},
                          {"Daylight_Fill", 0x7FE07F}, {"Flowline_Gutter", 0x6FB8E8}};
constexpr uint32_t crossSections = 0x858585, contours = 0x664D33;

void setColour(CxDbObjectId style, int component, uint32_t colour) {
    const auto nearest = static_cast<uint16_t>(CxCmColor::rgb(colour).colorIndex());
    const auto opened = open<RvcDbStyle>(style, Access::write);
    opened->assertWriteEnabled();
    for (const int view : {StyleView::plan, StyleView::model})
        opened->addDisplayComponent(component, view).colour = nearest;
}

CxDbObjectId addMaterial(CxDbDatabase& drawing, const Look& look) {
    auto material = std::make_unique<CxDbMaterial>();
    material->colour = CxCmColor::rgb(look.colour);
    return open<ObjectDictionary>(drawing.materials(), Access::write)->set(look.code, std::move(material))->objectId();
}

void hide(CxDbObjectId style, std::initializer_list<int> views) {
    const auto opened = open<RvcDbStyle>(style, Access::write);
    opened->assertWriteEnabled();
    for (const int view : views)
        opened->addDisplayComponent(0, view).visible = false;
}

} // namespace

void styleSample(CxDbDatabase& drawing, const SampleCorridor& sample) {
    setColour(defaultStyle(styles::link, &drawing, true), 0, crossSections);
    const CxDbObjectId ground = findStyle(styles::surface, "Ground", &drawing, true);
    open<RvcDbSurfaceTin>(sample.road.ground, Access::write)->setStyleId(ground);
    setColour(ground, 0, contours);
    hide(ground, {StyleView::model});
    // What its surfaces show the corridor shows too
    hide(defaultStyle(styles::surface, &drawing, true), {StyleView::plan, StyleView::model});

    const auto corridor = open<RvcDbCorridor>(sample.corridor, Access::read);
    RvcRoadwayStyleSetData& codes = open<RvcDbRoadwayStyleSet>(corridor->codeSetStyleId(), Access::write)->editStyles();
    for (const Look& area : areas) {
        RvcCodeStyleEntry entry = codes.of(ElementKind::link).unmatched;
        entry.areaStyleId = findStyle(styles::shape, area.code, &drawing, true);
        entry.areaMaterialId = addMaterial(drawing, area);
        setColour(entry.areaStyleId, RvcDbRoadwayShapeStyle::fill, area.colour);
        codes.of(ElementKind::link).add(area.code, entry);
    }
    for (const Look& layer : layers) {
        RvcCodeStyleEntry entry = codes.of(ElementKind::shape).unmatched;
        entry.styleId = findStyle(styles::shape, layer.code, &drawing, true);
        entry.extraText = layer.material;
        setColour(entry.styleId, RvcDbRoadwayShapeStyle::fill, layer.colour);
        codes.of(ElementKind::shape).add(layer.code, entry);
    }
    const auto points = open<RvcDbStyle>(codes.of(ElementKind::point).unmatched.styleId, Access::write);
    setValue(*points, attr::markerSize, 0.1);
    for (const Look& line : lines) {
        RvcCodeStyleEntry entry = codes.of(ElementKind::point).unmatched;
        entry.featureLineStyleId = findStyle(styles::featureLine, line.code, &drawing, true);
        setColour(entry.featureLineStyleId, 0, line.colour);
        codes.of(ElementKind::point).add(line.code, entry);
    }
    // Most others lie below the road
    const CxDbObjectId notShown = findStyle(styles::featureLine, "Not shown", &drawing, true);
    hide(notShown, {StyleView::plan, StyleView::model});
    open<RvcDbSettings>(commandSettings(&drawing, corridorSettings), Access::write)
        ->setAttribute(RvcAttribute(attr::featureLineStyle, notShown));
}
