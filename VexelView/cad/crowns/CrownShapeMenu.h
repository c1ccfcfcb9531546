#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

class QMenu;

/// Entries in the menu of a crown that is being placed or modelled: other shapes for it, and its merge with the margin.
void AddShapeEntries(QMenu& object, const Reconstruction<CrownDesign>& workflow, int tooth);
