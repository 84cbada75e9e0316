/*
 * Describes the module's runtime classes to the framework as one constant table. Small constexpr
 * helpers build the rows: one for classes whose objects are stored in drawings, one for classes
 * that are not, and two that change a single field of a finished row. A row joins the class name,
 * the parent's name and a factory, and for stored classes also the name in drawings, a drawing
 * version, the operations allowed without the module, and the numbers of its texts. Everything is
 * computed at compile time, so the table needs no setup before roadwayClasses() hands it out.
 */
#include "roadway/module/class_table.h"

#include "roadway/assembly/assembly.h"
#include "roadway/assembly/assembly_drawing.h"
#include "roadway/assembly/assembly_style.h"
#include "roadway/corridor/display/automatic_line_drawing.h"
#include "roadway/corridor/display/corridor_drawing.h"
#include "roadway/corridor/features/automatic_feature_line.h"
#include "roadway/corridor/model/corridor.h"
#include "roadway/intersection/actions.h"
#include "roadway/intersection/intersection.h"
#include "roadway/intersection/intersection_style.h"
#include "roadway/intersection/location_label.h"
#include "roadway/quantities/criteria.h"
#include "roadway/rehab/warning_marker.h"
#include "roadway/roadwaystate/roadway_state.h"
#include "roadway/sectioncorridor/point_labeling.h"
#include "roadway/sectioncorridor/section_drawing.h"
#include "roadway/sectioneditor/corridor_section_drawing.h"
#include "roadway/sectioneditor/editor_data.h"
#include "roadway/sectioneditor/grid/grid.h"
#include "roadway/sectioneditor/station_slider.h"
#include "roadway/sectioneditor/viewport_config.h"
#include "roadway/solids/solid_manager.h"
#include "roadway/styles/code_set_style.h"
#include "roadway/styles/element_styles.h"
#include "roadway/subassembly/subassembly.h"
#include "roadway/subassembly/subassembly_drawing.h"

namespace {

using Factory = decltype(ClassRecord::create);

/// The factory of classes that nobody makes by name: the module has their one object, or they stand for a protocol.
constexpr Factory noFactory = nullptr;

// What users may still do with an object when the module is missing. Drawings keep these numbers; their bits 2, 1024
// and 2048 mean nothing here.
constexpr uint32_t properties =
    proxyColor | proxyLayer | proxyLinetype | proxyLinetypeScale | proxyVisibility | proxyLineweight | proxyPlotStyle;
// Allows nothing while the module is missing. The grid of the section editor has it, and so do the
// display representations, except those of section corridors and of the station slider, which take
// ofStyles.
constexpr uint32_t none = 0;
// Erasing is 1 and cloning 128, together 129. No property bit is set. Beside the styles, the
// viewport configuration, the quantity criteria, the two action bodies of intersections and two
// display representations use this mask.
constexpr uint32_t ofStyles = proxyErase | proxyCloning;
// The seven property flags are 4, 8, 16, 32, 64, 256 and 512, together 892; with 1 for erasing
// that makes 893. The cloning bit, 128, is not among them, unlike in ofStyles.
constexpr uint32_t ofEntities = proxyErase | properties;
// 892 for the properties and 1024 make 1916. The number is even, so the bit for erasing is not
// set. It serves the two rows that derive straight from CxDbObject: joined feature lines and the
// solid manager.
constexpr uint32_t ofRecords = properties | 1024;
// Erasing, cloning and the properties give 1 + 128 + 892 = 1021; with 2 and 2048 that makes 3071.
// The bit 1024 stays out. Only RvcCSVEditorData uses this mask.
constexpr uint32_t ofEditorData = proxyErase | proxyCloning | properties | 2 | 2048;
// Ties the masks to the numbers that drawings keep. If a flag of the platform changed its value,
// or someone added a flag to a group, the build would stop here instead of writing other numbers
// into drawings from then on.
static_assert(ofStyles == 129 && ofEntities == 893 && ofRecords == 1916 && ofEditorData == 3071);

/// A class whose objects stand in drawings, there under `storedName`. The texts are its display name and description.
constexpr ClassRecord stored(std::string_view name, std::string_view parent, std::string_view storedName,
                             uint32_t allowed, Factory create, int32_t displayName = -1, int32_t description = -1) {
    // The values go into ClassRecord by position, so their order must follow that of its members.
    // 25 is the drawing version unless since26() replaces it. The row of RvcDbSubassembly, for
    // instance, becomes version 25, mask 893, display name 1436 and description 1035. A text that
    // a row leaves out gets the number -1, as the description of RvcDbViewSubassembly does.
    return {name, parent, storedName, 25, allowed, create, {displayName}, {description}};
}
// Wraps a finished row of stored() and raises its drawing version from 25 to 26, leaving the other
// fields as they are. The record comes in by value, so the change is made to a copy, which can
// still be computed at compile time. The section point labels, the station slider and the display
// representations of both use it.
constexpr ClassRecord since26(ClassRecord record) {
    record.drawingVersion = 26;
    return record;
}
// Lets the display name come from the texts "RvcLand130", while the description keeps the module
// that ClassRecord gives it. The three display representations of automatic feature lines need
// this: their numbers 1355, 1356 and 1357 are to be looked up there. RvcRoadwayApp::onLoad()
// refuses to load the module when those texts are missing.
constexpr ClassRecord namedByLand(ClassRecord record) {
    record.displayName.module = "RvcLand130";
    return record;
}
/// A class whose objects are never stored by themselves.
constexpr ClassRecord internal(std::string_view name, std::string_view parent, Factory create) {
    // Only the name and the parent are given by position. The stored name, version, mask and texts
    // keep the defaults of ClassRecord, and the factory is then set by its member name, since it
    // stands behind fields that are skipped here. With noFactory it stays null.
    ClassRecord record{name, parent};
    record.create = create;
    return record;
}

// Where a parent is itself in the table, its row stands before those of its children:
// RvcDbIntersectionBase before RvcDbIntersection, RvcDbViewCorridor before
// RvcDbViewCorridorSection. Parents are given as text, so the compiler does not notice a misspelt
// one, though it does check the class in make<>. Stored names tie objects in existing drawings to
// their class and must not change. A class often brings several rows: RvcDbSubassembly is stored,
// RvcImpSubassembly is internal, and its display representation and that one's data follow in the
// same way.
constexpr ClassRecord table[] = {
    // Frame
    internal("RvcRoadwayApp", "RvcAppDbx", noFactory),
    internal("RvcRoadwayEventReactor", "CxRxEventReactor", noFactory),
    internal("RvcRoadwayServices", "CxRxService", noFactory),
    // Subassemblies
    stored("RvcDbSubassembly", "RvcDbGeo", "RVC_SUBASSEMBLY", ofEntities, make<RvcDbSubassembly>, 1436, 1035),
    internal("RvcImpSubassembly", "RvcImpGeo", make<RvcImpSubassembly>),
    stored("RvcDbSubAssemblyStyle", "RvcDbStyle", "RVC_SUBASSEMBLY_STYLE", ofStyles, make<RvcDbSubAssemblyStyle>, 1437,
           1036),
    stored("RvcDbViewSubassembly", "RvcDbDispRep", "RVC_DISP_REP_SUBASSEMBLY", none, make<RvcDbViewSubassembly>, 1438),
    internal("RvcDispRepTDataSubassembly", "TesDispRepTData", make<RvcDispRepTDataSubassembly>),
    // Roadway state
    stored("RvcDbRoadwayState", "RvcDbRuntimeState", "RVC_ROADWAYSTATE", ofEntities, make<RvcDbRoadwayState>, 1434,
           1022),
    internal("RvcImpRoadwayState", "RvcImpRuntimeState", make<RvcImpRoadwayState>),
    // Assemblies
    stored("RvcDbAssembly", "RvcDbGeo", "RVC_ASSEMBLY", ofEntities, make<RvcDbAssembly>, 1419, 1020),
    internal("RvcImpAssembly", "RvcImpGeo", make<RvcImpAssembly>),
    stored("RvcDbAssemblyStyle", "RvcDbStyle", "RVC_ASSEMBLY_STYLE", ofStyles, make<RvcDbAssemblyStyle>, 1420, 1021),
    stored("RvcDbViewAssembly", "RvcDbDispRep", "RVC_DISP_REP_ASSEMBLY", none, make<RvcDbViewAssembly>, 1421),
    internal("RvcDispRepTDataAssembly", "TesDispRepTData", make<RvcDispRepTDataAssembly>),
    // Corridors
    stored("RvcDbCorridor", "RvcDbEntity", "RVC_CORRIDOR", ofEntities, make<RvcDbCorridor>, 1422, 1022),
    internal("RvcImpCorridor", "RvcImpEnt", make<RvcImpCorridor>),
    stored("RvcDbCorridorStyle", "RvcDbStyle", "RVC_CORRIDOR_STYLE", ofStyles, make<RvcDbCorridorStyle>, 1423, 1024),
    stored("RvcDbViewCorridor", "RvcDbDispRep", "RVC_DISP_REP_CORRIDOR", none, make<RvcDbViewCorridor>, 1424),
    internal("RvcDispRepTDataCorridor", "TesDispRepTData", make<RvcDispRepTDataCorridor>),
    stored("RvcDbRoadwayLinkStyle", "RvcDbStyle", "RVC_ROADWAYLINK_STYLE", ofStyles, make<RvcDbRoadwayLinkStyle>, 1432,
           1032),
    stored("RvcDbRoadwayShapeStyle", "RvcDbStyle", "RVC_ROADWAYSHAPE_STYLE", ofStyles, make<RvcDbRoadwayShapeStyle>,
           1433, 1033),
    stored("RvcDbRoadwayStyleSet", "RvcDbStyle", "RVC_ROADWAY_STYLE_SET", ofStyles, make<RvcDbRoadwayStyleSet>, 1435,
           1034),
    // Feature lines of corridors
    stored("RvcDbAutoCorridorFeatureLine", "RvcDbFeatureLine", "RVC_AUTO_CORRIDOR_FEATURE_LINE", ofEntities,
           make<RvcDbAutoCorridorFeatureLine>, 1351, 1023),
    internal("RvcImpAutoCorridorFeatureLine", "RvcImpFeatureLine", make<RvcImpAutoCorridorFeatureLine>),
    namedByLand(stored("RvcDbDispRepAutoCorridorFeatureLine", "RvcDbDispRep", "RVC_DISP_REP_AUTO_CORRIDOR_FEATURE_LINE",
                       none, make<RvcDbDispRepAutoCorridorFeatureLine>, 1355)),
    internal("RvcDispRepTDataAutoCorridorFeatureLine", "TesDispRepTData", make<RvcDispRepTDataAutoCorridorFeatureLine>),
    namedByLand(stored("RvcDbDispRepAutoCorridorFeatureLineProfile", "RvcDbDispRep",
                       "RVC_DISP_REP_AUTO_CORRIDOR_FEATURE_LINE_PROFILE", none,
                       make<RvcDbDispRepAutoCorridorFeatureLineProfile>, 1356)),
    internal("RvcDispRepTDataAutoCorridorFeatureLineProfile", "TesDispRepTData",
             make<RvcDispRepTDataAutoCorridorFeatureLineProfile>),
    namedByLand(stored("RvcDbDispRepAutoCorridorFeatureLineSection", "RvcDbDispRep",
                       "RVC_DISP_REP_AUTO_CORRIDOR_FEATURE_LINE_SECTION", none,
                       make<RvcDbDispRepAutoCorridorFeatureLineSection>, 1357)),
    internal("RvcDispRepTDataAutoCorridorFeatureLineSection", "TesDispRepTData",
             make<RvcDispRepTDataAutoCorridorFeatureLineSection>),
    stored("RvcDbJoinedFeatureLine", "CxDbObject", "RVC_JOINED_FEATURE_LINE", ofRecords, make<RvcDbJoinedFeatureLine>),
    // Section corridors
    stored("RvcDbSectionCorridor", "RvcDbSection", "RVC_SECTION_CORRIDOR", ofEntities, make<RvcDbSectionCorridor>, 1352,
           1025),
    internal("RvcImpSectionCorridor", "RvcImpSection", make<RvcImpSectionCorridor>),
    stored("RvcDbDispRepSectionCorridor", "RvcDbDispRep", "RVC_DISP_REP_SECTION_CORRIDOR", ofStyles,
           make<RvcDbDispRepSectionCorridor>, 1359),
    internal("RvcDispRepTDataSectionCorridor", "TesDispRepTData", make<RvcDispRepTDataSectionCorridor>),
    since26(stored("RvcDbSectionCorridorPointLabeling", "RvcDbSectionLabeling",
                   "RVC_SECTION_CORRIDOR_POINT_LABEL_GROUP", ofEntities, make<RvcDbSectionCorridorPointLabeling>, 1676,
                   1030)),
    internal("RvcImpSectionCorridorPointLabeling", "RvcImpSectionLabeling", make<RvcImpSectionCorridorPointLabeling>),
    since26(stored("RvcDbViewSectionCorridorPointLabeling", "RvcDbViewLabeling",
                   "RVC_DISP_REP_SECTION_CORRIDOR_POINT_LABEL_GROUP", none, make<RvcDbViewSectionCorridorPointLabeling>,
                   1677)),
    // Section editor
    stored("RvcCSVEditorData", "RvcViewportEditorData", "RVC_CSV_EDITOR_DATA", ofEditorData, make<RvcCSVEditorData>),
    internal("RvcDbViewCorridorSection", "RvcDbViewCorridor", make<RvcDbViewCorridorSection>),
    internal("RvcDispRepTDataCorridorSection", "RvcDispRepTDataCorridor", make<RvcDispRepTDataCorridorSection>),
    internal("TesObjRelGraphNotificationProtocolRvcCSVEditorData", "TesObjRelGraphNotificationProtocol", noFactory),
    stored("RvcDbCSVGrid", "CxDbEntity", "RVC_CSVGRID", none, make<RvcDbCSVGrid>),
    internal("RvcBaseProtocolsRvcDbCSVGrid", "RvcBaseProtocolsCxRxObject", make<RvcBaseProtocolsRvcDbCSVGrid>),
    stored("RvcDbCSVViewportConfig", "RvcDbViewportConfig", "RVC_CSV_VIEWPORT_CONFIG", ofStyles,
           make<RvcDbCSVViewportConfig>, 1470, 1471),
    since26(stored("RvcDbCSVStationSlider", "RvcDbEntity", "RVC_CSVSTATIONSLIDER", ofEntities,
                   make<RvcDbCSVStationSlider>, 1503)),
    internal("RvcImpCSVStationSlider", "RvcImpEnt", make<RvcImpCSVStationSlider>),
    since26(stored("RvcDbDispRepCSVStationSlider", "RvcDbDispRep", "RVC_DISP_REP_CSVSTATIONSLIDER", ofStyles,
                   make<RvcDbDispRepCSVStationSlider>)),
    internal("RvcDispRepTDataCSVStationSlider", "TesDispRepTData", make<RvcDispRepTDataCSVStationSlider>),
    // Intersections
    stored("RvcDbIntersectionBase", "RvcDbEntity", "RVC_INTERSECTION_BASE", ofEntities, make<RvcDbIntersectionBase>,
           1428, 1027),
    internal("RvcImpIntersectionBase", "RvcImpEnt", make<RvcImpIntersectionBase>),
    stored("RvcDbIntersectionBaseStyle", "RvcDbStyle", "RVC_INTERSECTIONBASE_STYLE", ofStyles,
           make<RvcDbIntersectionBaseStyle>, 1430, 1028),
    stored("RvcDbDispRepIntersectionBase", "RvcDbDispRep", "RVC_DISP_REP_INTERSECTIONBASE", none,
           make<RvcDbDispRepIntersectionBase>, 1429),
    internal("RvcDispRepTDataIntersBase", "TesDispRepTData", make<RvcDispRepTDataIntersBase>),
    stored("RvcDbIntersection", "RvcDbIntersectionBase", "RVC_INTERSECTION", ofEntities, make<RvcDbIntersection>, 1425,
           1026),
    internal("RvcImpIntersection", "RvcImpIntersectionBase", make<RvcImpIntersection>),
    stored("RvcDbIntersectionStyle", "RvcDbIntersectionBaseStyle", "RVC_INTERSECTION_STYLE", ofStyles,
           make<RvcDbIntersectionStyle>, 1431, 1029),
    stored("RvcDbDispRepIntersection", "RvcDbDispRep", "RVC_DISP_REP_INTERSECTION", none,
           make<RvcDbDispRepIntersection>, 1426),
    internal("RvcDispRepTDataIntersection", "RvcDispRepTDataIntersBase", make<RvcDispRepTDataIntersection>),
    stored("RvcDbIntersectionLocationLabel", "RvcDbFeatureLabel", "RVC_INTERSECTION_LOCATION_LABEL", ofEntities,
           make<RvcDbIntersectionLocationLabel>, 1427, 1030),
    internal("RvcImpIntersectionLocationLabel", "RvcImpFeatureLabel", make<RvcImpIntersectionLocationLabel>),
    stored("RvcDbViewIntersectionLocationLabel", "RvcDbViewLabeling", "RVC_DISP_REP_INTERSECTION_LOCATION_LABELING",
           none, make<RvcDbViewIntersectionLocationLabel>, 1425),
    internal("RvcBaseProtocolsRvcDbIntersectionLocationLabeling", "RvcBaseProtocolsRvcDbLabeling",
             make<RvcBaseProtocolsRvcDbIntersectionLocationLabeling>),
    stored("RvcDbAssocIntersection", "RvcDbAssocActionBody", "RVC_ASSOC_INTERSECTION_ACTION_BODY", ofStyles,
           make<RvcDbAssocIntersection>),
    stored("RvcDbAssocIxCorridor", "RvcDbAssocActionBody", "RVC_ASSOC_INTERSECTIONCORRIDOR_ACTION_BODY", ofStyles,
           make<RvcDbAssocIxCorridor>),
    // Solids
    stored("RvcDbCorridorSolidMgr", "CxDbObject", "RVC_CORRIDOR_SOLID", ofRecords, make<RvcDbCorridorSolidMgr>),
    internal("TesObjRelGraphNotificationProtocolRvcDbCorridorSolidMgr", "TesObjRelGraphNotificationProtocol",
             noFactory),
    // Quantities
    stored("RvcDbQuantityTakeoffCriteria", "RvcDbStyle", "RVC_QUANTITY_TAKEOFF_CRITERIA", ofStyles,
           make<RvcDbQuantityTakeoffCriteria>, 1360, 1031),
    // Rehabilitation
    stored("RvcDbRehabWarningMarker", "RvcDbEntity", "RVC_GENERAL_REHAB_WARNING_MARKER", ofEntities,
           make<RvcDbRehabWarningMarker>),
    stored("RvcDbDispRepRehabWarningMarker", "RvcDbDispRep", "RVC_DISP_REP_REHAB_WARNING_MARKER", none,
           make<RvcDbDispRepRehabWarningMarker>),
    stored("RvcDbRehabNoteLabel", "RvcDbNoteLabel", "RVC_GENERAL_REHAB_NOTE_LABEL", ofEntities,
           make<RvcDbRehabNoteLabel>),
    internal("RvcImpRehabNoteLabel", "RvcImpNoteLabel", make<RvcImpRehabNoteLabel>),
    stored("RvcDbViewRehabNoteLabel", "RvcDbViewLabeling", "RVC_DISP_REP_REHAB_NOTE_LABEL", none,
           make<RvcDbViewRehabNoteLabel>),
};

} // namespace

// The table lives as long as the module, so the span may be kept that long. Its length comes from
// the array itself, and a new row needs no count to be changed.
std::span<const ClassRecord> roadwayClasses() { return table; }
