// The texts of the module.
#pragma once

#include <cstdint>
#include <string>

/// By its number in texts/RvcRoadway130.json.
std::string roadwayText(int32_t number);

/// Who speaks, in the events of rebuilds.
constexpr int32_t corridorModeling = 1366;
