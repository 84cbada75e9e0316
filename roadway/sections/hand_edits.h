// What users have changed in a cross-section by hand, made again in a new one.
#pragma once

class RvcSubassemblyData;

/// Notes in an edited section how far its points were moved from where they lay before.
void noteMoves(RvcSubassemblyData& edited, const RvcSubassemblyData& before);

/// Moves points, and changes codes, in a new section of the same subassembly as users did in an edited one. False, and
/// it stays as it is: the two do not have the same points and links.
bool repeatEdits(const RvcSubassemblyData& edited, RvcSubassemblyData& section);
