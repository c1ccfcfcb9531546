#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

class QMenu;

/// The workflow of crowns with that number, or the one that stands in for a step of it; null when there is none.
Reconstruction<CrownDesign>* FindCrownWorkflow(int id);

/// Entries in the menu of a crown that is being placed or modelled: other shapes for it, and its merge with the margin.
void AddShapeEntries(QMenu& object, int workflow, int tooth);
