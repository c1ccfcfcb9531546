#pragma once

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// Leaves each tooth its largest piece; the others, and specks of gingiva, go to what surrounds them.
void MakeTeethOnePiece(ToothLabels& labels, const ml::topology::id_lists& neighbours);
