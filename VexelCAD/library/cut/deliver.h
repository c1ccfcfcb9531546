#pragma once

#include <span>
#include <vector>

#include "VexelCAD/library/cut/scalar_cutter.h"

class xPolyData;

/// What the functions of this folder share: checking a mesh on the way in, writing one on the way out.
namespace ml::cut {

/// Fails without points or triangles.
Status check(xPolyData* mesh);
/// Replaces the output by the mesh, also by an empty one. Points at the same place are one then.
void deliver(vtkPolyData* mesh, xPolyData* output, bool withData);

/// Cuts along a level and writes one side, and the other one when there is a place for it. The outputs may be the mesh.
template <class T>
Status cut(xPolyData* mesh, std::span<const T> scalars, double level, csg::classification side, xPolyData* output,
           xPolyData* rest, bool withData);

/// All points and triangles of the meshes in one, with the attributes that all of them have.
vtkSmartPointer<vtkPolyData> join(const std::vector<vtkPolyData*>& meshes);

}  // namespace ml::cut
