#pragma once

#include <utility>
#include <vector>

#include <QString>

class xMeshLabel;

/// What a tool's object can be brought onto: the numbers and names of the other surfaces, those that are shown first.
std::pair<std::vector<int>, std::vector<QString>> FindOtherObjects(const xMeshLabel* object);
