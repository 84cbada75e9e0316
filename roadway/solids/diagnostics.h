// Draws into the working drawing what solids and sections are worked out with, and writes it down, for people who look
// for a fault.
#pragma once

#include "platform/host/db/object_id.h"
#include "platform/solid/journal.h"

#include <memory>
#include <string_view>

class RvcDbCorridor;

/// Notes what the solid kernel is asked to do, as long as the answer lives. Null: the notes are not wanted.
std::unique_ptr<Kgm::Journal> kernelJournal(bool isWanted, const std::string& folder);

/// Adds a body to the working drawing; null when there is no body, or no drawing.
CxDbObjectId addBodyToDatabase(const Kgm::Body& body);

// ---- What only other modules call
/// Adds an upright wall, 100 high, over the line between two points, as sections are cut along it.
void addCuttingPlaneSheet(const CxGePoint3d& from, const CxGePoint3d& to);
/// Sweeps a box of 10 by 2 by 20 with a code on each edge: who sees it knows that the solid kernel works.
void runLoftSelfTest();
/// Draws the ground that the leaves of a region's search tree cover, and what is swept between the stations of each. A
/// name chooses an offset baseline.
void drawSearchTree(const RvcDbCorridor& corridor, uint32_t baseline, uint32_t region, std::string_view offset = {});
