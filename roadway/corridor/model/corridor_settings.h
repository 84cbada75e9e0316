// Settings of the corridor commands: what a new corridor, region, surface or feature line begins with.
//
// Each command keeps its values in the drawing under "RvcCorridor\<command>"; what it lacks comes from "RvcCorridor",
// then from the drawing's own settings. Read them with `setting`.
#pragma once

#include <cstdint>
#include <string_view>

class RvcDbSettings;

/// Where all its commands look.
constexpr std::string_view corridorSettings = "RvcCorridor";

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

namespace RvcCsiCorridor {

/// Fills in where a new region has cross-sections. False for null and for an object in no drawing.
bool setFrequencyDefaults(RvcDbSettings* settings);

} // namespace RvcCsiCorridor
