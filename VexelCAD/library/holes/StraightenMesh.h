#pragma once

#include <vector>

class vtkTransform;
class xPolyData;

namespace xMeshLibrary {

/// Evens out jagged borders, in place: `iterations` times the points of each closed loop move between their neighbours
/// where the border passes, and the surface follows up to `width` away, measured after `transform`. That may be null,
/// and with a width of 0 only the loops move. Points with a non-zero byte in `protection` don't follow.
void StraightenMeshOnPoints(xPolyData* mesh, const std::vector<std::vector<long long>>& loops, float width,
                            int iterations, vtkTransform* transform = nullptr,
                            const std::vector<unsigned char>& protection = {});

/// The same on a copy, at its longest border or the one nearest to `point`, after triangles that stick out there are
/// taken away.
void StraightenMeshOnBoundary(xPolyData* input, float width, int iterations, xPolyData* output,
                              const float* point = nullptr);

}  // namespace xMeshLibrary
