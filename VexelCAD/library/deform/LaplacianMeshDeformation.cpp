/*
 * Runs the Laplacian solver for several ways of choosing handles and writes the result to a
 * separate output mesh. The entry points call PrepareInputMesh before they read m_points, build a
 * list of handles with the moving ones first, and end in Deform. Deform pins the handles that have
 * no target, solves, and copies m_points to the output. The handles are either given, grown in
 * rings around a seed, or sampled from a region that is to be offset along its normals.
 */
#include <vtkPoints.h>

#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/Parametrization.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/xLaplacianDeformation.h"
#include "VexelCAD/library/deform/xMeshNormals.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"

void xLaplacianDeformation::PrepareOutputMesh(xPolyData* output) const {
    xMeshLibrary::CopyMesh(m_mesh, output, false, false);
    const auto points = output->Points();
    // The solver's points are in double precision and are rounded to float for the mesh.
    for (std::size_t i = 0; i < points.size(); ++i) points[i] = ml::vec3f(m_points[i]);
    output->PointsModified();
}

bool xLaplacianDeformation::Deform(xPolyData* output, const std::vector<int>& handles, const std::vector<int>& free,
                                   std::span<const double> weights, std::span<const ml::vec3d> movingTargets) {
    // Weights belong to the handles at the front of the region; the free points after them have
    // none.
    std::vector<int> region = handles;
    region.insert(region.end(), free.begin(), free.end());
    std::vector<ml::vec3d> targets(movingTargets.begin(), movingTargets.end());
    // Handles without a target are anchored where they are now, which must be read before the
    // solver changes m_points. With handles 4, 9, 12 and one target, 9 and 12 stay.
    for (std::size_t h = targets.size(); h < handles.size(); ++h) targets.push_back(m_points[handles[h]]);
    const bool done = InitializeDeformation(region, weights) && ExecuteDeformation(targets);
    // The output is filled even when solving fails, so callers must go by the returned value.
    PrepareOutputMesh(output);
    return done;
}

bool xLaplacianDeformation::LaplacianMeshDeformation(xPolyData* output, const std::vector<int>& handleIds,
                                                     const std::vector<int>& freeIds,
                                                     const std::vector<double>& handleWeights, int movingHandleCount,
                                                     vtkPoints* targets) {
    const auto places = ml::vtk::range::points(targets);
    // A negative count turns into a huge one and is refused by the size checks below. More targets
    // than moving handles are fine; the surplus is ignored.
    const auto moving = static_cast<std::size_t>(movingHandleCount);
    if (!m_mesh->HasPointsPolys() || places.empty() || places.size() < moving || handleIds.size() < moving ||
        (!handleWeights.empty() && handleWeights.size() != handleIds.size()))
        return false;
    PrepareInputMesh();
    // Without weights the handles count equally, with 1 each.
    const std::vector<double> even(handleIds.size(), 1);
    const std::vector<ml::vec3d> wanted(places.begin(), places.begin() + movingHandleCount);
    return Deform(output, handleIds, freeIds, handleWeights.empty() ? even : handleWeights, wanted);
}

bool xLaplacianDeformation::LaplacianMeshDeformation(xPolyData* output, int seed, int movingRings, int freeRings,
                                                     int anchorRings) {
    if (!m_mesh->HasPointsPolys()) return false;
    PrepareInputMesh();
    std::vector<int> handles, free;
    int moving = 0;
    SelectHandles(seed, movingRings, freeRings, anchorRings, handles, free, moving);
    std::vector<ml::vec3d> targets;
    // SelectHandles puts the moving handles first, so the first `moving` entries are the ones to
    // lift by one unit along z.
    for (int h = 0; h < moving; ++h) targets.push_back(m_points[handles[h]] + ml::vec3d(0, 0, 1));
    return Deform(output, handles, free, std::vector<double>(handles.size(), 1), targets);
}

void xLaplacianDeformation::SelectHandles(int seed, int movingRings, int freeRings, int anchorRings,
                                          std::vector<int>& handleIds, std::vector<int>& freeIds,
                                          int& movingHandleCount) const {
    const auto direct = m_mesh->point_point_connectivity();
    std::vector<bool> met(direct->size());
    // The front is shared by the three calls of addRings, so each goes on where the one before
    // stopped. `met` keeps a point from being taken twice. The seed must be a valid point id.
    std::vector<int> front{seed};
    met[seed] = true;
    const auto addRings = [&](int rings, std::vector<int>& ids) {
        for (int ring = 0; ring < rings; ++ring) {
            // The front is added before it grows, so the seed alone is the first ring. Where each
            // point has six neighbors, 2 moving, 1 free and 1 anchor ring give 7, 12 and 18
            // points. Once the mesh is used up, further rings are empty.
            ids.insert(ids.end(), front.begin(), front.end());
            std::vector<int> next;
            for (const int point : front)
                for (const int other : (*direct)[point])
                    if (!met[other]) {
                        met[other] = true;
                        next.push_back(other);
                    }
            front.swap(next);
        }
    };
    addRings(movingRings, handleIds);
    addRings(freeRings, freeIds);
    // The count must be taken before the anchors are appended to the same list.
    movingHandleCount = static_cast<int>(handleIds.size());
    addRings(anchorRings, handleIds);
}

bool xLaplacianDeformation::LaplacianMeshOffset(xPolyData* output, xPolyData* region, float offset, float transition,
                                                bool boundaryProtection) {
    constexpr float SampleStep = 0.5f;
    constexpr double Weight = 0.5;
    if (!m_mesh->HasPointsPolys() || !region || !region->HasPointsPolys()) return false;
    // The offset directions are read from m_mesh further down, so its normals have to exist first.
    // This and the smoothing work on m_mesh itself, not on a copy.
    xMeshNormals::ComputeMeshNormals(m_mesh);
    xMeshLibrary::SmoothMesh(m_mesh, false, true, false, 6, 3);
    PrepareInputMesh();

    std::vector<long long> seeds;
    // seeds[k] is the mesh point nearest to point k of the region, which later translates sample
    // ids of the region into ids of the mesh.
    xMeshLibrary::PointOnMeshIds(m_mesh, region->GetPoints(), seeds);
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(m_mesh, seeds, distances,
                                                 2 * xMeshLibrary::MaxMeshEdgeLength(m_mesh) + transition);
    std::vector<unsigned char> held(distances.size());
    if (boundaryProtection) xMeshLibrary::FillBorderProtection(m_mesh, held);
    std::vector<bool> sampled(distances.size());
    // Samples may repeat, which does no harm to flags. A region that can't be flattened gives
    // none, and then no point is pushed.
    for (const long long sample : xLibiglLibrary::MeshSamplingViaParametrization(region, SampleStep))
        sampled[seeds[sample]] = true;

    const auto* normals = reinterpret_cast<const ml::vec3f*>(m_mesh->GetPointNormalsPointer());
    std::vector<int> handles, anchors, free;
    std::vector<ml::vec3d> targets;
    for (int i = 0; i < static_cast<int>(distances.size()); ++i) {
        // Protected points join neither handles nor free points, so they stay outside the region
        // that is solved.
        if (held[i]) continue;
        // The test for 0 keeps the region's own points when the transition is 0. With a transition
        // of 3, points nearer than 1 are sampled handles or free, those from 1 to below 3 are
        // anchors, and the rest stay out.
        if (distances[i] == 0 || distances[i] < transition / 3) {
            if (!sampled[i]) {
                free.push_back(i);
                continue;
            }
            handles.push_back(i);
            targets.push_back(m_points[i] + ml::vec3d(normals[i] * offset));
        } else if (distances[i] < transition) {
            anchors.push_back(i);
        }
    }
    // The anchors go behind the pushed handles and have no targets, so Deform holds them at their
    // present places.
    handles.insert(handles.end(), anchors.begin(), anchors.end());
    return Deform(output, handles, free, std::vector<double>(handles.size(), Weight), targets);
}
