// What the library of the general kernel offers.
#pragma once

#include "platform/solid/skin.h"

namespace Kgm {

/// Takes any solid out of another; false when that failed. Faces of the result are flat: ruled ones become triangles
/// around their middle, which keeps the volume.
using GeneralCut = bool(const Skin& from, const Skin& hole, Skin& result);

constexpr const char* generalCutName = "rvcGeneralCut";

} // namespace Kgm
