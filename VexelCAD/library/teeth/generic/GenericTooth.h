#pragma once

#include "VexelCAD/library/teeth/LibraryTooth.h"

namespace teeth {

/// A tooth of mean size and shape. Those of the right and the left side mirror each other.
LibraryTooth MakeGenericTooth(int number);

}  // namespace teeth
