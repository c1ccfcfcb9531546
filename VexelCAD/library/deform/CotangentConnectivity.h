#pragma once

#include <vector>

#include "VexelCAD/library/ml/buffer.h"

class vtkPoints;
class xPolyData;

namespace xMeshLibrary {

struct TWeightedPointNeighbor {
    int Id;
    double Weight;
};

/// For each point its neighbours in ascending order, with the cotangent weight of the edge: never negative, and the
/// same from both sides. Those of point k are Neighbors[Offsets[k]] to Neighbors[Offsets[k + 1]].
struct TWeightedPointConnectivity {
    ml::buffer<int> Offsets;
    std::vector<TWeightedPointNeighbor> Neighbors;

    int Size() const { return Offsets.empty() ? 0 : static_cast<int>(Offsets.size()) - 1; }
};

/// Only triangles with a point whose mask byte isn't 0 count and, with `ids`, only those around these points. `matrix`,
/// 16 values row by row or null, places the points before angles are measured. Copies of a triangle count once. An
/// unusable mesh, a mask of the wrong length and ids out of range give an empty result.
TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const double* matrix = nullptr);
TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const std::vector<unsigned char>& mask,
                                                           const double* matrix = nullptr);
TWeightedPointConnectivity BuildCotangentPointConnectivity(xPolyData* mesh, const std::vector<int>& ids,
                                                           const std::vector<unsigned char>& mask,
                                                           const double* matrix = nullptr);

/// Writes to the first points of `out` where the neighbours of each point are on average; a point without any stays.
void AccumulateLaplacianInfo(xPolyData* mesh, vtkPoints* out);

}  // namespace xMeshLibrary
