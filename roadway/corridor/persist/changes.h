// What undo can take back in a corridor without filing the whole of it.
#pragma once

#include "platform/windows/guid.h"

#include <cstdint>
#include <span>
#include <string_view>

/// How much has to be built again: of a corridor, of a baseline or of a region.
enum class BuildState : uint32_t {
    upToDate = 0,
    partly = 1, // a corridor: some baselines; a baseline: the regions that are not up to date
    outOfDate = 2,
};

/// The numbers only stand in undo records, never in drawings.
enum class ChangeCode : uint32_t {
    rebuildAutomatic = 1,
    corridorStyle = 2,
    codeSetStyle = 3,
    codeOn = 4,
    // Baselines
    baselineAdded = 5,
    baselineDeleted = 6,
    baselinesDeleted = 7,
    baselineEnabled = 8,
    allEnabled = 9,
    baselineSource = 11,
    baselineProfile = 12,
    addedStations = 20,
    baselineName = 107,
    baselineBuildState = 114,
    baselineGuid = 115,
    stationsFollowedAlignment = 113,
    // Regions
    regionShown = 10,
    regionAdded = 13,
    regionDeleted = 14,
    regionAssembly = 15,
    regionName = 16,
    regionFrequencyOptionA = 17,
    regionStart = 18,
    regionEnd = 19,
    regionTangentFrequency = 21,
    regionCurveFrequency = 22,
    regionSpiralFrequency = 23,
    regionProfileCurveFrequency = 24,
    regionTargetCurveFrequency = 25,
    regionGuid = 109,
    regionFrequencyOptionB = 110,
    regionState = 111,
    regionFingerprints = 116,
    regionCurveMidOrdinate = 119,
    regionTargetCurveMidOrdinate = 120,
    // Offset baselines
    offsetAlignment = 26,
    offsetProfile = 27,
    offsetStart = 28,
    offsetEnd = 29,
    offsetFollowsStart = 30,
    offsetFollowsEnd = 31,
    offsetStationMap = 117,
    // Corridor options and codes
    optionFlagA = 32,
    optionWord = 33,
    featureLineCodeEnabled = 34,
    featureLineCodeFlag = 35,
    featureLineCodeStyle = 36,
    codePayItems = 37,
    stationReferenceKind = 112,
    // Surfaces
    surfaceAdded = 38,
    surfaceRemoved = 39,
    surfaceSecondFlag = 40,
    surfaceFirstFlag = 41,
    surfaceStyle = 42,
    surfaceSecondId = 43,
    surfaceFirstId = 44,
    surfaceFirstMapCode = 45,
    surfaceFirstMapCodeRemoved = 46,
    surfaceFirstMapOption = 47,
    surfaceSecondMapCode = 48,
    surfaceSecondMapCodeRemoved = 49,
    surfaceThirdMapCode = 50,
    surfaceThirdMapCodeRemoved = 51,
    surfaceThirdMapOption = 52,
    surfaceName = 82,
    surfaceDescription = 83,
    surfaceSettingValue = 84,
    surfaceLinkMergeMode = 105,
    // Masks
    masksAdded = 53,
    maskRemoved = 54,
    maskName = 55,
    maskText = 56,
    maskId = 57,
    maskInteger = 58,
    maskItemValueB = 59,
    maskItemValueA = 60,
    maskItemFlag = 61,
    maskReplaced = 62,
    maskDefinitionB = 63,
    maskDefinitionA = 64,
    // Slope patterns
    slopePatternAdded = 65,
    slopePatternRemoved = 66,
    slopePatternStyle = 67,
    slopePatternFirstValue = 68,
    slopePatternSecondValue = 69,
    surfacesRefreshed = 98,
    // Targets of a region
    regionTargetB = 70,
    regionTargetC = 71,
    regionTargetA = 72,
    regionTargetListB = 73,
    regionTargetListA = 74,
    // Results at stations
    overridesCleared = 75,
    marksCleared = 76,
    stationUsesRunParams = 77,
    stationRunParam = 78,
    assemblyReapplied = 79,
    stationParam = 80,
    stationKeepsMarked = 81,
    pointsMoved = 85,
    pointReplaced = 86,
    linkSplit = 87,
    pickedLinkSplit = 88,
    pointRemoved = 89,
    pickedPointRemoved = 90,
    linkAdded = 91,
    pickedPointsLinked = 92,
    linkRemoved = 93,
    pickedLinkRemoved = 94,
    subassemblyRemoved = 95,
    subassemblyInserted = 96,
    stationRebuilt = 97,
    pointCodeAdded = 99,
    pointCodesCleared = 100,
    linkCodeAdded = 101,
    linkCodesCleared = 102,
    shapeCodeAdded = 103,
    shapeCodesCleared = 104,
    stationDataStored = 108,
    // Without detail
    wholeObject = 106,
    graphics = 118,
};

/// What a change is about; each code reads the few that it needs.
struct ChangeKeys {
    uint32_t baseline = 0, region = 0;
    uint32_t index = 0;    // of a surface, a mask or a slope pattern; the kind of a code
    BuildState oldState{}; // of a baseline
    double station = 0;
    std::string_view name;       // of an assembly offset, a code or a surface
    std::span<const Guid> guids; // of baselines
    int64_t marker = 0, secondMarker = 0;
};
