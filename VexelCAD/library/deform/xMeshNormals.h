#pragma once

#include "VexelCAD/library/ml/topology.h"

class xPolyData;

/// Normals of triangle meshes, right-handed for the order of the corners. What has no direction gets a zero vector.
namespace xMeshNormals {

/// Three floats a triangle.
void ComputeFaceNormals(xPolyData* mesh, float* out);

/// Replaces the normals of triangles and points; other attributes stay. A point's is the mean of its triangles' or,
/// if `weighted`, the one that counts them by area and corner angle.
void ComputeMeshNormals(xPolyData* mesh);
void ComputeMeshNormals(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, bool weighted);

}  // namespace xMeshNormals
