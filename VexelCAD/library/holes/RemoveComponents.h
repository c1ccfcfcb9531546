#pragma once

#include "foundation/Result.h"

class QString;
class xPolyData;

/// Cleaning meshes of what doesn't belong to them, in place.
namespace xMeshLibrary {

/// Keeps the pieces with more than `fraction` of the largest one's number of triangles; pieces that share a point count
/// as one. When none would be left, nothing changes. Points nearly at the same place are then united.
void RemoveSmallConnectedComponents(xPolyData* mesh, float fraction);
/// The same with attributes; only points at exactly the same place are united.
void RemoveSmallConnectedComponentsStaticClean(xPolyData* mesh, float fraction);
/// Keeps the pieces with more than so many triangles, and their points as they are. There may be none.
void RemoveSpecks(xPolyData* mesh, int triangles);

/// The pieces of `mesh` that lie nearest to those of `reference`; all when both have as many.
void RemoveNonCorrespondingComponents(xPolyData* reference, xPolyData* mesh, xPolyData* output);

/// Attributes of points keep their old length.
void RemoveUnusedPoints(xPolyData* mesh);

/// Drops pieces whose area or volume is below the threshold, and returns the volume of the others; for very large ones
/// their area. `asUnion` joins these again as bodies, behind a progress window when asked for.
Result<double> FilterSmallParticles(xPolyData* mesh, double threshold, bool asUnion, bool showProgress,
                                    const QString& title);

/// Opens places where the border touches itself in a point, by taking out the triangles there.
void ForceUniqueBoundaryVertex(xPolyData* mesh);

}  // namespace xMeshLibrary
