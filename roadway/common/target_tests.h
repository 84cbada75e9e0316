// Small questions of other modules about objects that subassemblies may reach for.
#pragma once

#include "platform/alignments/superelevation.h"
#include "platform/framework/object_reference.h"

#include <map>
#include <span>
#include <string>
#include <vector>

/// Whether the target lies, somewhere along a road, within the distance straight across. It is measured from a line
/// that runs `back` to the right of the road, at the stations that are given. Alignments that cross the road and
/// networks that are connected with it always lie within reach.
bool isTargetWithinReach(const TesObjectReference& target, CxDbObjectId road, std::span<const double> stations,
                         double back, double distance);

/// The side of a road on which alignments and pipe networks lie; both when they cross the road or its straight
/// extension, or when nobody can tell. Other targets have no entry.
std::map<CxDbObjectId, AlignmentSide> classifyTargetSides(std::span<const TesObjectReference> targets,
                                                          CxDbObjectId road);

/// Names a target in lists that outlive it: the file of its drawing if that is attached, and its handle. "" for none.
std::string targetObjectKey(const TesObjectReference& target);
