#pragma once

#include <vector>

class xPolyData;

/// For each point the stronger of both principal curvatures, in 1/mm: negative where the surface bends outwards, as on
/// balls, positive in furrows. The mesh needs point normals.
std::vector<float> PrincipalCurvatures(xPolyData& mesh);
