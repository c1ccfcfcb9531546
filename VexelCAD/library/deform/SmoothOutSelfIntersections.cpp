/*
 * Looks for edges that run through triangles, then refines and smooths the surface near them on a
 * working copy, round after round. The corners of the pierced triangles link the steps: they are
 * the centres of the next treatment, and their number measures progress. The best state is stored
 * apart from the working copy because a round can also make things worse. The caller's mesh is
 * written only at the end, if the gain is large enough.
 */
#include <QString>
#include <algorithm>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/ranges.h"
#include "VexelCAD/library/remesh/Subdivide.h"
#include "foundation/log/xLog.h"

namespace xMeshLibrary {

namespace {

/// The corners of all triangles that some edge of the mesh goes through.
std::vector<long long> PiercedPoints(xPolyData* mesh, const Job& job) {
    constexpr double End = std::numeric_limits<float>::epsilon();
    const auto tree = mesh->polygon_tree();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto edges = MeshEdges(mesh);
    const auto pierced = ml::alg::parallel_collect<long long>(
        static_cast<long>(edges.size()),
        [&](long e, std::vector<long long>& out) {
            if (e % 256 == 0 && job.IsCancelled()) return;
            const auto [a, b] = edges[e];
            const ml::vec3d from(points[a]), way = ml::vec3d(points[b]) - from;
            const double length = ml::length(way);
            // An edge this short leaves nothing between the two margins, and the test also keeps
            // the division by `length` away from zero.
            if (length < 2 * End) return;
            const auto hit = tree->first_hit({from, way / length}, End, length - End);
            // A triangle that shares an end with the edge touches it anyway, which is no
            // intersection.
            if (!hit || std::ranges::any_of(triangles[hit.id], [&](long long id) { return id == a || id == b; }))
                return;
            out.insert(out.end(), triangles[hit.id].begin(), triangles[hit.id].end());
        },
        512);
    std::vector<long long> ids(pierced.begin(), pierced.end());
    std::ranges::sort(ids);
    // Pierced triangles often share corners. Each id may count once only, since the size of this
    // list is compared between rounds; `unique` needs the sorted order.
    ids.erase(std::unique(ids.begin(), ids.end()), ids.end());
    return ids;
}

void RefineAndSmooth(xPolyData* mesh, const std::vector<long long>& around, float edgeLength, const Job& job) {
    constexpr float Reach = 1, Limit = 2;
    constexpr int Rounds = 5, Iterations = 5;
    std::vector<float> distances;
    // The other ways take minutes among the needles that rough scans end in here.
    ComputeDistanceFieldFromPoints(mesh, around, distances, Limit, nullptr,
                                   TComputeDistanceFieldFromPointsMode::VirtualSource);
    std::vector<unsigned char> held;
    FillBorderProtection(mesh, held);
    for (std::size_t i = 0; i < held.size(); ++i)
        if (!(distances[i] <= Reach)) held[i] = 1;
    for (int round = 0; round < Rounds; ++round) {
        if (job.IsCancelled()) return;
        Subdivide(mesh, held, nullptr, edgeLength, 1);
        ml::vtk::poly::simple_smooth(mesh, Iterations, held);
    }
    ml::vtk::poly::simple_smooth(mesh, Iterations, held);
}

}  // namespace

bool SmoothOutSelfIntersections(xPolyData* mesh, Job& job) {
    constexpr int MostRounds = 20, PatientRounds = 5;
    constexpr float Finest = 0.2f;
    if (!mesh || !mesh->HasPointsPolys()) return true;
    std::vector<long long> pierced = PiercedPoints(mesh, job);
    if (pierced.empty()) return !job.IsCancelled();
    // Coarse bodies would get a hundred triangles for each of theirs.
    const float edgeLength = std::max(Finest, static_cast<float>(MeanEdgeLength(mesh, false) / 2));
    const xPolyDataPtr smooth = MakePolyData(), best = MakePolyData();
    CopyMesh(mesh, smooth.get(), false, false);
    const std::size_t all = pierced.size();
    std::size_t least = all;
    for (int round = 0, fruitless = 0; round < MostRounds && fruitless < PatientRounds && least > 0; ++round) {
        logging::xGlobalLogger::GetLogger()->WriteString(
            QString("{ currIter, numberOfSelfIntersectionPoints } = { %1, %2 }").arg(round).arg(pierced.size()));
        RefineAndSmooth(smooth.get(), pierced, edgeLength, job);
        pierced = PiercedPoints(smooth.get(), job);
        // A cancelled search can return too few points, so this check must come before the count
        // is taken for progress. The caller's mesh is still untouched here.
        if (job.IsCancelled()) return false;
        ++fruitless;
        // The next round continues from the working copy even if it got worse. Counts of 40, 30,
        // 33 and 28 give one fruitless round, and then 28 becomes the new best.
        if (pierced.size() >= least) continue;
        least = pierced.size();
        fruitless = 0;
        CopyMesh(smooth.get(), best.get(), false, false);
    }
    // With 40 points at first, 19 left are copied back and 20 are not. The condition can't hold
    // before a round has improved the count, so `best` has been filled whenever it is read.
    if (2 * least < all) CopyMesh(best.get(), mesh, false, false);
    return least == 0;
}

}  // namespace xMeshLibrary
