// An order that keeps neighbours in plan together.
#pragma once

#include <cstdint>

struct PlanBox;

/// The number of a point along a Hilbert curve: neighbours in this order are neighbours in plan.
uint64_t orderInPlan(int32_t column, int32_t row);
/// The number that the middle of a box has along the Hilbert curve, in whole units.
uint64_t orderInPlan(const PlanBox& box);
