#pragma once

#include <functional>
#include <span>
#include <vector>

class xPolyData;

/// For each point the stronger of both principal curvatures, in 1/mm: negative where the surface bends outwards, as on
/// balls, positive in furrows. The mesh needs point normals.
std::vector<float> PrincipalCurvatures(xPolyData& mesh);
/// The same for some points, into one value a point of the whole mesh. `neighbours` is asked from several threads.
void PrincipalCurvatures(xPolyData& mesh, std::span<const int> points,
                         const std::function<std::vector<int>(int)>& neighbours, float* out);
