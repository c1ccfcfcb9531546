#pragma once

#include <QString>
#include <utility>
#include <vector>

class xMeshLabel;
namespace params {
struct Selection;
}

/// What a tool's object can be brought onto: the numbers and names of the other surfaces, those that are shown first.
std::pair<std::vector<int>, std::vector<QString>> FindOtherObjects(const xMeshLabel* object);
/// The one that the user has chosen among them; null when there is none, or it is gone.
xMeshLabel* FindChosen(const params::Selection& others);
