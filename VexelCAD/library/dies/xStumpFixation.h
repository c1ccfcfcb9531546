#pragma once

#include "VexelCAD/library/dies/Outline.h"

/// The clip that holds a die in its socket: a head that snaps into the die's bottom, a neck through the model's, and a
/// foot below. Printed on its own.
namespace xStumpFixation {

enum TShape { Legacy = 0, Regular = 1, Large = 2, Short = 3 };

/// `bottom`: the frame of the die's bottom. `height`: of the die's bottom above the model's.
xPolyDataPtr MakeClip(const abutments::Frame& bottom, double height, int shape);
/// What die and model leave free for it. `offset` is its room on both sides together; less than 0 holds it tighter.
xPolyDataPtr MakeHole(const abutments::Frame& bottom, double height, int shape, double offset);
/// The clip's surroundings, to be shown: larger by `room` on all sides.
xPolyDataPtr MakeRoom(const abutments::Frame& bottom, double height, int shape, double room);
/// How wide the head is, and how far the clip reaches into the die.
double GetRadius();
double GetLength(int shape);

}  // namespace xStumpFixation
