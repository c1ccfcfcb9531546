#pragma once

#include <vector>

#include "VexelCAD/library/ml/vec3.h"

class vtkPoints;
class xPolyData;

/// Smooth surfaces through given points: what lies between bends as little as possible. Points that nothing holds stay.
namespace xLibiglLibrary {

/// Fairs a mesh. The points nearest to `fixedPoints` and those next to them stay; with a list of free points all others
/// do. The output gets the same triangles; false, and nothing written, when there is no solution.
bool IGLHarmonic(xPolyData* mesh, vtkPoints* fixedPoints, xPolyData* output,
                 const std::vector<int>& freeVertexIds = {});

/// Moves the last three constrained points by the displacement, and the region with them; the other constrained points
/// stay. The faces are triangles between points of the region. Ids out of range and outside the region change nothing.
bool HarmonicDeformation(xPolyData* mesh, const std::vector<int>& regionVertices, const std::vector<int>& regionFaces,
                         const std::vector<int>& constrainedVertices, const ml::vec3f& displacement);

/// Closes the longest hole of a mesh with a patch that goes on smoothly. All triangles are divided into four first,
/// `subdivisions` times; then the mesh is reduced to `targetFaces` triangles, unless that is negative. A closed mesh is
/// only copied.
bool SmoothlyFillingHoles(xPolyData* mesh, int subdivisions, int targetFaces, xPolyData* output);

}  // namespace xLibiglLibrary
