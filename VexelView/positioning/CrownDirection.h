#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelView/positioning/Geometry.h"

namespace positioning {

/// The direction near `axis` along which the crown covers the least area: the way it would go on. Unit length.
Vec GetCrownMinimalAreaDirection(xPolyData* crown, const Vec& axis);

}  // namespace positioning
