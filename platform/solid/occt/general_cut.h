// What the library of the general kernel offers.
#pragma once

#include "platform/solid/skin.h"

namespace Kgm {

/// Takes any solid out of another. Answers why it failed, else an empty text. Faces of the result are flat: ruled ones
/// become triangles around their middle, which keeps the volume.
using GeneralCut = std::string(const Skin& from, const Skin& hole, Skin& result);

constexpr const char* generalCutName = "rvcGeneralCut";

} // namespace Kgm
