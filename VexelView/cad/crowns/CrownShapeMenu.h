#pragma once

#include "VexelCAD/reconstructions/crowns/CrownWorkflow.h"

class QMenu;
class xMeshLabel;

/// The workflow of crowns with that number, or the one that stands in for a step of it; null when there is none.
Reconstruction<CrownDesign>* FindCrownWorkflow(int id);

/// Objects of the project that belong to no design, with a surface.
std::vector<const xMeshLabel*> FindImported();
/// Gum that was scanned apart from that jaw; null without one.
xMeshLabel* FindGingiva(int jaw);

/// The tooth of the other side, mirrored into the place of this tooth's crown; null when that has none.
std::shared_ptr<xPolyData> MirrorInto(const Reconstruction<CrownDesign>& workflow, int tooth, xPolyData& opposite);

/// Whether that is a step's panel in which crowns get their shape: shells have one of their own.
bool IsModelation(const QString& panel);

/// Other shapes for a crown that is being placed or modelled, from what the project has.
void AddShapeEntries(QMenu& menu, int workflow, int tooth);
