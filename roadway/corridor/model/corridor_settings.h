// Settings of the corridor commands: what a new corridor, region, surface or feature line begins with.
//
// Each command keeps its values in the drawing under "RvcCorridor\<command>"; what it lacks comes from "RvcCorridor",
// then from the drawing's own settings. Read them with `setting`.
#pragma once

#include "platform/host/rx/object.h"

#include <cstdint>
#include <string_view>

class CxDbDatabase;
class RvcDbSettings;

/// The path of the settings that all corridor commands share.
constexpr std::string_view corridorSettings = "RvcCorridor";
constexpr std::string_view exportToSolids = "RvcCorridor\\RvcExportCorridorToSolids";

/// Headings under which panels show attributes of corridors.
namespace headings {
inline constexpr ResourceText regions{3730}, featureLines{3732};
} // namespace headings

namespace attr {

// Where a new region has cross-sections
constexpr uint32_t alongTangents = 0x0204C001; // distances between them
constexpr uint32_t alongCurves = 0x0204C002;
constexpr uint32_t alongSpirals = 0x0204C003;
constexpr uint32_t alongProfileCurves = 0x0204C013;
constexpr uint32_t alongTargetCurves = 0x0204C066;
constexpr uint32_t curveOption = 0x0D04C068; // 0 at increments, 1 by mid-ordinate, 2 both
constexpr uint32_t curveMidOrdinate = 0x0204C065;
constexpr uint32_t targetCurveOption = 0x0D04C069; // 0 none, 1 at increments, 2 by mid-ordinate
constexpr uint32_t targetCurveMidOrdinate = 0x0204C067;
constexpr uint32_t atRangeStart = 0x0304C004;
constexpr uint32_t atRangeEnd = 0x0304C005;
constexpr uint32_t atGeometryPoints = 0x0304C006;
constexpr uint32_t atSuperelevation = 0x0304C007;
constexpr uint32_t atProfileGeometry = 0x0304C008;
constexpr uint32_t atProfileExtremes = 0x0304C009;
constexpr uint32_t atTargetGeometry = 0x0304C04F;
constexpr uint32_t atTargetEnds = 0x0304C064;

// What one region takes over from another
constexpr uint32_t matchAssemblies = 0x0304C050;
constexpr uint32_t matchTargets = 0x0304C051;
constexpr uint32_t matchFrequencies = 0x0304C052;
constexpr uint32_t matchSurfaces = 0x0304C05B;
constexpr uint32_t matchWidths = 0x0304C05C;
constexpr uint32_t matchElevations = 0x0304C05D;

// Objects made from feature lines of a corridor
constexpr uint32_t lineAlignmentTemplate = 0x0404C00B;
constexpr uint32_t lineProfileTemplate = 0x0404C00C;
constexpr uint32_t createsProfile = 0x0304C00E;
constexpr uint32_t smoothsLines = 0x0304C016;

constexpr uint32_t slopePatternStyle = 0x1004C00D;
constexpr uint32_t linesCrossBaseline = 0x0304C037;

// Where cross-sections that overlap at a corner are cleaned up: between tangents, or between a tangent and a curve
constexpr uint32_t cleansTangentsInside = 0x0304C06A;
constexpr uint32_t cleansTangentsOutside = 0x0304C07C;
constexpr uint32_t cleansCurvesInside = 0x0304C06B;
constexpr uint32_t cleansCurvesOutside = 0x0304C07B;

// Roads that renew an old pavement
constexpr uint32_t leftLanes = 0x0104C06D;
constexpr uint32_t rightLanes = 0x0104C06E;
constexpr uint32_t laneWidth = 0x0204C07A;
constexpr uint32_t lanesShareSlope = 0x0304C070;
constexpr uint32_t idealSlope = 0x0204C06F;
constexpr uint32_t slopeTolerance = 0x0204C072;
constexpr uint32_t usesSuperelevation = 0x0304C073;
constexpr uint32_t gradientLimit = 0x0204C074; // percent
constexpr uint32_t laneBreakLimit = 0x0204C079;
constexpr uint32_t millAndLevel = 0x0D04C075; // 0 both, 1 level only, 2 mill only
constexpr uint32_t overlayDepth = 0x0204C076;
constexpr uint32_t leastLevelDepth = 0x0204C077;
constexpr uint32_t leastMillDepth = 0x0204C078;

// Solids that are exported: what they begin with, and the fields of which their layers' names are made
constexpr uint32_t solidLayerTemplate = 0x0404A60A;
constexpr uint32_t solidColour = 0x0E04A611;
constexpr uint32_t solidRegionStart = 0x0204A60B;
constexpr uint32_t solidRegionEnd = 0x0204A60C;
constexpr uint32_t solidCodeNames = 0x0404A60D;
constexpr uint32_t solidShapeCodes = 0x0404D20F; // a field without a row of its own here
constexpr uint32_t solidShapeIndex = 0x0104A60E;
constexpr uint32_t solidRegionName = 0x0404A610;
constexpr uint32_t solidSubassemblyName = 0x0404A612;
constexpr uint32_t solidCorridorName = 0x0404A613;
constexpr uint32_t solidLinkCodes = 0x0404A614;
constexpr uint32_t solidSide = 0x0404A615;

// How a selected region is marked
constexpr uint32_t marksBaseline = 0x0304C040;
constexpr uint32_t baselineColour = 0x0E04C041;
constexpr uint32_t baselineLineweight = 0x0104C042;
constexpr uint32_t marksBoundary = 0x0304C043;
constexpr uint32_t boundaryColour = 0x0E04C044;
constexpr uint32_t boundaryLineweight = 0x0104C045;
constexpr uint32_t marksTargets = 0x0304C046;
constexpr uint32_t targetColour = 0x0E04C047;
constexpr uint32_t targetLineweight = 0x0104C048;
constexpr uint32_t marksAssembly = 0x0304C04C;
constexpr uint32_t assemblyColour = 0x0E04C04D;
constexpr uint32_t assemblyLineweight = 0x0104C04E;

} // namespace attr

/// Whether feature lines in a drawing may change to the other side of their baseline.
bool mayLinesCrossBaseline(CxDbDatabase* drawing);

// ---- What only other modules call
namespace RvcCsiCorridor {

/// Fills in where a new region has cross-sections. False for null and for an object in no drawing.
bool setFrequencyDefaults(RvcDbSettings* settings);

} // namespace RvcCsiCorridor
