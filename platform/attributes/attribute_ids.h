// The attribute ids that the platform owns.
//
// Bits 24 to 30 of an id give the type of its value (see attribute.h), bits 12 to 23 the group. Ids whose meaning only
// their owners know carry a neutral name ("profileOption"): such values are kept and handed on.
#pragma once

#include <cstdint>

namespace attr {

// Every object
constexpr uint32_t name = 0x0A001003;
constexpr uint32_t description = 0x04001005;
constexpr uint32_t nextNumber = 0x0400101E; // counts on with every request, see name_templates.h
constexpr uint32_t styleType = 0x04001060;  // what a class of styles calls itself
constexpr uint32_t parentAttributes = 0x04001022;
constexpr uint32_t tableKind = 0x0A001007;
constexpr uint32_t side = 0x0D001058;     // 1 left, 2 right
constexpr uint32_t leftWord = 0x18001047; // what a drawing calls its sides
constexpr uint32_t rightWord = 0x18001048;
constexpr uint32_t material = 0x1005E008;
constexpr uint32_t oldMaterial = 0x1005E007;
constexpr uint32_t belongsToOther = 0x0300102A; // made by a style or corridor for itself, not listed
constexpr uint32_t followsSource = 0x03001030;  // an alignment made from a feature line
constexpr uint32_t withoutResults = 0x03001080; // the corridor is saved without what its rebuild computed
constexpr uint32_t offsetFormat = 0x02001001;   // carry the format of a value, never the value itself
constexpr uint32_t elevationFormat = 0x02001002;
constexpr uint32_t percentFormat = 0x02001026;

// Parameters, asked by the name in the context
constexpr uint32_t parameterBool = 0x03001040;
constexpr uint32_t parameterInteger = 0x01001041;
constexpr uint32_t parameterDouble = 0x02001042;
constexpr uint32_t parameterText = 0x04001043;
constexpr uint32_t parameterPoint = 0x08001044;
constexpr uint32_t parameterObject = 0x05001045;

// Layers of new objects
constexpr uint32_t layer = 0x04028000;
constexpr uint32_t layerModifier = 0x01028001; // where layerText goes: 0 nowhere, 1 before, 2 after the layer name
constexpr uint32_t layerText = 0x04028002;
constexpr uint32_t layerAtOnce = 0x03028003;
constexpr uint32_t oldLayer = 0x04028004; // the same four in drawings of object version 509 and before
constexpr uint32_t oldLayerModifier = 0x01028005;
constexpr uint32_t oldLayerText = 0x04028006;
constexpr uint32_t oldLayerAtOnce = 0x03028007;

// Labels: settings of one label
constexpr uint32_t labelStyle = 0x1000B400; // null: the display chooses
constexpr uint32_t labelVisible = 0x0300B003;
constexpr uint32_t labelFlipped = 0x0300B04F;
constexpr uint32_t labelPinned = 0x0300B213;
constexpr uint32_t dragOffset = 0x0900B208;
constexpr uint32_t placeMode = 0x0D00B219;
constexpr uint32_t placeDistance = 0x0200B21A;
constexpr uint32_t labelSpacing = 0x0200B508;

// Labels: kinds
constexpr uint32_t linkLabel = 0x0F00B456;
constexpr uint32_t pointLabel = 0x0F00B457;
constexpr uint32_t shapeLabel = 0x0F00B458;
constexpr uint32_t intersectionLabel = 0x0F00B579;
constexpr uint32_t sectionPointLabel = 0x0F00B599;

// Labels: what label entities hold
constexpr uint32_t groupLabelStyle = 0x10066007;
constexpr uint32_t featureLabelStyle = 0x1006600D;
constexpr uint32_t labelledName = 0x04066011;

// Labels: styles and their components
constexpr uint32_t labelledClass = 0x0400101A;
constexpr uint32_t labelOrientation = 0x0D00B020;
/// Which point of the text lies at the anchor: 0 to 8, row by row from the top left.
constexpr uint32_t textPlace = 0x0D00B02E;
constexpr uint32_t textPlace2 = 0x0D00B02F; // kept only
constexpr uint32_t textHeight = 0x0200B009;
constexpr uint32_t textGap = 0x0200B026;      // along the text, from the anchor to its nearer end
constexpr uint32_t textDistance = 0x0200B031; // upwards from the anchor, as the text is read
constexpr uint32_t lineLength = 0x0200B032;
constexpr uint32_t lineAngle = 0x0200B00C;
constexpr uint32_t lineAnchor = 0x0D00B03B;
constexpr uint32_t labelContents = 0x1800B015; // a template, see name_templates.h

// Labels: places that the labelled object answers
constexpr uint32_t linkStart = 0x0800B101;
constexpr uint32_t linkMiddle = 0x0800B102;
constexpr uint32_t linkEnd = 0x0800B103;
constexpr uint32_t lineFoot = 0x0800B10A; // the start of a line component
constexpr uint32_t pointTop = 0x0800B180; // top and bottom: on the edges of the section view
constexpr uint32_t pointBottom = 0x0800B181;
constexpr uint32_t linkStartTop = 0x0800B182;
constexpr uint32_t linkStartBottom = 0x0800B183;
constexpr uint32_t linkMiddleTop = 0x0800B184;
constexpr uint32_t linkMiddleBottom = 0x0800B185;
constexpr uint32_t linkEndTop = 0x0800B186;
constexpr uint32_t linkEndBottom = 0x0800B187;
constexpr uint32_t labelAnchor = 0x0800B200;
constexpr uint32_t labelDirection = 0x0900B201;
constexpr uint32_t labelPlace = 0x0800B203;
constexpr uint32_t isDragged = 0x0300B204;
constexpr uint32_t anchorUndragged = 0x0800B207;
constexpr uint32_t labelPlace2 = 0x0800B209;
constexpr uint32_t placedStart = 0x0800B20B;
constexpr uint32_t placedEnd = 0x0800B20C;
constexpr uint32_t placedMiddle = 0x0800B20D;
constexpr uint32_t groupAnchor = 0x0800B600;
constexpr uint32_t groupPlace = 0x0800B601;

// Marker styles, and the styles of all points, links and shapes
constexpr uint32_t markerSize = 0x02050001;
constexpr uint32_t markerRotation = 0x02050005;
constexpr uint32_t markerSymbol = 0x01050006;
constexpr uint32_t markerSymbolKind = 0x01050007;
constexpr uint32_t markerOption = 0x01050008;
constexpr uint32_t markerOffset = 0x08050009;
constexpr uint32_t markerMode = 0x0D05000A;
constexpr uint32_t markerBlock = 0x1005000B;
constexpr uint32_t allMarkerStyles = 0x10050000;
constexpr uint32_t allLinkStyles = 0x10052000;
constexpr uint32_t allShapeStyles = 0x10054000;

// Styles and label sets of new objects
constexpr uint32_t featureLineStyle = 0x0F038013;
constexpr uint32_t alignmentStyle = 0x1000D000;
constexpr uint32_t alignmentLabelSet = 0x0F03D001;
constexpr uint32_t newAlignmentLabelSet = 0x1000D634;
constexpr uint32_t profileStyle = 0x0F02F003;
constexpr uint32_t profileLabelSet = 0x0F02F002;
constexpr uint32_t newProfileLabelSet = 0x1000FF22;
constexpr uint32_t criteriaShapeStyle = 0x0F06800A;

// Alignments and profiles
constexpr uint32_t startStation = 0x0200D004;
constexpr uint32_t endStation = 0x0200D005;
constexpr uint32_t station = 0x0200D020; // with station equations
constexpr uint32_t rawStation = 0x0200D021;
constexpr uint32_t stationText = 0x0400D027;
constexpr uint32_t offset = 0x0200D188;
constexpr uint32_t alignmentName = 0x0400FF50;
constexpr uint32_t parentName = 0x0402B001;
constexpr uint32_t parentOffset = 0x0200F101;
constexpr uint32_t profileSlope = 0x0200FF40;
constexpr uint32_t samplesSurface = 0x0300FB00;
constexpr uint32_t sampledSurface = 0x0F00F100;
constexpr uint32_t keepsFollowing = 0x0300D012;
constexpr uint32_t startFollows = 0x0D00D009; // 2: nothing
constexpr uint32_t endFollows = 0x0D00D011;
constexpr uint32_t offsetOption = 0x030343D2;
constexpr uint32_t creationOption = 0x0300D62A;
constexpr uint32_t creationLength = 0x0200D386;
constexpr uint32_t creationOption2 = 0x0300D632;
constexpr uint32_t creationOption3 = 0x0300D633;
constexpr uint32_t creationChoice = 0x0D00D616;
constexpr uint32_t creationChoice2 = 0x0D00D617;
constexpr uint32_t creationKind = 0x0D00D008;
constexpr uint32_t profileOption = 0x0300FF23;
constexpr uint32_t profileOption2 = 0x0300FF24;
constexpr uint32_t profileChoice = 0x0D00FF33;
constexpr uint32_t trafficSide = 0x0D0343D7; // 0 right, 1 left
constexpr uint32_t roadProfile = 0x0F07A006;
constexpr uint32_t firstAlignment = 0x0F07A007;
constexpr uint32_t secondAlignment = 0x0F07A008;

// Surfaces
constexpr uint32_t surfaceElevation = 0x02011104;
constexpr uint32_t surfaceByName = 0x0F011004;
constexpr uint32_t surfaceByGuid = 0x0F02C026;
constexpr uint32_t surfaceTriangles = 0x2202C106;
constexpr uint32_t rebuildsItself = 0x03011006;

// Feature lines
constexpr uint32_t lineOption = 0x03038030;
constexpr uint32_t lineOption2 = 0x03038014;
constexpr uint32_t lineLinked = 0x03038024;
constexpr uint32_t lineOption3 = 0x03038037;
constexpr uint32_t lineChoice = 0x0D038023;
constexpr uint32_t lineLayer = 0x0A038032;
constexpr uint32_t lineStep = 0x02038034;
constexpr uint32_t lineStep2 = 0x02038035;
constexpr uint32_t lineStep3 = 0x02038036;
constexpr uint32_t arcTolerance = 0x02038039;
constexpr uint32_t lineStart = 0x02038160;
constexpr uint32_t lineEnd = 0x02038161;

// Sample lines, sections and section views
constexpr uint32_t leftEndOffset = 0x0202A009;
constexpr uint32_t rightEndOffset = 0x0202A00A;
constexpr uint32_t sampleStation = 0x0202A01B;
constexpr uint32_t verticalFactor = 0x02016001;
constexpr uint32_t pointLabelsOn = 0x0D01D024;
constexpr uint32_t flaggedLabelsOn = 0x0301D029;
constexpr uint32_t lowestOffset = 0x0202C001;
constexpr uint32_t highestOffset = 0x0202C002;
constexpr uint32_t sectionStation = 0x0202C004;
constexpr uint32_t sectionKind = 0x0D02C005;
constexpr uint32_t sectionMode = 0x0D02C006;
constexpr uint32_t sectionText = 0x0402C009;
constexpr uint32_t sectionLow = 0x0202C00E;
constexpr uint32_t sectionHigh = 0x0202C00F;
constexpr uint32_t sectionNameTemplate = 0x0402C010;
constexpr uint32_t sectionStyle = 0x1002C011;
constexpr uint32_t sectionSource = 0x0F02C027;
constexpr uint32_t sourceName = 0x0402C028;
constexpr uint32_t sourceName2 = 0x0402C02A;
constexpr uint32_t codesAtPlace = 0x0402C02B;
constexpr uint32_t pointNumber = 0x0102C115;
constexpr uint32_t pointView = 0x1A02C10F;
constexpr uint32_t oldLabelReferences = 0x1900D751;

} // namespace attr
