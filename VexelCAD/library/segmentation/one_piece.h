#pragma once

#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/library/segmentation/ToothSeparation.h"

/// Leaves each tooth its largest piece; the others go to what surrounds them. Labels below 11 are no teeth and may well
/// be in several pieces, so they only lose their specks.
void MakeTeethOnePiece(ToothLabels& labels, const ml::topology::id_lists& neighbours);
