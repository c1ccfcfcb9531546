#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

class QMenu;
class QString;
class xVisualObject;

/// For the menu of an object: where else the shape of a crown may come from and what its tooth gets, or the other jaw's
/// scan, while crowns are placed and modelled; and what is made anew for a crown that is.
void AddCrownEntries(QMenu& menu, const xVisualObject& object);

/// For the menu of a scan that a design uses: another one in its place, and tools that bring it to where it belongs.
/// `follows`: what was made of it is made anew where it lies then.
void AddScanEntries(QMenu& object, int scan, const std::function<void(const MeshPtr&)>& replace, bool follows = false);

/// With crowns in both jaws, each scan is also the one that the others are made for.
bool MayReplaceAntagonist(const Reconstruction<CrownDesign>& workflow);
