#pragma once

#include "VexelCAD/library/bottoms/sheet.h"

namespace crowns {

/// Where the surface ends, anticlockwise as seen from outside: its longest border.
inline std::vector<ml::vec3f> BorderOf(xPolyData* surface) {
    const sheet open(surface);
    return open.At(LongestBorder(open));
}

}  // namespace crowns
