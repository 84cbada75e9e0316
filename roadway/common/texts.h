// The texts of the module.
#pragma once

#include <cstdint>
#include <string>

/// By its number in texts/RvcRoadway130.json.
std::string roadwayText(int32_t number);
