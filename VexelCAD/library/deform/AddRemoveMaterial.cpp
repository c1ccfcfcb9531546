/*
 * Relaxes and inflates a patch of a mesh around given points. The distance from them along the
 * surface becomes a share from 1 to 0 for each point, fixed before the first pass. Each pass then
 * draws the points towards the mean of their neighbours and pushes them along fresh normals, both
 * by that share.
 */
#include "VexelCAD/library/deform/AddRemoveMaterial.h"

#include "VexelCAD/library/curves/numbers/Numbers.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

void xMeshLibrary::AddRemoveMaterial(xPolyData* mesh, vtkPoints* points, float radius, float amount, int passes,
                                     const std::function<bool(long long)>& locked) {
    constexpr float Nothing = 0x1p-23f, Steepness = -0.5f;
    constexpr unsigned NormalPasses = 5;
    if (!mesh || !mesh->HasPointsPolys() || ml::vtk::range::points(points).empty()) return;
    // Asked before the passes, as they create normals for their own use.
    const bool hadNormals = mesh->HasNormals();
    const auto around = mesh->point_poly_connectivity();
    const auto direct = mesh->point_point_connectivity();
    std::vector<long long> seeds;
    PointOnMeshIds(mesh, points, seeds);
    std::vector<float> shares;
    ComputeDistanceFieldFromPoints(mesh, seeds, shares, radius);

    const auto at = mesh->Points();
    const long count = static_cast<long>(at.size());
    ml::alg::parallel_for(count, [&](long i) {
        // Falls from 1 at a seed to 0 at the radius: with a radius of 4, 1 mm away gives 0.75. A
        // radius of 0 moves nothing.
        const float near = radius > 0 ? 1 - shares[i] / radius : 0;
        const bool moves = near >= Nothing && !(locked && locked(i));
        shares[i] = moves ? (xMathLibrary::NormalizedSigmoid(2 * near - 1, Steepness) + 1) / 2 : 0;
    });
    std::vector<ml::vec3f> from(count);
    for (int pass = 0; pass < passes; ++pass) {
        // Neighbours are read from this copy, so the result doesn't depend on the order in which
        // threads move the points.
        std::copy(at.begin(), at.end(), from.begin());
        ml::alg::parallel_for(count, [&](long i) {
            const auto neighbours = (*direct)[static_cast<int>(i)];
            if (shares[i] == 0 || neighbours.empty()) return;
            ml::vec3f sum;
            for (const int j : neighbours) sum += from[j];
            at[i] += (sum / static_cast<float>(neighbours.size()) - at[i]) * shares[i];
        });
        mesh->PointsModified();
        // Without an amount the pass only relaxes and needs no normals.
        if (std::abs(amount) < Nothing) continue;
        mesh->ComputeNormals(*around, false);
        // Evens the normals out, so that neighbours move in similar directions and small bumps
        // aren't blown up.
        SmoothMesh(mesh, false, true, false, NormalPasses, 1);
        // Fetched anew in each pass, after the normals were computed, since that may replace their
        // array.
        const auto* normals = reinterpret_cast<const ml::vec3f*>(mesh->GetPointNormalsPointer());
        ml::alg::parallel_for(count, [&](long i) { at[i] += normals[i] * (shares[i] * amount); });
        mesh->PointsModified();
    }
    if (hadNormals)
        mesh->ComputeNormals(*around, false);
    else
        mesh->ClearNormals();
}
