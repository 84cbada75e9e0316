// What undo can take back in a corridor without filing the whole of it.
//
// Every change begins with `RvcDbCorridor::recordChange`. Its code says which part of the corridor it touches; that
// part goes onto the undo stack as it still is. To undo the change is to put the part back, after recording it once
// more: that is the redo. Stations go along with the lines on which they count, which may have moved when they come
// back. A new code needs its place in changes.cpp, where the compiler asks for it.
#pragma once

#include "roadway/common/revision.h"

#include <set>
#include <vector>

/// What a change touches. The numbers only stand in undo records, never in drawings.
enum class ChangeCode : uint32_t {
    rebuildAutomatic = 1,
    corridorStyle = 2,
    codeSetStyle = 3,
    codeOn = 4,
    optionFlagA = 32,
    optionWord = 33,
    stationReferenceKind = 112,
    // Codes of feature lines
    featureLineCodeShown = 34,
    featureLineCodeFormed = 35,
    featureLineCodeStyle = 36,
    codePayItems = 37,
    // Baselines
    baselineAdded = 5,
    baselineDeleted = 6,
    baselineEnabled = 8,
    baselineSource = 11,
    baselineProfile = 12,
    addedStations = 20,
    baselineName = 107,
    stationsFollowedAlignment = 113,
    baselineBuildState = 114,
    baselineGuid = 115,
    transitions = 121, // of all baselines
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
    // Surfaces
    surfaceAdded = 38,
    surfaceRemoved = 39,
    surfaceSecondFlag = 40,
    surfaceKept = 41,
    surfaceStyle = 42,
    surfaceMaterial = 43,
    surfaceSecondId = 44,
    surfaceLinkCode = 45,
    surfaceLinkCodeRemoved = 46,
    surfaceLinkCodeOption = 47,
    surfacePointCode = 48,
    surfacePointCodeRemoved = 49,
    surfaceFeatureLineCode = 50,
    surfaceFeatureLineCodeRemoved = 51,
    surfaceFeatureLineCodeOption = 52,
    surfaceName = 82,
    surfaceDescription = 83,
    surfaceSettingValue = 84,
    surfaceLinkMergeMode = 105,
    surfacesRefreshed = 98,
    // Masks of surfaces
    maskAdded = 53,
    maskRemoved = 54,
    maskName = 55,
    maskDescription = 56,
    maskMaterial = 57,
    maskFlags = 58,
    maskLineStart = 59,
    maskLineEnd = 60,
    maskLineDirection = 61,
    maskReplaced = 62,
    maskLineRemoved = 63,
    maskLinesSwapped = 64,
    // Slope patterns
    slopePatternAdded = 65,
    slopePatternRemoved = 66,
    slopePatternReplaced = 67,
    slopePatternStart = 68,
    slopePatternEnd = 69,
    // Targets of a region
    alignmentTarget = 70,
    profileTarget = 71,
    surfaceTarget = 72,
    offsetTargets = 73,
    elevationTargets = 74,
    // Results at a station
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
    pointRemoved = 89,
    linkAdded = 91,
    linkRemoved = 93,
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
    // Without detail: only what is out of date comes back
    wholeObject = 106,
    graphics = 118,
    corridorErased = 122,
};

/// Where a change happens, as far as its code needs it.
struct ChangeKeys {
    static constexpr uint32_t anyBaseline = 0xFFFFFFFF;
    uint32_t baseline = anyBaseline, region = 0;
    double station = 0;
    std::vector<uint32_t> regions = {}; // of `baselineBuildState`: those that are marked or built; empty: all
    void fields(FieldList& file);
};

/// The baselines that an undo step has as a whole, and nothing of their corridor since: the first record is enough.
/// Where a road has corners each end of a region that moves marks all of its regions. A command that moves a hundred
/// ends would file them all a hundred times.
class RecordedBaselines {
public:
    /// Whether the step has all that this record would say. The epoch is that of `undoEpoch`.
    bool have(uint64_t epoch, ChangeCode code, const ChangeKeys& at) const {
        return epoch != 0 && epoch == epoch_ && isBaseline(code) && baselines_.contains(at.baseline);
    }
    void add(uint64_t epoch, ChangeCode code, const ChangeKeys& at) {
        if (code == ChangeCode::transitions) return; // which the record of a baseline has too
        if (epoch != epoch_ || !isBaseline(code)) baselines_.clear();
        epoch_ = epoch;
        if (isBaseline(code) && at.regions.empty()) baselines_.insert(at.baseline);
    }

private:
    /// Whether a change saves all that users entered along its baseline.
    static bool isBaseline(ChangeCode code) {
        return code == ChangeCode::baselineBuildState || code == ChangeCode::addedStations;
    }

    uint64_t epoch_ = 0;
    std::set<uint32_t> baselines_;
};
