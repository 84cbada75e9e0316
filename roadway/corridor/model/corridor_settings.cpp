#include "roadway/corridor/model/corridor_settings.h"

#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/settings/name_templates.h"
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

std::vector<AttributeDefinition> definitions() {
    using enum ValueKind;
    return {
        attributeRow(attr::alongTangents, "DefaultCorridorFreqAlongTangents", {1527}, {1538}, distance, regions,
                     {.range = aboveZero}),
        attributeRow(attr::alongCurves, "DefaultCorridorFreqAlongCurve", {1528}, {1685}, distance, regions,
                     {.range = aboveZero}),
        attributeRow(attr::alongSpirals, "DefaultCorridorFreqAlongSpiral", {1529}, {1540}, distance, regions,
                     {.range = aboveZero}),
        attributeRow(attr::alongProfileCurves, "DefaultCorridorFreqAlongProfileCurves", {1530}, {1547}, distance,
                     regions, {.range = aboveZero}),
        attributeRow(attr::atRangeStart, "DefaultCorridorRangeStart", {1531}, {1541}, trueFalse, regions),
        attributeRow(attr::atRangeEnd, "DefaultCorridorRangeEnd", {1532}, {1542}, trueFalse, regions),
        attributeRow(attr::atGeometryPoints, "DefaultCorridorAtHorizGeomPts", {1533}, {1543}, trueFalse, regions),
        attributeRow(attr::atSuperelevation, "DefaultCorridorAtSuperElevCriticalPts", {1534}, {1544}, trueFalse,
                     regions),
        attributeRow(attr::atProfileGeometry, "DefaultCorridorAtProfileGeomPts", {1535}, {1545}, trueFalse, regions),
        attributeRow(attr::atProfileExtremes, "DefaultCorridorAtProfileHighLowPts", {1536}, {1548}, trueFalse, regions),
        attributeRow(attr::atTargetGeometry, "DefaultCorridorAtOffsetTargetAtGeomPts", {1537}, {1546}, trueFalse,
                     regions),
        attributeRow(attr::atTargetEnds, "DefaultCorridorAdjacentTargetStartEnd", {1682}, {1681}, trueFalse, regions),
        attributeRow(attr::curveMidOrdinate, "DefaultCorridorMODAlongCurve", {1688}, {1687}, distance, regions,
                     {.range = aboveZero}),
        attributeRow(attr::alongTargetCurves, "DefaultCorridorFreqAlongTargetCurve", {1692}, {1691}, distance, regions,
                     {.range = aboveZero}),
        attributeRow(attr::targetCurveMidOrdinate, "DefaultCorridorMODAlongTargetCurve", {1694}, {1693}, distance,
                     regions, {.range = aboveZero}),
        attributeRow(attr::curveOption, "DefaultCorridorAlongCurveOptionIndex", {1684}, {1683}, choice, regions,
                     {.choices = {{0, {1695}}, {1, {1696}}, {2, {1697}}}}),
        attributeRow(attr::targetCurveOption, "DefaultCorridorAlongTargetCurveOptionIndex", {1690}, {1689}, choice,
                     regions, {.choices = {{0, {1418}}, {1, {1695}}, {2, {1696}}}}),

        attributeRow(attr::lineAlignmentTemplate, "AlignNameTemplateFromFeatureLine", {1549}, {1565}, nameTemplate,
                     nameTemplates, {.ofClass = "RvcDbAlignment", .counterGroup = CounterGroup::corridors}),
        attributeRow(attr::lineProfileTemplate, "ProfileTemplateFromFeatureLine", {1550}, {1566}, nameTemplate,
                     nameTemplates, {.ofClass = "RvcDbVAlignment", .counterGroup = CounterGroup::corridors}),
        attributeRow(attr::slopePatternStyle, "SlopePatternStyleIdCmdProps", {1551}, {1567}, style, defaultStyles),
        attributeRow(attr::marksBaseline, "DefaultRegionHighlightGraphicsBaselineEnabled", {1552}, {1568}, yesNo,
                     highlight),
        attributeRow(attr::baselineColour, "DefaultRegionHighlightGraphicsBaselineColor", {1553}, {1569}, colour,
                     highlight),
        attributeRow(attr::baselineLineweight, "DefaultRegionHighlightGraphicsBaselineLineweight", {1554}, {1570},
                     lineweight, highlight),
        attributeRow(attr::marksBoundary, "DefaultRegionHighlightGraphicsBoundaryEnabled", {1555}, {1571}, yesNo,
                     highlight),
        attributeRow(attr::boundaryColour, "DefaultRegionHighlightGraphicsBoundaryColor", {1556}, {1572}, colour,
                     highlight),
        attributeRow(attr::boundaryLineweight, "DefaultRegionHighlightGraphicsBoundaryLineweight", {1557}, {1573},
                     lineweight, highlight),
        attributeRow(attr::marksTargets, "DefaultRegionHighlightGraphicsHorTargetsEnabled", {1558}, {1574}, yesNo,
                     highlight),
        attributeRow(attr::targetColour, "DefaultRegionHighlightGraphicsHorTargetsColor", {1559}, {1575}, colour,
                     highlight),
        attributeRow(attr::targetLineweight, "DefaultRegionHighlightGraphicsHorTargetsLineweight", {1560}, {1576},
                     lineweight, highlight),
        attributeRow(attr::marksAssembly, "DefaultRegionHighlightGraphicsAssemblyEnabled", {1561}, {1577}, yesNo,
                     highlight),
        attributeRow(attr::assemblyColour, "DefaultRegionHighlightGraphicsAssemblyColor", {1562}, {1578}, colour,
                     highlight),
        attributeRow(attr::assemblyLineweight, "DefaultRegionHighlightGraphicsAssemblyLineweight", {1563}, {1579},
                     lineweight, highlight),
        attributeRow(attr::smoothsLines, "SmoothExportedCorridorFeatureLine", {1564}),
        attributeRow(attr::linesCrossBaseline, "FeatureLineCrossBaseline", {1700}, {1702}, yesNo, creation),
        attributeRow(attr::cleansTangentsInside, "AutoclearCorridorBowtieTTInner", {1725}, {1726}, yesNo, cleanup),
        attributeRow(attr::cleansTangentsOutside, "AutoclearCorridorBowtieTTOuter", {1766}, {1767}, yesNo, cleanup),
        attributeRow(attr::cleansCurvesInside, "AutoclearCorridorBowtieTCInner", {1727}, {1728}, yesNo, cleanup),
        attributeRow(attr::cleansCurvesOutside, "AutoclearCorridorBowtieTCOuter", {1764}, {1765}, yesNo, cleanup),

        attributeRow(attr::matchAssemblies, "CorrRegionMatchAssemblies", {1635}, {1638}, yesNo, matching),
        attributeRow(attr::matchTargets, "CorrRegionMatchTargets", {1636}, {1639}, yesNo, matching),
        attributeRow(attr::matchFrequencies, "CorrRegionMatchFrequencies", {1637}, {1640}, yesNo, matching),
        attributeRow(attr::matchSurfaces, "CorrRegionMatchSurfaces", {1768}, {1771}, yesNo, matching),
        attributeRow(attr::matchWidths, "CorrRegionMatchWidths", {1769}, {1772}, yesNo, matching),
        attributeRow(attr::matchElevations, "CorrRegionMatchElevations", {1770}, {1773}, yesNo, matching),

        attributeRow(attr::leftLanes, "RehabLeftLaneNumber", {1734}, {1745}, integer, rehabilitation),
        attributeRow(attr::rightLanes, "RehabRightLaneNumber", {1735}, {1746}, integer, rehabilitation),
        attributeRow(attr::laneWidth, "RehabLaneWidth", {1758}, {1759}, distance, rehabilitation),
        attributeRow(attr::lanesShareSlope, "RehabAllLanesUseSameIdealCrossSlope", {1736}, {1747}, yesNo,
                     rehabilitation),
        attributeRow(attr::idealSlope, "RehabIdealCrossSlope", {1737}, {1748}, slope, rehabilitation),
        attributeRow(attr::slopeTolerance, "RehabSlopeTolerance", {1738}, {1749}, slope, rehabilitation),
        attributeRow(attr::usesSuperelevation, "RehabSuperElevation", {1739}, {1750}, yesNo, rehabilitation),
        attributeRow(attr::gradientLimit, "RehabRelativeGradientLimit", {1740}, {1751}, percentSlope, rehabilitation),
        attributeRow(attr::laneBreakLimit, "RehabLaneBreakSlopeLimit", {1757}, {1756}, slope, rehabilitation),
        attributeRow(attr::millAndLevel, "RehabMillAndLevelType", {1741}, {1752}, choice, rehabilitation,
                     {.choices = {{0, {1732}}, {1, {1731}}, {2, {1733}}}}),
        attributeRow(attr::overlayDepth, "RehabOverlayDepth", {1742}, {1753}, elevation, rehabilitation),
        attributeRow(attr::leastLevelDepth, "RehabMinLevelDepth", {1743}, {1754}, elevation, rehabilitation),
        attributeRow(attr::leastMillDepth, "RehabMinMillDepth", {1744}, {1755}, elevation, rehabilitation),

        attributeRow(attr::solidLayerTemplate, "CorridorToSolidsLayerNameTemplate", {1790}, {1329}, nameTemplate,
                     nameTemplates, {.ofClass = "RvcDbCorridor", .counterGroup = CounterGroup::solidLayers}),
        attributeRow(attr::solidRegionStart, "CorridorToSolidsRegionStartStation", {1792}, {}, station, regions,
                     {.isField = true}),
        attributeRow(attr::solidRegionEnd, "CorridorToSolidsRegionEndStation", {1793}, {}, station, regions,
                     {.isField = true}),
        attributeRow(attr::solidCodeNames, "CorridorToSolidsCodeNames", {1794}, {}, text, regions, {.isField = true}),
        attributeRow(attr::solidShapeIndex, "CorridorToSolidsShapeIndex", {1795}, {}, integer, regions,
                     {.isField = true}),
        attributeRow(attr::solidRegionName, "CorridorToSolidsRegionName", {1791}, {}, text, regions, {.isField = true}),
        attributeRow(attr::solidColour, "CorridorToSolidsShapeColor", {1796}, {}, colour, regions),
        attributeRow(attr::solidSubassemblyName, "CorridorToSolidsSubassemblyName", {1797}, {}, text, regions,
                     {.isField = true}),
        attributeRow(attr::solidCorridorName, "CorridorToSolidsCorridorName", {1798}, {}, text, regions,
                     {.isField = true}),
        attributeRow(attr::solidLinkCodes, "CorridorToSolidsLinkCodeNames", {1799}, {}, text, regions,
                     {.isField = true}),
        attributeRow(attr::solidSide, "CorridorToSolidsSubassemblySide", {1800}, {}, text, regions, {.isField = true}),
    };
}
const RvcAttributeInitializer initializer("RvcCsiCorridor", definitions());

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
