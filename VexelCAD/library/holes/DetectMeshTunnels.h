#pragma once

#include <limits>
#include <utility>
#include <vector>

class xPolyData;

namespace xMeshLibrary {

struct TDetectMeshTunnelsParams {
    float maxLoopLength = std::numeric_limits<float>::max();
    int maxLoops = 0;  ///< the shortest ones; 0: all
};

struct TTunnelLoop {
    std::vector<long long> points;  ///< ends with its first point
    std::vector<std::pair<long long, long long>> edges;
    float length = 0;
};

struct TDetectMeshTunnelsResult {
    std::vector<TTunnelLoop> loops;  ///< the shortest first
    int eulerCharacteristic = 0;
    int boundaryLoopCount = 0;
};

/// Finds loops along edges that go through or around the handles of a surface, two for each. False, without loops, for
/// meshes that are empty, damaged or not manifold.
bool DetectMeshTunnels(xPolyData* mesh, const TDetectMeshTunnelsParams& params, TDetectMeshTunnelsResult& result);

}  // namespace xMeshLibrary
