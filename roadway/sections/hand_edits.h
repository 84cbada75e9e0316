// What users have changed in a cross-section by hand, made again in a new one.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

class RvcSubassemblyData;
class RvcVantrelRoadwayParams;

/// Notes in an edited section how far its points were moved from where they lay before.
void noteMoves(RvcSubassemblyData& edited, const RvcSubassemblyData& before);

/// Moves points, and changes codes, in a new section of the same subassembly as users did in an edited one. False, and
/// it stays as it is: the two do not have the same points and links.
bool repeatEdits(const RvcSubassemblyData& edited, RvcSubassemblyData& section);

/// How many of the last points of a section users have put on links, see RvcSubassemblyData::splitLink. At each of them
/// begins one of as many last links.
uint32_t splitCount(const RvcSubassemblyData& section);

/// Takes what users have entered for a run over into the new section, beside the values that this ran with. Where a
/// transition drives a parameter, the entered value waits in the section until nothing drives it any more.
void repeatEntered(const RvcVantrelRoadwayParams& entered, RvcSubassemblyData& section);
/// The parameter of a section, a point, whose x is the value that waits for another parameter.
std::string nameOfWaiting(std::string_view parameter);
