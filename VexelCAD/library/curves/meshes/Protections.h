#pragma once

#include <functional>
#include <optional>
#include <vector>

class vtkPoints;
class xPolyData;

/// Masks that keep points of a mesh from being edited: one byte a point, 0 for free. Filling adds to what a mask holds
/// already, after giving it the size of the mesh. Missing and empty inputs change nothing more.
namespace xMeshLibrary {

using TProtection = std::vector<unsigned char>;

int CountProtected(const TProtection& mask);
void InvertProtection(TProtection& mask);
/// `result` may be the first of the masks. Masks of another size than the first make it a copy of the first.
void UnionProtections(const std::vector<TProtection>& masks, TProtection& result);
/// Protects all points up to `rings` edges, at least one, from a protected one. The mask must fit the mesh.
void ExpandProtection(xPolyData* mesh, TProtection& mask, int rings);

/// Protects the ends of every edge that has one triangle.
void FillBorderProtection(xPolyData* mesh, TProtection& mask);
/// The same for the points that `lookup` names for places on the border. It is called from many threads.
void FillBorderProtection(xPolyData* mesh, TProtection& mask,
                          const std::function<long long(float, float, float)>& lookup);
/// Protects points nearer to the other mesh's surface than the distance, by default 0.0001.
void FillMeshProtection(xPolyData* mesh, xPolyData* other, TProtection& mask,
                        std::optional<double> distance = std::nullopt);
/// Protects, or with `clear` frees, the mesh point nearest to each of the points.
void FillPointsProtection(xPolyData* mesh, vtkPoints* points, TProtection& mask, bool clear);

}  // namespace xMeshLibrary
