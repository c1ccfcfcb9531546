#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

class QMenu;
class xVisualObject;

/// For the menu of an object: where else the shape of a crown may come from, or the other jaw's scan, while crowns are
/// placed and modelled.
void AddCrownEntries(QMenu& menu, const xVisualObject& object);

/// With crowns in both jaws, each scan is also the one that the others are made for.
bool MayReplaceAntagonist(const Reconstruction<CrownDesign>& workflow);
