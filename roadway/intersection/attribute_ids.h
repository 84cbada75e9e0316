// Attribute ids of intersections, groups 0x07A and 0x07B, and of the settings with which they are made.
#pragma once

#include "platform/profiles/attribute_ids.h"

#include <cstdint>

namespace attr {

// Roads and quadrants
constexpr uint32_t ixAlignments = 0x1907A000;
// Ids must differ from one another. Equal labels in one switch do not compile, but equal ids that
// are handled in different places would be mixed up without notice. The values do not follow the
// order of the list, so look through all of it before adding one.
constexpr uint32_t ixAlignmentName = 0x0A07A001;
constexpr uint32_t ixAlignmentDescription = 0x0407A002;
constexpr uint32_t ixProfileName = 0x0A07A003;
constexpr uint32_t ixProfileDescription = 0x0407A004;
constexpr uint32_t ixProfileElevation = 0x0207A005;
// Can be set; the first number in the context is then the number of the quadrant.
constexpr uint32_t ixQuadrantName = 0x0407A010;
constexpr uint32_t ixIncomingLeg = 0x0F07A011;
constexpr uint32_t ixOutgoingLeg = 0x0F07A012;
constexpr uint32_t ixIncomingLegProfile = 0x0F07A061;
constexpr uint32_t ixOutgoingLegProfile = 0x0F07A062;
constexpr uint32_t ixAngle = 0x0207A013;
constexpr uint32_t ixName = 0x0407A070;
constexpr uint32_t ixIncomingLegName = 0x0407A071;
constexpr uint32_t ixOutgoingLegName = 0x0407A072;
constexpr uint32_t ixMainAlignmentName = 0x0407A0A0;
constexpr uint32_t ixSideAlignmentName = 0x0407A0A1;
constexpr uint32_t ixMainStation = 0x0207A0A2;
constexpr uint32_t ixSideStation = 0x0207A0A3;
constexpr uint32_t ixMainProfileName = 0x0407A0A6;
constexpr uint32_t ixSideProfileName = 0x0407A0A7;
constexpr uint32_t ixRoadKind = 0x0D07A060;
constexpr uint32_t ixRegionKind = 0x0D07A0A8;
constexpr uint32_t ixQuadrantLocation = 0x0D07A0A4;
// Ends in the same digits as ixOutgoingTransitionType, 0x0D07A034, but differs before them, so
// compare whole ids.
constexpr uint32_t ixRegionAssemblyName = 0x0404A034; // answered by the corridor

constexpr uint32_t stationDecimals = 0x010342C1; // with which a drawing shows stations

// Offset lines of a road, with road and side in the context
constexpr uint32_t ixOffsetOrigin = 0x0D07A050;
// Setting it also marks the edge as assigned. The road's own alignment is refused.
constexpr uint32_t ixOffsetAlignment = 0x0F07A051;
// Set as a size: its sign is dropped and the side gives the new one. It is refused when the edge
// is no offset line of this road.
constexpr uint32_t ixOffsetDistance = 0x0207A052;
// Travels as an int32_t, like ixOffsetOrigin, and takes just the made and assigned values of
// OffsetLineOrigin.
constexpr uint32_t ixOffsetProfileOrigin = 0x0D07A090;
// Takes a profile of the edge's present alignment, and not the profile of the road itself.
constexpr uint32_t ixOffsetProfile = 0x0F07A091;
// Can be set only while the profile of the edge has offset data.
constexpr uint32_t ixOffsetProfileSlope = 0x0207A092;

// Creation: lengths, what is made, edges
constexpr uint32_t ixGradeRuleType = 0x0D07A014;
constexpr uint32_t ixLengthAtMainRoad = 0x0207A015;
constexpr uint32_t ixLengthAtSideRoad = 0x0207A016;
constexpr uint32_t ixMakesCurbReturns = 0x0307A017;
constexpr uint32_t ixMakesProfiles = 0x0307A018;
constexpr uint32_t ixMakesRegions = 0x0307A019;
constexpr uint32_t ixMainLeftOffset = 0x0207A01A;
constexpr uint32_t ixMainRightOffset = 0x0207A01B;
constexpr uint32_t ixSideLeftOffset = 0x0207A01C;
constexpr uint32_t ixSideRightOffset = 0x0207A01D;
constexpr uint32_t ixMainLeftSlope = 0x0207A01E;
// Follows 0x0207A01E, with 01F left out, so the ids of a group cannot be reached by counting up
// from its first.
constexpr uint32_t ixMainRightSlope = 0x0207A020;
constexpr uint32_t ixSideLeftSlope = 0x0207A021;
constexpr uint32_t ixSideRightSlope = 0x0207A022;
constexpr uint32_t ixOffsetLength = 0x0D07A0B0; // 1: up to the ends of the junction, 2: all along the road

// Curb returns
constexpr uint32_t ixCurbReturnType = 0x0D07A023;
constexpr uint32_t ixFilletRadius = 0x0207A0B1;
constexpr uint32_t ixRadius1 = 0x0207A024;
constexpr uint32_t ixRadius2 = 0x0207A025;
constexpr uint32_t ixRadius3 = 0x0207A026;
// The lengths lie at 074 and 075, far from the radii at 024 to 026: the list is ordered by
// meaning, not by value.
constexpr uint32_t ixLength1 = 0x0207A074;
constexpr uint32_t ixLength3 = 0x0207A075;
constexpr uint32_t ixChamferIncoming = 0x0207A027;
// Not next to its partner at 027, as 028 belongs to ixWidensIncoming.
constexpr uint32_t ixChamferOutgoing = 0x0207A073;

// Lanes that widen
constexpr uint32_t ixWidensIncoming = 0x0307A028;
constexpr uint32_t ixWidensOutgoing = 0x0307A031;
// The ids from here to ixReverseRadius name no direction. 0x0207A0B2 here and 0x0207A029 and
// 0x0207A032 below are three separate attributes, and code that handles one does not catch the
// others.
constexpr uint32_t ixWidenedOffset = 0x0207A0B2;
constexpr uint32_t ixWidenedLength = 0x0207A0B3;
constexpr uint32_t ixTransitionType = 0x0D07A0B4;
// This one and ixTaperRatio have no counterparts among the incoming and outgoing ids below.
constexpr uint32_t ixLinearType = 0x0D07A0B5;
constexpr uint32_t ixTransitionLength = 0x0207A0B6;
constexpr uint32_t ixTaperRatio = 0x0207A0B7;
constexpr uint32_t ixTransitionRadius1 = 0x0207A0B8;
constexpr uint32_t ixTransitionRadius2 = 0x0207A0B9;
constexpr uint32_t ixReverseRadius = 0x0207A0BA;
// Lanes that widen towards the junction, and away from it
constexpr uint32_t ixIncomingWidenedOffset = 0x0207A029;
constexpr uint32_t ixIncomingWidenedLength = 0x0207A02A;
constexpr uint32_t ixIncomingTransitionType = 0x0D07A02B;
constexpr uint32_t ixIncomingTransitionLength = 0x0207A02C;
constexpr uint32_t ixIncomingTransitionRadius1 = 0x0207A02D;
constexpr uint32_t ixIncomingTransitionRadius2 = 0x0207A02E;
constexpr uint32_t ixIncomingReverseRadius = 0x0207A030;
// The outgoing ids are no fixed step away from the incoming ones. From 029 to 032 the step is 9,
// and it stays so up to the second radius, 02E to 037; the reverse radius goes from 030 to 038, a
// step of 8. Name the id instead of computing it.
constexpr uint32_t ixOutgoingWidenedOffset = 0x0207A032;
constexpr uint32_t ixOutgoingWidenedLength = 0x0207A033;
constexpr uint32_t ixOutgoingTransitionType = 0x0D07A034;
constexpr uint32_t ixOutgoingTransitionLength = 0x0207A035;
constexpr uint32_t ixOutgoingTransitionRadius1 = 0x0207A036;
constexpr uint32_t ixOutgoingTransitionRadius2 = 0x0207A037;
constexpr uint32_t ixOutgoingReverseRadius = 0x0207A038;

// Profiles that go on beyond the junction
constexpr uint32_t ixExtendsIncomingProfile = 0x0307A039;
constexpr uint32_t ixIncomingExtension = 0x0207A03A;
constexpr uint32_t ixExtendsOutgoingProfile = 0x0307A03B;
constexpr uint32_t ixOutgoingExtension = 0x0207A03C;
constexpr uint32_t ixKeepsIncomingGrade = 0x0307A03D;
constexpr uint32_t ixKeepsOutgoingGrade = 0x0307A03E;

// Styles and label sets
constexpr uint32_t ixStyle = 0x1007B000;
constexpr uint32_t ixMarkerStyle = 0x1007B001;
constexpr uint32_t ixOffsetAlignmentStyle = 0x1007B002;
constexpr uint32_t ixCurbReturnStyle = 0x1007B003;
constexpr uint32_t ixOffsetProfileStyle = 0x1007B004;
constexpr uint32_t ixCurbReturnProfileStyle = 0x1007B005;
constexpr uint32_t ixLabelStyle = 0x1007B006;
constexpr uint32_t ixOffsetAlignmentLabelSet = 0x1007B007;
constexpr uint32_t ixCurbReturnLabelSet = 0x1007B008;
constexpr uint32_t ixOffsetProfileLabelSet = 0x1007B009;
constexpr uint32_t ixCurbReturnProfileLabelSet = 0x1007B00A;
// Has 07C where the styles above have 07B, which keeps it apart from ixMarkerStyle, 0x1007B001.
constexpr uint32_t ixLocationLabelStyle = 0x1007C001;

// Name templates
constexpr uint32_t ixNameTemplate = 0x0407A063;
// The templates run without a gap from 063 to 069. In this list 06A comes next and is free, while
// 070 is ixName.
constexpr uint32_t ixOffsetAlignmentNameTemplate = 0x0407A064;
constexpr uint32_t ixCurbReturnNameTemplate = 0x0407A065;
constexpr uint32_t ixOffsetProfileNameTemplate = 0x0407A066;
constexpr uint32_t ixCurbReturnProfileNameTemplate = 0x0407A067;
constexpr uint32_t ixRegionNameTemplate = 0x0407A068;
constexpr uint32_t ixQuadrantNameTemplate = 0x0407A069;

} // namespace attr

// Names the settings that commandSettings looks up when an edit has to create an offset line or
// its profile. The doubled backslash is a single one in the string. It stands outside `attr`, so
// it is used without that prefix, and `inline` makes it one variable for the whole program.
inline constexpr const char* createIntersectionSettings = "RvcIntersection\\RvcCreateIntersection";
