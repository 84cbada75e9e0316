// Attribute ids of corridors, group 0x04A.
#pragma once

#include <cstdint>

namespace attr {

// Names of new corridors and of their parts
constexpr uint32_t corridorNameTemplate = 0x0404A001;
constexpr uint32_t baselineNameTemplate = 0x0404A030;
constexpr uint32_t regionNameTemplate = 0x0404A033;
constexpr uint32_t corridorSurfaceNameTemplate = 0x0404A012;
constexpr uint32_t corridorLineNameTemplate = 0x0404A408;
// The numbers that count on in these names
constexpr uint32_t nextSurfaceNumber = 0x0404A304;
constexpr uint32_t nextBaselineNumber = 0x0404A032;
constexpr uint32_t nextRegionNumber = 0x0404A035;
// Fields for the templates of these names
constexpr uint32_t firstBaselineName = 0x0404A300;
constexpr uint32_t firstProfileName = 0x0404A301;
constexpr uint32_t firstAssemblyName = 0x0404A302;
constexpr uint32_t nameOfBaselineAlignment = 0x0404A031;
constexpr uint32_t nameOfRegionAssembly = 0x0404A034; // "" when the region has none

// The corridor itself
constexpr uint32_t rebuildsAutomatically = 0x0304A018;
constexpr uint32_t corridorIsOutOfDate = 0x0304A61B;
constexpr uint32_t ownCorridor = 0x0F04A015;
constexpr uint32_t isCorridor = 0x0304A017; // always
constexpr uint32_t corridorSurfaceSetting = 0x0204A200;

// A baseline, a region of it or an offset baseline of that: the context names it by its place
constexpr uint32_t baselineAlignmentName = 0x0404A606;
constexpr uint32_t regionAssemblyName = 0x0404A602;
constexpr uint32_t regionAlignmentName = 0x0404A603;
constexpr uint32_t regionProfileName = 0x0404A604;
constexpr uint32_t regionStart = 0x0204A002;
constexpr uint32_t regionEnd = 0x0204A003;
constexpr uint32_t offsetBaselineLine = 0x0404A605; // the name of its alignment or of its profile

// Whether the corridor has to do with what the context names
constexpr uint32_t runsAlongAlignment = 0x0304A013;
constexpr uint32_t usesAlignment = 0x0304A016; // offset baselines count too
constexpr uint32_t hasSurface = 0x0304A014;
constexpr uint32_t usesShapeCode = 0x0304A021;
// Surfaces that the context names by GUID or by name
constexpr uint32_t corridorSurfaceName = 0x0404A020;
constexpr uint32_t corridorSurfaceGuid = 0x1504A019;

// What commands offer for the regions of new corridors, beside their ends
constexpr uint32_t regionFrequency = 0x0204A004;
constexpr uint32_t offsetAlignmentCount = 0x0104A005;
constexpr uint32_t regionOffsetAlignment = 0x1004A006;
constexpr uint32_t offsetProfileCount = 0x0104A007;
constexpr uint32_t regionOffsetProfile = 0x1004A008;
constexpr uint32_t newBaselineAlignment = 0x1004A009;
constexpr uint32_t newBaselineProfile = 0x1004A010;

// Styles
constexpr uint32_t corridorStyle = 0x10047500;
constexpr uint32_t corridorSurfaceStyle = 0x1004A011;
constexpr uint32_t extractedLineCodeSetStyle = 0x1004A623;

// Feature lines that follow a corridor: what they keep, and what they answer
constexpr uint32_t followedRegion = 0x0104A404; // below 0: all
constexpr uint32_t followedPiece = 0x0104A407;
constexpr uint32_t followedPolygon = 0x0F04A406;
constexpr uint32_t joinedLine = 0x1204A409;
constexpr uint32_t corridorName = 0x0404A303;
constexpr uint32_t lineCode = 0x0404A400;
constexpr uint32_t lineOffsetAlignment = 0x0404A401;
constexpr uint32_t lineRegion = 0x0404A402;
constexpr uint32_t lineSide = 0x0404A405;

constexpr uint32_t regionLockMode = 0x0D04A61A; // 1 geometry, 2 station

/// A corridor that stays as it is: its feature lines are not formed anew.
constexpr uint32_t isStatic = 0x0304A607;

// What a corridor files among its attributes: unless it says otherwise, a value for each region or baseline
constexpr uint32_t targetChecksums = 0x0C04A61C; // one for each target in an attached drawing
constexpr uint32_t curveMidOrdinates = 0x0C04A61E;
constexpr uint32_t targetCurveMidOrdinates = 0x0C04A620;
constexpr uint32_t targetCurveFrequencies = 0x0C04A621;
constexpr uint32_t targetLayers = 0x0404A627;     // as JSON text, see subassembly/run/layer_records.h
constexpr uint32_t transitionGroups = 0x0404A628; // as JSON text
constexpr uint32_t stationFingerprints = 0x0C04A622;

} // namespace attr
