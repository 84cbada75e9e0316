// Attribute ids of the rules by which the profile of a side road leads into the main one. Intersections answer them.
#pragma once

#include <cstdint>

namespace attr {

constexpr uint32_t ixAppliesGradeRules = 0x0307A080;
constexpr uint32_t ixMaximumGrade = 0x0207A081;
constexpr uint32_t ixMaximumGradeChange = 0x0207A082;
constexpr uint32_t ixDistanceRuleType = 0x0D07A083; // 1: they hold within ixDistance, 2: only on the main road
constexpr uint32_t ixDistance = 0x0207A084;

} // namespace attr
