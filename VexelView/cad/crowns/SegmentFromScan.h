#pragma once

#include "VexelView/cad/crowns/CrownPanel.h"

/// Shows a scan, such as that of the teeth before they were prepared, in place of the step's objects. What the user
/// separates from it becomes the shape of the tooth's crown, mirrored when it comes `from` the other side. For the step
/// in which that is shaped.
void SegmentFromScan(CrownReconstruction& workflow, int tooth, int scan, int from);
