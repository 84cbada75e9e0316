// What the attributes of intersections are called, and what drawings remember for the commands of intersections.
#include "platform/attributes/attribute_definitions.h"
#include "platform/attributes/attribute_ids.h"
#include "platform/settings/name_templates.h"
#include "platform/styles/style.h"
#include "roadway/common/command_group.h"
#include "roadway/corridor/model/attribute_ids.h"
#include "roadway/corridor/model/corridor_settings.h"
#include "roadway/intersection/attribute_ids.h"
#include "roadway/intersection/intersection_style.h"

namespace {

// ---- Attributes

using namespace headings;
constexpr ResourceText general{}, roads{3105}, creation{4209}, offsets{4210}, crossSlopes{4211}, curbReturns{4212},
    incomingLane{4213}, outgoingLane{4214}, profileExtension{4215}, widening{4218}, gradeRules{4219};

std::vector<ChoiceRule> curbReturnRules() {
    const std::vector<uint32_t> arcs{attr::ixRadius1, attr::ixRadius2, attr::ixRadius3, attr::ixLength1,
                                     attr::ixLength3};
    const std::vector<uint32_t> chamfer{attr::ixChamferIncoming, attr::ixChamferOutgoing};
    const auto both = [](std::vector<uint32_t> some, const std::vector<uint32_t>& others) {
        some.insert(some.end(), others.begin(), others.end());
        return some;
    };
    return {
        {1, both({attr::ixFilletRadius}, arcs)}, {2, both(arcs, chamfer)}, {3, both({attr::ixFilletRadius}, chamfer)}};
}

std::vector<ChoiceRule> transitionRules() {
    using namespace attr;
    return {{1, {ixTransitionRadius1, ixTransitionRadius2, ixReverseRadius}},
            {2, {ixLinearType, ixTaperRatio, ixTransitionRadius2}},
            {4, {ixLinearType, ixTaperRatio}},
            {5, {ixLinearType, ixTaperRatio, ixTransitionRadius2, ixReverseRadius}}};
}

AttributeDefinition row(uint32_t id, std::string_view name, int32_t text, ValueKind kind, const ResourceText& heading) {
    return {.id = id, .name = name, .displayName = {text}, .kind = kind, .heading = heading};
}
AttributeDefinition reference(uint32_t id, std::string_view name, int32_t text, const ResourceText& heading,
                              std::string_view ofClass) {
    AttributeDefinition definition = row(id, name, text, ValueKind::object, heading);
    definition.ofClass = ofClass;
    return definition;
}
AttributeDefinition nameTemplate(uint32_t id, std::string_view name, int32_t text) {
    AttributeDefinition definition = row(id, name, text, ValueKind::nameTemplate, nameTemplates);
    definition.ofClass = "RvcDbIntersection";
    definition.counterGroup = CounterGroup::intersections;
    return definition;
}
/// Defines an attribute that governs others: they apply only while it is true.
AttributeDefinition governing(uint32_t id, std::string_view name, int32_t text, const ResourceText& heading,
                              std::vector<uint32_t> dependents) {
    AttributeDefinition definition = row(id, name, text, ValueKind::yesNo, heading);
    definition.dependents = std::move(dependents);
    return definition;
}
AttributeDefinition choice(uint32_t id, std::string_view name, int32_t text, const ResourceText& heading,
                           std::initializer_list<std::pair<int32_t, int32_t>> values,
                           std::vector<ChoiceRule> rules = {}) {
    AttributeDefinition definition = row(id, name, text, ValueKind::choice, heading);
    for (const auto& [value, itsText] : values)
        definition.choices.push_back({value, {itsText}});
    definition.rules = std::move(rules);
    return definition;
}
AttributeDefinition field(AttributeDefinition definition) {
    definition.isField = true;
    return definition;
}

const AttributeDefinition definitions[] = {
    field(row(0x1907A000, "IntersectionAllAlignments", 2100, ValueKind::objectList, information)),
    field(row(0x0A07A001, "IntersectingAlignmentName", 2101, ValueKind::text, information)),
    field(row(0x0407A002, "IntersectingAlignmentDescription", 2102, ValueKind::text, information)),
    field(row(0x0A07A003, "IntersectingProfileName", 2103, ValueKind::text, information)),
    field(row(0x0407A004, "IntersectingProfileDescription", 2104, ValueKind::text, information)),
    field(row(0x0207A005, "IntersectingProfileElevation", 2105, ValueKind::elevation, information)),
    field(row(0x0407A010, "IntersectingRegionName", 2106, ValueKind::text, information)),
    field(reference(0x0F07A011, "IntersectingIncomingLaneCenterline", 2107, information, "RvcDbAlignment")),
    field(reference(0x0F07A012, "IntersectingOutgoingLaneCenterline", 2108, information, "RvcDbAlignment")),
    field(reference(0x0F07A061, "IntersectingIncomingLaneCenterlineVA", 2109, information, "RvcDbVAlignment")),
    field(reference(0x0F07A062, "IntersectingOutgoingLaneCenterlineVA", 2110, information, "RvcDbVAlignment")),
    field(row(0x0207A013, "IntersectingAngle", 2111, ValueKind::angle, information)),
    field(row(0x0407A070, "IntersectionIntersectionName", 2112, ValueKind::text, information)),
    field(row(0x0407A071, "IntersectionIncomingLaneCenterlineName", 2113, ValueKind::text, information)),
    field(row(0x0407A072, "IntersectionOutgoingLaneCenterlineName", 2114, ValueKind::text, information)),
    field(row(0x0407A0A0, "IntersectionPrimaryAlignmentName", 2115, ValueKind::text, roads)),
    field(row(0x0407A0A1, "IntersectionSecondaryAlignmentName", 2116, ValueKind::text, roads)),
    field(row(0x0407A0A6, "IntersectionPrimaryProfileName", 2117, ValueKind::text, roads)),
    field(row(0x0407A0A7, "IntersectionSecondaryProfileName", 2118, ValueKind::text, roads)),
    field(row(0x0207A0A2, "IntersectionPrimaryAlignmentStation", 2119, ValueKind::station, roads)),
    field(row(0x0207A0A3, "IntersectionSecondaryAlignmentStation", 2120, ValueKind::station, roads)),
    choice(0x0D07A014, "IntersectionGadeRuleType", 2121, creation, {{1, 2122}, {2, 2123}}),
    row(0x0207A015, "DefaultExitEntryLengthAtMainRoad", 2124, ValueKind::distance, creation),
    row(0x0207A016, "DefaultExitEntryLengthAtSideRoad", 2125, ValueKind::distance, creation),
    governing(0x0307A017, "CreateCurbReturnAlignments", 2126, creation, {attr::ixMakesProfiles}),
    governing(0x0307A018, "CreateCurbReturnProfiles", 2127, creation, {attr::ixMakesRegions}),
    row(0x0307A019, "CreateIntersectionCorridorRegions", 2128, ValueKind::yesNo, creation),
    row(0x0207A01A, "MainRoadLeftOffset", 2129, ValueKind::distance, offsets),
    row(0x0207A01B, "MainRoadRightOffset", 2130, ValueKind::distance, offsets),
    row(0x0207A01C, "SideRoadLeftOffset", 2131, ValueKind::distance, offsets),
    row(0x0207A01D, "SideRoadRightOffset", 2132, ValueKind::distance, offsets),
    choice(0x0D07A0B0, "OffsetLengthOptions", 2133, offsets, {{1, 2134}, {2, 2135}}),
    row(0x0207A01E, "MainRoadLeftCrossSlopes", 2136, ValueKind::slope, crossSlopes),
    row(0x0207A020, "MainRoadRightCrossSlopes", 2137, ValueKind::slope, crossSlopes),
    row(0x0207A021, "SideRoadLeftCrossSlopes", 2138, ValueKind::slope, crossSlopes),
    row(0x0207A022, "SideRoadRightCrossSlopes", 2139, ValueKind::slope, crossSlopes),
    choice(0x0D07A023, "CurbReturnDefaultType", 2140, curbReturns, {{1, 2141}, {2, 2142}, {3, 2143}},
           curbReturnRules()),
    row(0x0207A0B1, "CurbReturnCircularFilletRadius", 2144, ValueKind::distance, curbReturns),
    row(0x0207A024, "CurbReturnDefaultRadiusForCurve1", 2145, ValueKind::distance, curbReturns),
    row(0x0207A025, "CurbReturnDefaultRadiusForCurve2", 2146, ValueKind::distance, curbReturns),
    row(0x0207A026, "CurbReturnDefaultRadiusForCurve3", 2147, ValueKind::distance, curbReturns),
    row(0x0207A074, "CurbReturnDefaultLengthForCurve1", 2148, ValueKind::distance, curbReturns),
    row(0x0207A075, "CurbReturnDefaultLengthForCurve3", 2149, ValueKind::distance, curbReturns),
    row(0x0207A027, "CurbReturnLengthOfChamferFilletAtIncomingLane", 2150, ValueKind::distance, curbReturns),
    row(0x0207A073, "CurbReturnLengthOfChamferFilletAtOutgoingLane", 2151, ValueKind::distance, curbReturns),
    row(0x0207A029, "WidenedOffsetAtIncomingLane", 2152, ValueKind::distance, incomingLane),
    row(0x0207A02A, "WideningSegmentLengthAtIncomingLane", 2153, ValueKind::distance, incomingLane),
    row(0x0207A02C, "WideningTransLengthAtIncomingLane", 2154, ValueKind::distance, incomingLane),
    row(0x0207A02D, "WideningDefaultRadiusForCurve1AtIncomingLane", 2155, ValueKind::distance, incomingLane),
    row(0x0207A02E, "WideningDefaultRadiusForCurve2AtIncomingLane", 2156, ValueKind::distance, incomingLane),
    row(0x0207A030, "WideninDefaultRadiusForReverseCurveAtIncomingLane", 2157, ValueKind::distance, incomingLane),
    choice(0x0D07A02B, "WideningTransTypeAtIncomingLane", 2158, incomingLane,
           {{1, 2159}, {2, 2160}, {4, 2161}, {5, 2162}}),
    row(0x0207A032, "WidenedOffsetAtOutgoingLane", 2163, ValueKind::distance, outgoingLane),
    row(0x0207A033, "WideningSegmentLengthAtOutgoingLane", 2164, ValueKind::distance, outgoingLane),
    row(0x0207A035, "WideningTransLengthAtOutgoingLane", 2165, ValueKind::distance, outgoingLane),
    row(0x0207A036, "WideningDefaultRadiusForCurve1AtOutgoingLane", 2166, ValueKind::distance, outgoingLane),
    row(0x0207A037, "WideningDefaultRadiusForCurve2AtOutgoingLane", 2167, ValueKind::distance, outgoingLane),
    row(0x0207A038, "WideninDefaultRadiusForReverseCurveAtOutgoingLane", 2168, ValueKind::distance, outgoingLane),
    choice(0x0D07A034, "WideningTransTypeAtOutgoingLane", 2169, outgoingLane,
           {{1, 2159}, {2, 2160}, {4, 2161}, {5, 2162}}),
    row(0x0307A028, "WideningAtIncomingLane", 2170, ValueKind::yesNo, widening),
    row(0x0307A031, "WideningAtOutgoingLane", 2171, ValueKind::yesNo, widening),
    row(0x0207A0B2, "WidenedOffset", 2172, ValueKind::distance, widening),
    row(0x0207A0B3, "WideningSegmentLength", 2173, ValueKind::distance, widening),
    row(0x0207A0B6, "WideningTransLength", 2174, ValueKind::distance, widening),
    row(0x0207A0B8, "WideningDefaultRadiusForCurve1", 2175, ValueKind::distance, widening),
    row(0x0207A0B9, "WideningDefaultRadiusForCurve2", 2176, ValueKind::distance, widening),
    row(0x0207A0BA, "WideninDefaultRadiusForReverseCurve", 2177, ValueKind::distance, widening),
    row(0x0207A0B7, "WideningTaperRatio", 2178, ValueKind::ratio, widening),
    choice(0x0D07A0B4, "WideningTransType", 2179, widening, {{1, 2159}, {2, 2160}, {4, 2161}, {5, 2162}},
           transitionRules()),
    choice(0x0D07A0B5, "WideningLinearTransType", 2180, widening, {{0, 2181}, {1, 2182}},
           {{0, {attr::ixTaperRatio}}, {1, {attr::ixTransitionLength}}}),
    choice(0x0D00FF33, "CurbReturnProfileType", 2183, profileExtension, {{0, 2184}, {1, 2185}}),
    governing(0x0307A039, "ExtendProfileDefinitionAtIncomingLane", 2186, profileExtension, {attr::ixIncomingExtension}),
    governing(0x0307A03B, "ExtendProfileDefinitionAtOutgoingLane", 2187, profileExtension, {attr::ixOutgoingExtension}),
    row(0x0207A03A, "ProfileExtenstionLengthAtIncomingLane", 2188, ValueKind::distance, profileExtension),
    row(0x0207A03C, "ProfileExtenstionLengthAtOutgoingLane", 2189, ValueKind::distance, profileExtension),
    field(governing(0x0307A080, "IntersectionSideRoadProfileApplyGradeRules", 2190, gradeRules,
                    {attr::ixMaximumGrade, attr::ixMaximumGradeChange, attr::ixDistanceRuleType, attr::ixDistance})),
    field(row(0x0207A081, "IntersectionSideRoadProfileMaxGrade", 2191, ValueKind::slope, gradeRules)),
    field(row(0x0207A082, "IntersectionSideRoadProfileMaxGradeChange", 2192, ValueKind::slope, gradeRules)),
    field(choice(0x0D07A083, "IntersectionSideRoadProfileDistanceRuleType", 2193, gradeRules, {{1, 2194}, {2, 2195}},
                 {{1, {attr::ixDistance}}})),
    field(row(0x0207A084, "IntersectionSideRoadProfileDistanceValue", 2196, ValueKind::distance, gradeRules)),
    row(0x1007B000, "IntersectionStyle", 2197, ValueKind::style, defaultStyles),
    row(0x1007B002, "IntersectionOffsetAlignmentStyle", 2198, ValueKind::style, defaultStyles),
    row(0x1007B003, "IntersectionCurbReturnAlignmentStyle", 2199, ValueKind::style, defaultStyles),
    row(0x1007B004, "IntersectionOffsetProfileStyle", 2200, ValueKind::style, defaultStyles),
    row(0x1007B005, "IntersectionCurbReturnProfileStyle", 2201, ValueKind::style, defaultStyles),
    row(0x1007B007, "IntersectionOffsetAlignmentLabelSet", 2202, ValueKind::style, defaultStyles),
    row(0x1007B008, "IntersectionCurbReturnAlignmentLabelSet", 2203, ValueKind::style, defaultStyles),
    row(0x1007B009, "IntersectionOffsetProfileLabelSet", 2204, ValueKind::style, defaultStyles),
    row(0x1007B00A, "IntersectionCurbReturnProfileLabelSet", 2205, ValueKind::style, defaultStyles),
    nameTemplate(0x0407A063, "IntersectionIntersectionNameTemplate", 2206),
    nameTemplate(0x0407A069, "IntersectionQuadrantNameTemplate", 2207),
    nameTemplate(0x0407A064, "IntersectionOffsetAlignmentNameTemplate", 2208),
    nameTemplate(0x0407A065, "IntersectionCurbReturnAlignmentNameTemplate", 2209),
    nameTemplate(0x0407A066, "IntersectionOffsetProfileNameTemplate", 2210),
    nameTemplate(0x0407A067, "IntersectionCurbReturnProfileNameTemplate", 2211),
    nameTemplate(0x0407A068, "IntersectionCorridorRegionNameTemplate", 2212),
    choice(0x0D07A050, "IntersectionOffsetAssignToExistingFeature", 2213, general, {{1, 2214}, {2, 2215}}),
    choice(0x0D07A090, "IntersectionOffsetVAAssignToExistingFeature", 2216, general, {{1, 2214}, {2, 2215}}),
    reference(0x0F07A051, "IntersectionOffsetEntity", 2217, general, "RvcDbAlignment"),
    reference(0x0F07A091, "IntersectionOffsetVAEntity", 2218, general, "RvcDbVAlignment"),
    row(0x0207A052, "IntersectionOffsetDist", 2219, ValueKind::distance, general),
    row(0x0207A092, "IntersectionOffsetVASlope", 2220, ValueKind::slope, general),
    field(choice(0x0D07A060, "IntersectionRoadType", 2221, general, {{1, 2222}, {2, 2223}})),
    field(choice(0x0D07A0A4, "IntersectionQuadrantLocation", 2224, general,
                 {{0, 2225}, {1, 2226}, {2, 2227}, {3, 2228}})),
    field(choice(0x0D07A0A8, "IntersectionCorridorRegionType", 2229, general,
                 {{0, 2222},
                  {1, 2223},
                  {2, 2230},
                  {3, 2231},
                  {4, 2232},
                  {5, 2233},
                  {6, 2234},
                  {7, 2235},
                  {8, 2236},
                  {9, 2237}})),
    {0x1007B006, "IntersectionLabelStyle", {2238}},
    {0x0307A03D, "UseIncomingLaneProfileGrade", {2239}},
    {0x0307A03E, "UseOutgoingLaneProfileGrade", {2240}},
};
const RvcAttributeInitializer initializer("RvcRoadway130", definitions);

const AttributeDefinition commandDefinitions[] = {
    {.id = attr::ixLocationLabelStyle,
     .name = "DefaultIntersectionLocationLabelStyle",
     .displayName = {1641},
     .kind = ValueKind::labelStyle,
     .heading = defaultStyles},
};
const RvcAttributeInitializer commandInitializer("RvcCsiIntersection", commandDefinitions);

// ---- What a drawing begins with

const SettingDefault folderDefaults[] = {
    {attr::ixNameTemplate, defaults::Template{"@1390@ - (${0400101E})"}},
    {attr::ixQuadrantNameTemplate, defaults::Template{"${0D07A0A4} - @1519@"}},
    {attr::ixOffsetAlignmentNameTemplate, defaults::Template{"${0402B001}-${0D001058}-${0200F101}"}},
    {attr::ixCurbReturnNameTemplate, defaults::Template{"${0407A070} - ${0407A010}"}},
    {attr::ixOffsetProfileNameTemplate, defaults::Template{"${0402B001} - ${0D001058} - ${0200FF40}"}},
    {attr::ixCurbReturnProfileNameTemplate, defaults::Template{"${0400FF50} - @1518@"}},
    {attr::ixRegionNameTemplate, defaults::Template{"@1517@ - ${0404A034} - (${0400101E})"}},
    {attr::ixStyle, defaults::Reference{defaultStyle<styles::intersection>}},
    {attr::ixOffsetAlignmentStyle, defaults::Reference{defaultStyle<styles::alignment>}},
    {attr::ixCurbReturnStyle, defaults::Reference{defaultStyle<styles::alignment>}},
    {attr::ixOffsetProfileStyle, defaults::Reference{defaultStyle<styles::profile>}},
    {attr::ixCurbReturnProfileStyle, defaults::Reference{defaultStyle<styles::profile>}},
    {attr::ixLocationLabelStyle, defaults::Reference{[](CxDbDatabase* database) {
         return defaultStyle(styles::label(attr::intersectionLabel), database, true);
     }}},
    {attr::ixOffsetAlignmentLabelSet, defaults::Reference{defaultStyle<styles::alignmentLabelSet>}},
    {attr::ixCurbReturnLabelSet, defaults::Reference{defaultStyle<styles::alignmentLabelSet>}},
    {attr::ixOffsetProfileLabelSet, defaults::Reference{defaultStyle<styles::profileLabelSet>}},
    {attr::ixCurbReturnProfileLabelSet, defaults::Reference{defaultStyle<styles::profileLabelSet>}},
};

using defaults::Length;

const SettingDefault creationDefaults[] = {
    {attr::ixGradeRuleType, 1},
    {attr::ixLengthAtMainRoad, Length{75, 200}},
    {attr::ixLengthAtSideRoad, Length{50, 150}},
    {attr::ixMakesCurbReturns, true},
    {attr::ixMakesProfiles, true},
    {attr::ixMakesRegions, true},
    {attr::ixMainLeftOffset, Length{3, 12}},
    {attr::ixMainRightOffset, Length{3, 12}},
    {attr::ixSideLeftOffset, Length{3, 12}},
    {attr::ixSideRightOffset, Length{3, 12}},
    {attr::ixOffsetLength, 1},
    {attr::ixMainLeftSlope, -0.02},
    {attr::ixMainRightSlope, -0.02},
    {attr::ixSideLeftSlope, -0.02},
    {attr::ixSideRightSlope, -0.02},
    {attr::ixCurbReturnType, 2},
    {attr::ixFilletRadius, Length{10, 25}},
    {attr::ixRadius1, Length{20, 75}},
    {attr::ixRadius2, Length{7.5, 40}},
    {attr::ixRadius3, Length{15, 50}},
    {attr::ixLength1, Length{5, 10}},
    {attr::ixLength3, Length{5, 10}},
    {attr::ixChamferIncoming, Length{25, 75}},
    {attr::ixChamferOutgoing, Length{25, 75}},
    {attr::ixWidensIncoming, false},
    {attr::ixWidensOutgoing, false},
    {attr::ixWidenedOffset, Length{3, 10}},
    {attr::ixWidenedLength, Length{30, 100}},
    {attr::ixTransitionType, 1},
    {attr::ixLinearType, 0},
    {attr::ixTransitionLength, Length{30, 100}},
    {attr::ixTaperRatio, 6.0},
    {attr::ixTransitionRadius1, Length{10, 100}},
    {attr::ixTransitionRadius2, Length{7.5, 25}},
    {attr::ixReverseRadius, Length{20, 50}},
    {attr::ixAppliesGradeRules, true},
    {attr::ixMaximumGrade, 0.05},
    {attr::ixMaximumGradeChange, 0.04},
    {attr::ixDistanceRuleType, 1},
    {attr::ixDistance, Length{10, 50}},
    {attr::profileChoice, 0},
    {attr::ixExtendsIncomingProfile, true},
    {attr::ixIncomingExtension, Length{10, 25}},
    {attr::ixExtendsOutgoingProfile, true},
    {attr::ixOutgoingExtension, Length{10, 25}},
    {attr::alongTangents, Length{2, 5}},
    {attr::alongCurves, Length{2, 5}},
    {attr::alongSpirals, Length{2, 5}},
    {attr::alongProfileCurves, Length{2, 5}},
    {attr::alongTargetCurves, Length{2, 5}},
    {attr::curveMidOrdinate, Length{0.08, 0.2}},
    {attr::targetCurveMidOrdinate, Length{0.08, 0.2}},
    {attr::atGeometryPoints, true},
    {attr::atSuperelevation, true},
    {attr::atProfileGeometry, true},
    {attr::atProfileExtremes, true},
    {attr::atTargetGeometry, true},
    {attr::atTargetEnds, true},
    {attr::regionLockMode, 1},
    {attr::curveOption, 0},
    {attr::targetCurveOption, 0},
};

const CommandGroup::Command commands[] = {
    {"RvcIntersection", fillSettings<folderDefaults>},
    {"RvcAddIntersectionLabel"},
    {"RvcAuditVantrelAF"},
    {"RvcCheckIntersection"},
    {"RvcCreateIntersection", fillSettings<creationDefaults>},
    {"RvcCreateIntersectionStyle"},
    {"RvcEditAutoRebuildIx"},
    {"RvcEditIntersectionProperties"},
    {"RvcEditIntersectionStyle"},
    {"RvcEditIxCorridorRegions"},
    {"RvcEditIxCurbReturnProfiles"},
    {"RvcEditIxCurbReturns"},
    {"RvcEditIxOffsetProfiles"},
    {"RvcEditIxOffsets"},
    {"RvcEditIxSideRoadProfile"},
    {"RvcSetDynamicPVILocking"},
    {"RvcSetMultiDynamicPVILocking"},
    {"RvcTestCreateCRProfile"},
    {"RvcTestCreateCurbReturn"},
    {"RvcTestCreateIntersNoWiden"},
    {"RvcTestCreateIntersectionEx"},
    {"RvcTestCreateIntersection"},
    {"RvcTestIntersOn"},
    {"RvcTestListInterRegions"},
    {"RvcTestReCreateIxCorridor"},
    {"RvcTestUpdateIxCorridor"},
    {"RvcUpdateIntersection"},
};
const CommandGroup group("RvcCsiIntersection", "RvcIntersection", commands);
const CommandGroup::Command baseCommands[] = {{"RvcIntersectionBase"}};
const CommandGroup baseGroup("RvcCsiIntersection", "RvcIntersectionBase", baseCommands);

} // namespace
