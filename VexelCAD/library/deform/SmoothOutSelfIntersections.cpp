#include <QString>
#include <algorithm>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "foundation/log/xLog.h"

namespace xMeshLibrary {

namespace {

/// The corners of all triangles that some edge of the mesh goes through.
std::vector<long long> PiercedPoints(xPolyData* mesh) {
    constexpr double End = std::numeric_limits<float>::epsilon();
    const auto tree = mesh->polygon_tree();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto edges = MeshEdges(mesh);
    const auto pierced = ml::alg::parallel_collect<long long>(
        static_cast<long>(edges.size()),
        [&](long e, std::vector<long long>& out) {
            const auto [a, b] = edges[e];
            const ml::vec3d from(points[a]), way = ml::vec3d(points[b]) - from;
            const double length = ml::length(way);
            if (length < 2 * End) return;
            const auto hit = tree->first_hit({from, way / length}, End, length - End);
            if (!hit || std::ranges::any_of(triangles[hit.id], [&](long long id) { return id == a || id == b; }))
                return;
            out.insert(out.end(), triangles[hit.id].begin(), triangles[hit.id].end());
        },
        512);
    std::vector<long long> ids(pierced.begin(), pierced.end());
    std::ranges::sort(ids);
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

void RefineAndSmooth(xPolyData* mesh, const std::vector<long long>& around) {
    constexpr float Reach = 1, Limit = 2, EdgeLength = 0.2f;
    constexpr int Rounds = 5, Iterations = 5;
    std::vector<float> distances;
    ComputeDistanceFieldFromPoints(mesh, around, distances, Limit);
    std::vector<unsigned char> held;
    FillBorderProtection(mesh, held);
    for (std::size_t i = 0; i < held.size(); ++i)
        if (!(distances[i] <= Reach)) held[i] = 1;
    for (int round = 0; round < Rounds; ++round) {
        Subdivide(mesh, held, nullptr, EdgeLength, 1);
        ml::vtk::poly::simple_smooth(mesh, Iterations, held);
    }
    ml::vtk::poly::simple_smooth(mesh, Iterations, held);
}

}  // namespace

bool SmoothOutSelfIntersections(xPolyData* mesh, Job& job) {
    constexpr int MostRounds = 20, PatientRounds = 10;
    if (!mesh || !mesh->HasPointsPolys()) return true;
    std::vector<long long> pierced = PiercedPoints(mesh);
    std::size_t before = 0;
    for (int round = 0; round < MostRounds && !pierced.empty() && !job.IsCancelled(); ++round) {
        if (pierced.size() == before && round > PatientRounds) break;
        before = pierced.size();
        RefineAndSmooth(mesh, pierced);
        logging::xGlobalLogger::GetLogger()->WriteString(
            QString("{ currIter, numberOfSelfIntersectionPoints } = { %1, %2 }").arg(round).arg(before));
        pierced = PiercedPoints(mesh);
    }
    return pierced.empty();
}

}  // namespace xMeshLibrary
