#pragma once

#include <QString>
#include <utility>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"

namespace params {
struct Selection;
}

/// Whether they are scans of both jaws, which have no surface in common.
bool AreOppositeJaws(const xVisualObject& a, const xVisualObject& b);
/// What a tool's object can be brought onto: the numbers and names of the other surfaces, those that are shown first
/// and the other jaw's last.
std::pair<std::vector<int>, std::vector<QString>> FindOtherObjects(const xMeshLabel* object);
/// The one that the user has chosen among them; null when there is none, or it is gone.
xMeshLabel* FindChosen(const params::Selection& others);

/// Chooses one for good: the tool's panel shows its list no more.
template <class Params>
void ChooseOnly(Params& params, const xMeshLabel& other) {
    params.SetToVisible(false);
    if (const int place = params.To.Find(other.GetId()); place >= 0) params.SetToSelected(place);
}
