#include "roadway/corridor/model/corridor_settings.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/settings/settings.h"
#include "roadway/common/command_group.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/section_view_settings.h"
#include "roadway/styles/attribute_ids.h"
#include "roadway/styles/style_classes.h"

#include <limits>

namespace {

// ---- What the settings are called and how they are edited

using namespace headings;
constexpr ResourceText highlight{3737}, matching{3740}, creation{3742}, cleanup{3743}, rehabilitation{4367};

AttributeDefinition definition(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                               ValueKind kind, const ResourceText& heading) {
    AttributeDefinition row{id, name};
    row.displayName = {displayName};
    row.description = {description};
    row.kind = kind;
    row.heading = heading;
    return row;
}

AttributeDefinition frequency(uint32_t id, std::string_view name, int32_t displayName, int32_t description) {
    AttributeDefinition row = definition(id, name, displayName, description, ValueKind::distance, regions);
    row.option = 1;
    row.range = {std::numeric_limits<double>::epsilon(), std::numeric_limits<double>::max()};
    return row;
}

AttributeDefinition curveChoice(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                                std::array<int32_t, 3> texts) {
    AttributeDefinition row = definition(id, name, displayName, description, ValueKind::choice, regions);
    for (int32_t value = 0; value < 3; ++value)
        row.choices.push_back({value, {texts[value]}});
    return row;
}

AttributeDefinition nameTemplate(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                                 std::string_view ofClass) {
    AttributeDefinition row = definition(id, name, displayName, description, ValueKind::nameTemplate, nameTemplates);
    row.ofClass = ofClass;
    row.counterGroup = 3728;
    return row;
}

/// Defines a field of which the name of a layer for solids can be made.
AttributeDefinition solidField(uint32_t id, std::string_view name, int32_t displayName, ValueKind kind) {
    AttributeDefinition row = definition(id, name, displayName, -1, kind, regions);
    row.isField = true;
    return row;
}

AttributeDefinition solidLayers() {
    AttributeDefinition row =
        nameTemplate(attr::solidLayerTemplate, "CorridorToSolidsLayerNameTemplate", 1790, 1329, "RvcDbCorridor");
    row.counterGroup = 3730;
    return row;
}

AttributeDefinition rehab(uint32_t id, std::string_view name, int32_t displayName, int32_t description,
                          ValueKind kind) {
    return definition(id, name, displayName, description, kind, rehabilitation);
}

AttributeDefinition millAndLevelChoice() {
    AttributeDefinition row = rehab(attr::millAndLevel, "RehabMillAndLevelType", 1741, 1752, ValueKind::choice);
    row.choices = {{0, {1732}}, {1, {1731}}, {2, {1733}}};
    return row;
}

constexpr auto whether = ValueKind::trueFalse;
constexpr auto yesNo = ValueKind::yesNo;

const AttributeDefinition definitions[] = {
    frequency(attr::alongTangents, "DefaultCorridorFreqAlongTangents", 1527, 1538),
    frequency(attr::alongCurves, "DefaultCorridorFreqAlongCurve", 1528, 1685),
    frequency(attr::alongSpirals, "DefaultCorridorFreqAlongSpiral", 1529, 1540),
    frequency(attr::alongProfileCurves, "DefaultCorridorFreqAlongProfileCurves", 1530, 1547),
    definition(attr::atRangeStart, "DefaultCorridorRangeStart", 1531, 1541, whether, regions),
    definition(attr::atRangeEnd, "DefaultCorridorRangeEnd", 1532, 1542, whether, regions),
    definition(attr::atGeometryPoints, "DefaultCorridorAtHorizGeomPts", 1533, 1543, whether, regions),
    definition(attr::atSuperelevation, "DefaultCorridorAtSuperElevCriticalPts", 1534, 1544, whether, regions),
    definition(attr::atProfileGeometry, "DefaultCorridorAtProfileGeomPts", 1535, 1545, whether, regions),
    definition(attr::atProfileExtremes, "DefaultCorridorAtProfileHighLowPts", 1536, 1548, whether, regions),
    definition(attr::atTargetGeometry, "DefaultCorridorAtOffsetTargetAtGeomPts", 1537, 1546, whether, regions),
    definition(attr::atTargetEnds, "DefaultCorridorAdjacentTargetStartEnd", 1682, 1681, whether, regions),
    frequency(attr::curveMidOrdinate, "DefaultCorridorMODAlongCurve", 1688, 1687),
    frequency(attr::alongTargetCurves, "DefaultCorridorFreqAlongTargetCurve", 1692, 1691),
    frequency(attr::targetCurveMidOrdinate, "DefaultCorridorMODAlongTargetCurve", 1694, 1693),
    curveChoice(attr::curveOption, "DefaultCorridorAlongCurveOptionIndex", 1684, 1683, {1695, 1696, 1697}),
    curveChoice(attr::targetCurveOption, "DefaultCorridorAlongTargetCurveOptionIndex", 1690, 1689, {1418, 1695, 1696}),

    nameTemplate(attr::lineAlignmentTemplate, "AlignNameTemplateFromFeatureLine", 1549, 1565, "RvcDbAlignment"),
    nameTemplate(attr::lineProfileTemplate, "ProfileTemplateFromFeatureLine", 1550, 1566, "RvcDbVAlignment"),
    definition(attr::slopePatternStyle, "SlopePatternStyleIdCmdProps", 1551, 1567, ValueKind::style, defaultStyles),
    definition(attr::marksBaseline, "DefaultRegionHighlightGraphicsBaselineEnabled", 1552, 1568, yesNo, highlight),
    definition(attr::baselineColour, "DefaultRegionHighlightGraphicsBaselineColor", 1553, 1569, ValueKind::colour,
               highlight),
    definition(attr::baselineLineweight, "DefaultRegionHighlightGraphicsBaselineLineweight", 1554, 1570,
               ValueKind::lineweight, highlight),
    definition(attr::marksBoundary, "DefaultRegionHighlightGraphicsBoundaryEnabled", 1555, 1571, yesNo, highlight),
    definition(attr::boundaryColour, "DefaultRegionHighlightGraphicsBoundaryColor", 1556, 1572, ValueKind::colour,
               highlight),
    definition(attr::boundaryLineweight, "DefaultRegionHighlightGraphicsBoundaryLineweight", 1557, 1573,
               ValueKind::lineweight, highlight),
    definition(attr::marksTargets, "DefaultRegionHighlightGraphicsHorTargetsEnabled", 1558, 1574, yesNo, highlight),
    definition(attr::targetColour, "DefaultRegionHighlightGraphicsHorTargetsColor", 1559, 1575, ValueKind::colour,
               highlight),
    definition(attr::targetLineweight, "DefaultRegionHighlightGraphicsHorTargetsLineweight", 1560, 1576,
               ValueKind::lineweight, highlight),
    definition(attr::marksAssembly, "DefaultRegionHighlightGraphicsAssemblyEnabled", 1561, 1577, yesNo, highlight),
    definition(attr::assemblyColour, "DefaultRegionHighlightGraphicsAssemblyColor", 1562, 1578, ValueKind::colour,
               highlight),
    definition(attr::assemblyLineweight, "DefaultRegionHighlightGraphicsAssemblyLineweight", 1563, 1579,
               ValueKind::lineweight, highlight),
    {attr::smoothsLines, "SmoothExportedCorridorFeatureLine", {1564}},
    definition(attr::linesCrossBaseline, "FeatureLineCrossBaseline", 1700, 1702, yesNo, creation),
    definition(attr::cleansTangentsInside, "AutoclearCorridorBowtieTTInner", 1725, 1726, yesNo, cleanup),
    definition(attr::cleansTangentsOutside, "AutoclearCorridorBowtieTTOuter", 1766, 1767, yesNo, cleanup),
    definition(attr::cleansCurvesInside, "AutoclearCorridorBowtieTCInner", 1727, 1728, yesNo, cleanup),
    definition(attr::cleansCurvesOutside, "AutoclearCorridorBowtieTCOuter", 1764, 1765, yesNo, cleanup),

    definition(attr::matchAssemblies, "CorrRegionMatchAssemblies", 1635, 1638, yesNo, matching),
    definition(attr::matchTargets, "CorrRegionMatchTargets", 1636, 1639, yesNo, matching),
    definition(attr::matchFrequencies, "CorrRegionMatchFrequencies", 1637, 1640, yesNo, matching),
    definition(attr::matchSurfaces, "CorrRegionMatchSurfaces", 1768, 1771, yesNo, matching),
    definition(attr::matchWidths, "CorrRegionMatchWidths", 1769, 1772, yesNo, matching),
    definition(attr::matchElevations, "CorrRegionMatchElevations", 1770, 1773, yesNo, matching),

    rehab(attr::leftLanes, "RehabLeftLaneNumber", 1734, 1745, ValueKind::integer),
    rehab(attr::rightLanes, "RehabRightLaneNumber", 1735, 1746, ValueKind::integer),
    rehab(attr::laneWidth, "RehabLaneWidth", 1758, 1759, ValueKind::distance),
    rehab(attr::lanesShareSlope, "RehabAllLanesUseSameIdealCrossSlope", 1736, 1747, yesNo),
    rehab(attr::idealSlope, "RehabIdealCrossSlope", 1737, 1748, ValueKind::slope),
    rehab(attr::slopeTolerance, "RehabSlopeTolerance", 1738, 1749, ValueKind::slope),
    rehab(attr::usesSuperelevation, "RehabSuperElevation", 1739, 1750, yesNo),
    rehab(attr::gradientLimit, "RehabRelativeGradientLimit", 1740, 1751, ValueKind::percentSlope),
    rehab(attr::laneBreakLimit, "RehabLaneBreakSlopeLimit", 1757, 1756, ValueKind::slope),
    millAndLevelChoice(),
    rehab(attr::overlayDepth, "RehabOverlayDepth", 1742, 1753, ValueKind::elevation),
    rehab(attr::leastLevelDepth, "RehabMinLevelDepth", 1743, 1754, ValueKind::elevation),
    rehab(attr::leastMillDepth, "RehabMinMillDepth", 1744, 1755, ValueKind::elevation),

    solidLayers(),
    solidField(attr::solidRegionStart, "CorridorToSolidsRegionStartStation", 1792, ValueKind::station),
    solidField(attr::solidRegionEnd, "CorridorToSolidsRegionEndStation", 1793, ValueKind::station),
    solidField(attr::solidCodeNames, "CorridorToSolidsCodeNames", 1794, ValueKind::text),
    solidField(attr::solidShapeIndex, "CorridorToSolidsShapeIndex", 1795, ValueKind::integer),
    solidField(attr::solidRegionName, "CorridorToSolidsRegionName", 1791, ValueKind::text),
    definition(attr::solidColour, "CorridorToSolidsShapeColor", 1796, -1, ValueKind::colour, regions),
    solidField(attr::solidSubassemblyName, "CorridorToSolidsSubassemblyName", 1797, ValueKind::text),
    solidField(attr::solidCorridorName, "CorridorToSolidsCorridorName", 1798, ValueKind::text),
    solidField(attr::solidLinkCodes, "CorridorToSolidsLinkCodeNames", 1799, ValueKind::text),
    solidField(attr::solidSide, "CorridorToSolidsSubassemblySide", 1800, ValueKind::text),
};
const RvcAttributeInitializer initializer("RvcCsiCorridor", definitions);

// ---- What a drawing begins with

const SettingDefault frequencyDefaults[] = {
    {attr::alongTangents, 25.0},         {attr::alongCurves, 25.0},        {attr::curveMidOrdinate, 0.2},
    {attr::alongSpirals, 25.0},          {attr::alongProfileCurves, 25.0}, {attr::alongTargetCurves, 25.0},
    {attr::targetCurveMidOrdinate, 0.2}, {attr::atGeometryPoints, true},   {attr::atSuperelevation, true},
    {attr::atProfileGeometry, true},     {attr::atProfileExtremes, true},  {attr::atTargetGeometry, true},
    {attr::atTargetEnds, true},          {attr::regionLockMode, 1},        {attr::curveOption, 0},
    {attr::targetCurveOption, 0},
};

const SettingDefault folderDefaults[] = {
    {attr::corridorNameTemplate, defaults::Template{"@1513@ - (${0400101E})"}},
    {attr::baselineNameTemplate, defaults::Template{"@1515@ - ${0404A031} - (${0404A032})"}},
    {attr::regionNameTemplate, defaults::Template{"@1517@ - ${0404A034} - (${0404A035})"}},
    {attr::corridorSurfaceStyle, defaults::Reference{defaultStyle<styles::surface>}},
    {attr::codeSetStyle, defaults::Reference{defaultStyle<styles::codeSet>}},
    {attr::extractedLineCodeSetStyle, defaults::Reference{defaultStyle<styles::codeSet>}},
    {attr::featureLineStyle, defaults::Reference{defaultStyle<styles::featureLine>}},
    {attr::corridorLineNameTemplate, defaults::Template{"@8105:RvcLand130@ ${0400101E}"}},
    {attr::alignmentStyle, defaults::Reference{defaultStyle<styles::alignment>}},
    {attr::profileStyle, defaults::Reference{defaultStyle<styles::profile>}},
    {attr::alignmentLabelSet, defaults::Reference{defaultStyle<styles::alignmentLabelSet>}},
    {attr::profileLabelSet, defaults::Reference{defaultStyle<styles::profileLabelSet>}},
    {attr::slopePatternStyle, defaults::Reference{defaultStyle<styles::slopePattern>}},
    {attr::corridorSurfaceNameTemplate, defaults::Template{"${0404A303} @1516@ - (${0404A304})"}},
    {attr::lineAlignmentTemplate, defaults::Template{"@1514@ - (${0400101E})"}},
    {attr::lineProfileTemplate, defaults::Template{"${0404A303}${0404A400}"}},
    {attr::corridorStyle, defaults::Reference{defaultStyle<styles::corridor>}},
    {attr::material, defaults::CurrentMaterial{}},
    {attr::marksBaseline, true},
    {attr::baselineColour, defaults::ColourIndex{1}},
    {attr::baselineLineweight, 50},
    {attr::marksBoundary, true},
    {attr::boundaryColour, defaults::ColourIndex{150}},
    {attr::boundaryLineweight, 50},
    {attr::marksTargets, true},
    {attr::targetColour, defaults::ColourIndex{5}},
    {attr::targetLineweight, 50},
    {attr::marksAssembly, false},
    {attr::assemblyColour, defaults::ColourIndex{150}},
    {attr::assemblyLineweight, 35},
    {attr::linesCrossBaseline, false},
    {attr::cleansTangentsInside, true},
    {attr::cleansTangentsOutside, true},
    {attr::cleansCurvesInside, false},
    {attr::cleansCurvesOutside, false},
};

const SettingDefault alignmentDefaults[] = {
    {attr::createsProfile, true},
    {attr::smoothsLines, true},
    {attr::creationOption, false},
    {attr::creationLength, defaults::Length{100, 65}},
    {attr::creationChoice, 2050},
    {attr::creationChoice2, 2306},
    {attr::creationOption2, true},
    {attr::creationOption3, true},
    {attr::newAlignmentLabelSet, defaults::Reference{defaultStyle<styles::alignmentLabelSet>, defaults::asReturned}},
    {attr::creationKind, 2},
};

const SettingDefault profileDefaults[] = {
    {attr::profileOption2, true},
    {attr::profileOption, true},
    {attr::newProfileLabelSet, defaults::Reference{defaultStyle<styles::profileLabelSet>, defaults::asReturned}},
};

const SettingDefault featureLineDefaults[] = {
    {attr::lineOption, true}, {attr::lineOption2, true}, {attr::lineChoice, 0},
    {attr::lineLinked, true}, {attr::lineOption3, true}, {attr::arcTolerance, 0.01},
    {attr::lineStep, 0.1},    {attr::lineStep2, 0.1},    {attr::lineStep3, 10.0},
};

const SettingDefault matchingDefaults[] = {
    {attr::matchAssemblies, true}, {attr::matchTargets, true}, {attr::matchFrequencies, true},
    {attr::matchSurfaces, true},   {attr::matchWidths, true},  {attr::matchElevations, true},
};

const SettingDefault rehabDefaults[] = {
    {attr::leftLanes, 1},
    {attr::rightLanes, 1},
    {attr::laneWidth, defaults::ByUnit{3.6, 12}},
    {attr::lanesShareSlope, true},
    {attr::idealSlope, -0.02},
    {attr::slopeTolerance, 0.005},
    {attr::usesSuperelevation, false},
    {attr::gradientLimit, defaults::ByUnit{0.3, 0.5}},
    {attr::laneBreakLimit, 0.005},
    {attr::millAndLevel, 0},
    {attr::overlayDepth, defaults::ByUnit{0.1, 0.3}},
    {attr::leastLevelDepth, defaults::ByUnit{0.1, 0.3}},
    {attr::leastMillDepth, defaults::ByUnit{0.1, 0.3}},
};

const SettingDefault solidDefaults[] = {
    {attr::solidColour, defaults::ColourIndex{256}},
    {attr::solidLayerTemplate, defaults::Template{"${0404A612}"}},
};

bool fillRehab(RvcDbSettings* settings) {
    return fillSettings(settings, frequencyDefaults) && fillSettings(settings, rehabDefaults) &&
           RvcCsiCorridor::setSectionViewDefaults(settings, false);
}

bool fillSectionView(RvcDbSettings* settings) { return RvcCsiCorridor::setSectionViewDefaults(settings, true); }

const CommandGroup::Command commands[] = {
    {corridorSettings, fillSettings<folderDefaults>},
    {"RvcAddCorrBaseline"},
    {"RvcAddCorrRegions"},
    {"RvcAddCorrSections"},
    {"RvcCopyCorrRegions"},
    {"RvcCorridorExtractSurfaces"},
    {"RvcCreateAlignfromCorridor", fillSettings<alignmentDefaults>},
    {"RvcCreateBoundaryFromCorridor"},
    {"RvcCreateCorridor", fillSettings<frequencyDefaults>},
    {"RvcCreateCorridorStyle"},
    {"RvcCreatePointsFromCorridor"},
    {"RvcCreatePolylineFromCorridor"},
    {"RvcCreateProfileFromCorridor", fillSettings<profileDefaults>},
    {"RvcCreateRehabCorridor", fillRehab},
    {"RvcCreateSimpleCorridor", fillSettings<frequencyDefaults>},
    {"RvcDeleteCorrRegions"},
    {"RvcDeleteCorrSections"},
    {"RvcEditCorrCodeSetStyles"},
    {"RvcEditCorrFeatureLines"},
    {"RvcEditCorrRegionFreq"},
    {"RvcEditCorrRegionProps"},
    {"RvcEditCorrRegionTargets"},
    {"RvcEditCorrSlopePatterns"},
    {"RvcEditCorrSurfaceProps"},
    {"RvcEditCorridorProperties"},
    {"RvcEditCorridorRegion"},
    {"RvcEditCorridorStyle"},
    {"RvcEditCorridorTransition"},
    {"RvcExportCorridorToSolids", fillSettings<solidDefaults>},
    {"RvcExportGoogleEarth"},
    {"RvcFeatureLinesFromCorridor", fillSettings<featureLineDefaults>},
    {"RvcForceUpdateAllCorridors"},
    {"RvcForceUpdateCorridor"},
    {"RvcHideCorridorRegions"},
    {"RvcIsolateCorridorRegion"},
    {"RvcMatchCorrRegionParams", fillSettings<matchingDefaults>},
    {"RvcMergeCorrRegions"},
    {"RvcMinDistBetweenEntities"},
    {"RvcShowAllCorridorRegions"},
    {"RvcSightDistanceCheck"},
    {"RvcSplitCorrRegion"},
    {"RvcUpdateAllCorridors"},
    {"RvcUpdateCorridor"},
    {"RvcVecsRehabParameters"},
    {"RvcVertDistBetweenEntities"},
    {"RvcViewEditCorridorSection", fillSectionView},
};
const CommandGroup group("RvcCsiCorridor", corridorSettings, commands);

} // namespace

bool mayLinesCrossBaseline(CxDbDatabase* drawing) {
    return setting(drawing, corridorSettings, attr::linesCrossBaseline, false);
}

bool RvcCsiCorridor::setFrequencyDefaults(RvcDbSettings* settings) { return fillSettings(settings, frequencyDefaults); }
