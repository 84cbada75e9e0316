// Settings of the section editor: what its windows show of a cross-section, its grid and its station slider.
//
// A drawing keeps them under `sectionViewSettings`. Read them with `setting`.
#pragma once

#include <cstdint>
#include <string_view>

class RvcDbSettings;

constexpr std::string_view sectionViewSettings = "RvcCorridor\\RvcViewEditCorridorSection";

namespace attr {

constexpr uint32_t arrangesViewports = 0x0304C060;
constexpr uint32_t sectionViewScale = 0x0204C00A; // size of the window to that of the section
constexpr uint32_t rebuildsLittleOnExit = 0x0304C00F;
constexpr uint32_t hidesOtherLayers = 0x0304C010;
constexpr uint32_t rebuildsOnEdit = 0x0304C011;
constexpr uint32_t sectionViewCodeSetStyle = 0x0F04C012;
constexpr uint32_t frontClipDistance = 0x0204C014; // ahead of the section, above 0
constexpr uint32_t backClipDistance = 0x0204C015;  // behind it, below 0
constexpr uint32_t widthWithoutRegion = 0x0204C053;

constexpr uint32_t showsSlider = 0x0304C025;
constexpr uint32_t sliderColour = 0x0E04C054;
constexpr uint32_t profileSliderColour = 0x0E04C055;

constexpr uint32_t showsHorizontalGrid = 0x0304C017;
constexpr uint32_t showsVerticalGrid = 0x0304C018;
constexpr uint32_t horizontalGridInterval = 0x0204C019; // between vertical lines
constexpr uint32_t verticalGridInterval = 0x0204C01A;   // between horizontal lines
constexpr uint32_t adaptsGrid = 0x0304C061;
constexpr uint32_t majorLineEvery = 0x0104C062;
constexpr uint32_t gridColour = 0x0E04C01B;
constexpr uint32_t majorGridColour = 0x0E04C063;
constexpr uint32_t showsCentreAxis = 0x0304C01C;
constexpr uint32_t centreAxisColour = 0x0E04C023;
constexpr uint32_t axisAtProfile = 0x0304C01D;
constexpr uint32_t gridTextStyle = 0x1004C01E;
constexpr uint32_t gridTextColour = 0x0E04C01F;
constexpr uint32_t gridTextHeight = 0x0204C024; // a part of the window's height
constexpr uint32_t labelsCentreAxis = 0x0304C021;

} // namespace attr

namespace RvcCsiCorridor {

/// Fills in what the editor begins with, and mends clip distances on the wrong side of the section. False for null and
/// for an object in no drawing.
bool setSectionViewDefaults(RvcDbSettings* settings, bool adaptsGrid);

} // namespace RvcCsiCorridor
