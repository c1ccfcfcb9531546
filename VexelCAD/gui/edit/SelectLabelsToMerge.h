#pragma once

#include <optional>
#include <vector>

class xMeshLabel;

/// Lets the user choose which of these meshes become one with `mesh`. Nothing when the dialog is cancelled.
std::optional<std::vector<xMeshLabel*>> SelectLabelsToMerge(xMeshLabel* mesh, const std::vector<xMeshLabel*>& others);
