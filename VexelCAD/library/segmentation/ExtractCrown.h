#pragma once

#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// The crown of a tooth as a closed body: the scan within its border, which goes on as it bends where the neighbours
/// and the gingiva were. Fails when the tooth isn't on the scan, and when the crown can't be closed.
Result<xPolyDataPtr> ExtractCrown(xPolyData* scan, const ToothLabels& labels, int tooth, Job& job = Job::Silent());

/// The scan without its teeth, open where they were. Fails when nothing is left.
Result<xPolyDataPtr> ExtractGingiva(xPolyData* scan, const ToothLabels& labels);
