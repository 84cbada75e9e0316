// Attribute ids of whatever is drawn in the styles of its codes.
#pragma once

#include <cstdint>

namespace attr {

constexpr uint32_t codeSetStyle = 0x1004A201;
constexpr uint32_t codeSetStyleName = 0x0404A202; // another way to say the same

} // namespace attr
