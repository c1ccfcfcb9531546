#pragma once

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"

/// Keeps of each curve the points that are nearer to a surface than the distance. A gap is bridged by a straight piece;
/// a closed curve opens when its first point goes, and one with fewer than two points left goes altogether. Without a
/// surface the outputs stay. A search tree over the surface can be passed in when it is at hand.
namespace xMeshLibrary {

/// Appends the curves to the list, whose own curves are filtered too.
void ExtractCurvesOnMesh(xPolyData* lines, const ml::rtree::triangles& tree, xPolyData* surface, TCurves& curves,
                         double distance);
void ExtractCurvesOnMesh(xPolyData* lines, xPolyData* surface, TCurves& curves, double distance);
/// All in one mesh.
void ExtractCurvesOnMesh(xPolyData* lines, const ml::rtree::triangles& tree, xPolyData* surface, xPolyData* output,
                         double distance);
void ExtractCurvesOnMesh(xPolyData* lines, xPolyData* surface, xPolyData* output, double distance);

}  // namespace xMeshLibrary
