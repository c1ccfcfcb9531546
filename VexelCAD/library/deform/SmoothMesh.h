#pragma once

#include <vector>

#include "VexelCAD/library/ml/topology.h"
#include "foundation/Job.h"

class xMeshConnectivities;
class xPolyData;

/// Smoothing of meshes, in place. A mesh without triangles stays as it is. A mask has one byte a point, and points with
/// another value than 0 are held; with any other length it holds nothing.
namespace xMeshLibrary {

/// Smooths the positions, the point normals and the triangle normals, in this order and each `iterations` times, over
/// the neighbours up to `depth` edges away. Missing normals are computed first; existing ones don't follow the points.
void SmoothMesh(xPolyData* mesh, bool positions, bool pointNormals, bool polyNormals, unsigned iterations,
                unsigned depth, const std::vector<unsigned char>& mask = {});
/// The same with tables that the caller keeps for many calls. A pass whose table is missing is left out.
void SmoothMesh(xPolyData* mesh, const xMeshConnectivities& tables, bool positions, bool pointNormals, bool polyNormals,
                unsigned iterations, const std::vector<unsigned char>& mask = {});

/// Smooths the positions. Each point has a weight: 0 lets it move freely, 1 holds it.
void SmoothMeshPoints(xPolyData* mesh, const float* weights, unsigned iterations, unsigned depth);

/// Relaxes an open patch towards a taut surface over its boundary, which stays: makes it coarser and smooths it, both
/// `coarsening` times, then refines it to edges of `edgeLength` and smooths it, `refinement` times. The mesh keeps
/// points and triangles only.
void SmoothMeshToMinimalSurface(xPolyData* mesh, int coarsening, int refinement, int iterations, float edgeLength);

/// Smooths and refines the mesh where it passes through itself, until it doesn't any more or nothing helps. Its
/// boundary stays. Returns whether it is free of self-intersections now. It is as it was when that hardly helped, and
/// after a cancel.
bool SmoothOutSelfIntersections(xPolyData* mesh, Job& job = Job::Silent());

/// Smooths only where the surface is sharply bent: where the triangles around a point leave out more than `threshold`
/// of a full turn, and `rings` (1 or 2) around there.
void SmoothHighCurvaturePoints(xPolyData* mesh, int iterations, float threshold, int rings);

/// Computes all normals afresh and smooths those of the points, weighted by the angles between the edges.
void SmoothWeightedNormals(xPolyData* mesh, int iterations);
void SmoothWeightedNormals(xPolyData* mesh, const ml::topology::point_poly_connectivity& around, int iterations);

}  // namespace xMeshLibrary

namespace ml::vtk::poly {
/// Moves each point to the middle of its neighbours, `iterations` times. Points with a mask byte other than 0 stay.
void simple_smooth(xPolyData* mesh, int iterations, const std::vector<unsigned char>& mask = {});
}  // namespace ml::vtk::poly
