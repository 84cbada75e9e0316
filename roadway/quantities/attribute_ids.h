// The attribute ids of quantities that the module owns.
#pragma once

#include <cstdint>

namespace attr {

// Criteria styles
constexpr uint32_t criteriaGroup = 0x1005F000;
constexpr uint32_t materialNameTemplate = 0x0405F002;
constexpr uint32_t defaultCriteria = 0x0F05F003;
constexpr uint32_t materialListNameTemplate = 0x0405F004;
constexpr uint32_t nextMaterialList = 0x0405F005;
constexpr uint32_t materialName = 0x0405F010;
constexpr uint32_t cutFactor = 0x0205F020;
constexpr uint32_t fillFactor = 0x0205F021;
constexpr uint32_t reUseFactor = 0x0205F022;
constexpr uint32_t materialSurfaceName = 0x0405F040;
constexpr uint32_t materialCorridorSurfaceName = 0x0405F041;
constexpr uint32_t materialCorridorShapeName = 0x0405F042;

// Commands
constexpr uint32_t appliesCurveCorrection = 0x03060001;
constexpr uint32_t curveCorrectionTolerance = 0x02060002;
constexpr uint32_t writesXmlReport = 0x03060003;
constexpr uint32_t volumeMethod = 0x0D060005;
constexpr uint32_t namesVerticalLink = 0x03060006;

// Reports of pay items
constexpr uint32_t reportType = 0x0D090020;
constexpr uint32_t reportExtents = 0x0D090021;
constexpr uint32_t reportSelectedItems = 0x03090022;
constexpr uint32_t reportBaselinePosition = 0x03090023;
constexpr uint32_t reportStyleSheet = 0x04090024;
constexpr uint32_t reportTableFont = 0x18090030;
constexpr uint32_t reportLengthType = 0x0D090031;
constexpr uint32_t reportPipeLengthType = 0x0D090032;
constexpr uint32_t reportIncludesFormula = 0x03090033;
constexpr uint32_t reportTableContent = 0x04090036;

// Pay items on areas
constexpr uint32_t areaHatchLayer = 0x10090025;
constexpr uint32_t areaHatchColour = 0x0E090026;
constexpr uint32_t areaUsesCurrentLook = 0x03090027;
constexpr uint32_t formulaLength = 0x02090028;
constexpr uint32_t formulaArea = 0x02090029;
constexpr uint32_t formulaCount = 0x01090034;
constexpr uint32_t formulaDepth = 0x02090035;

// Tables of volumes
constexpr uint32_t volumeTableStyle = 0x0F027014;
constexpr uint32_t volumeTableGap = 0x02027015;
constexpr uint32_t volumeTableRows = 0x01027016;
constexpr uint32_t volumeTableColumns = 0x01027017;
constexpr uint32_t volumeTableOrder = 0x0D027018;
constexpr uint32_t volumeTableIsSplit = 0x03027019;

} // namespace attr
