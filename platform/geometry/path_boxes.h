// Finds the few pieces of a long path that matter for something else, in plan.
#pragma once

#include "platform/geometry/curves.h"
#include "platform/geometry/plan_box.h"

#include <vector>

/// A box for each piece, grown by a margin.
PlanBoxTree boxesAround(const CurvePath& path, double margin);

/// The numbers of the boxes that an endless line passes, ascending.
std::vector<size_t> boxesAlong(const PlanBoxTree& boxes, const CxGePoint2d& from, const PlanVector& along);
/// The numbers of the boxes that touch another one, ascending.
std::vector<size_t> boxesTouching(const PlanBoxTree& boxes, const PlanBox& box);
