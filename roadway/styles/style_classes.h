// The classes of styles that corridors and what they are made of are drawn with.
#pragma once

#include "platform/styles/style.h"

namespace styles {
inline constexpr StyleClass corridor{"RvcDbCorridorStyle", 3762};
inline constexpr StyleClass subassembly{"RvcDbSubAssemblyStyle", 282};
inline constexpr StyleClass assembly{"RvcDbAssemblyStyle", 280};
/// The class of styles that say how points, links and shapes look, by their codes.
inline constexpr StyleClass codeSet{"RvcDbRoadwayStyleSet", 60100};
inline constexpr StyleClass link{"RvcDbRoadwayLinkStyle", 60101};
inline constexpr StyleClass shape{"RvcDbRoadwayShapeStyle", 60102};
} // namespace styles
