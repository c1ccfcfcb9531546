#pragma once

#include "VexelCAD/library/teeth/LibraryTooth.h"

namespace teeth {

/// A tooth of mean size and shape, of the upper right or lower left quadrant; the others are mirror images.
LibraryTooth MakeGenericTooth(int number);

}  // namespace teeth
