// Attribute ids of the roadway state, group 0x06A.
#pragma once

#include <cstdint>

namespace attr {

constexpr uint32_t roadwayStateMode = 0x0106A000;
// A value out of the parameter sets, by subassembly and name
constexpr uint32_t parameterReferenceBool = 0x0306A100;
constexpr uint32_t parameterReferenceLong = 0x0106A101;
constexpr uint32_t parameterReferenceDouble = 0x0206A102;
constexpr uint32_t parameterReferenceString = 0x0406A103;

} // namespace attr
