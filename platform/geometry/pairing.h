// Finding what goes on as what between two places.
#pragma once

#include "platform/geometry/plan_box.h"

#include <utility>

/// Pairs the things of two rows in their order so that all of them together move and grow least. Those of the longer
/// row that are left over have no partner, and grow out of nothing. Gives the places of both in their rows.
std::vector<std::pair<size_t, size_t>> pairInOrder(std::span<const PlanBox> from, std::span<const PlanBox> to);
