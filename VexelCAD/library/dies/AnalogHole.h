#pragma once

#include "VexelCAD/library/mesh/xPolyData.h"

/// What a printed model leaves free for a bought analog, which is put in from the side of the teeth. All lies in the
/// implant's frame, with its platform at 0 and +Z out of the bone. `gap`: around the analog. `access`: how far above
/// the platform the way in is free. `below`: how far the hole goes on below. Null when the analog has no extent around
/// its axis.
xPolyDataPtr MakeAnalogHole(xPolyData* analog, double gap, double access, double below = 0);
