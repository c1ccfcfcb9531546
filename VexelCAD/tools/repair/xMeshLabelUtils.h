#pragma once

#include <vector>

class xMeshLabel;

/// Commands on mesh objects of the document. Each runs behind the progress window and is one step of the history;
/// after a failure the objects are as they were, and the user knows why.
namespace xMeshLabelUtils {

void FlipNormals(xMeshLabel* label);
/// Evens out the sizes of the triangles. The border stays.
void IsotropicRemesh(xMeshLabel* label);
/// Takes out that share of the triangles.
void Simplify(xMeshLabel* label, float reduction);
/// Rebuilds the largest piece as a sound surface: closed, or with its outer border.
void Repair(xMeshLabel* label, bool preserveBoundary);
/// Adds an object for each piece, the largest first. The object itself stays.
void SplitIsolatedComponents(xMeshLabel* label);
/// Adds one object that holds all of them.
void MergeIsolatedComponents(const std::vector<xMeshLabel*>& labels);

}  // namespace xMeshLabelUtils
