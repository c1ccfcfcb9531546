/*
 * Fairs, bends and patches meshes with one solver. Each operation marks the points that must hold,
 * fills a matrix with a row for each point, and lets BendLeast replace the rows that are free. The
 * rows are positions when a mesh is faired or a hole closed, but displacements when a region is
 * moved. Where the solver runs, results are written to the output or the mesh only after it has
 * succeeded.
 */
#include "VexelCAD/library/deform/HarmonicDeformation.h"

#include <vtkPoints.h>

#include <map>

#include "VexelCAD/library/deform/MeshMatrices.h"
#include "VexelCAD/library/deform/eigen_points.h"
#include "VexelCAD/library/deform/flattening.h"
#include "VexelCAD/library/deform/harmonic.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace xLibiglLibrary {

namespace {

// `values` goes in with the known rows and comes out with the others solved. Weights and masses
// come from the mesh's present shape, not from `values`, so displacements can be solved on it too.
bool BendLeast(xPolyData* mesh, std::span<const unsigned char> fixed, Eigen::MatrixXd& values) {
    Eigen::MatrixXd points;
    Eigen::MatrixXi triangles;
    xMeshConvert::PolyDataToTriMesh(mesh, points, triangles);
    const Eigen::VectorXd masses = xMeshLibrary::ComputeBarycentricMassDiagonal(points, triangles);
    return ml::sparse::fill_in(xMeshLibrary::BuildCotangentPointConnectivity(mesh),
                               {masses.data(), static_cast<std::size_t>(masses.size())}, fixed, 2, values);
}

}  // namespace

bool IGLHarmonic(xPolyData* mesh, vtkPoints* fixedPoints, xPolyData* output, const std::vector<int>& freeVertexIds) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    std::vector<long long> held;
    if (fixedPoints && fixedPoints->GetNumberOfPoints() > 0) xMeshLibrary::PointOnMeshIds(mesh, fixedPoints, held);
    // Without a list all points start free and the held ones are fixed below; with one, all start
    // fixed and the listed ones are freed.
    std::vector<unsigned char> fixed(mesh->Points().size(), freeVertexIds.empty() ? 0 : 1);
    // An id out of range throws here.
    for (const int id : freeVertexIds) fixed.at(id) = 0;
    const auto direct = mesh->point_point_connectivity();
    // Runs after the freeing, so a held point stays fixed even if it is listed as free.
    for (const long long id : held) {
        fixed[id] = 1;
        if (freeVertexIds.empty())
            for (const int next : (*direct)[static_cast<int>(id)]) fixed[next] = 1;
    }
    Eigen::MatrixXd points;
    Eigen::MatrixXi triangles;
    xMeshConvert::PolyDataToTriMesh(mesh, points, triangles);
    if (!BendLeast(mesh, fixed, points)) return false;
    xMeshConvert::TriMeshToPolyData(points, triangles, output);
    return true;
}

bool HarmonicDeformation(xPolyData* mesh, const std::vector<int>& regionVertices, const std::vector<int>& regionFaces,
                         const std::vector<int>& constrainedVertices, const ml::vec3f& displacement) {
    constexpr std::size_t HandleSize = 3;
    if (!mesh || !mesh->HasPointsPolys() || constrainedVertices.size() < HandleSize) return false;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto inRange = [](const std::vector<int>& ids, std::size_t count) {
        return std::ranges::all_of(ids, [&](int id) { return id >= 0 && static_cast<std::size_t>(id) < count; });
    };
    if (!inRange(regionVertices, points.size()) || !inRange(constrainedVertices, points.size()) ||
        !inRange(regionFaces, triangles.size()))
        return false;

    // From mesh ids to region ids, -1 outside. With region points {12, 5, 30}, `place[5]` is 1 and
    // a face {5, 30, 12} becomes {1, 2, 0}.
    std::vector<int> place(points.size(), -1);
    const xPolyDataPtr region = MakePolyData();
    std::vector<ml::vec3f> corners;
    for (std::size_t i = 0; i < regionVertices.size(); ++i) {
        place[regionVertices[i]] = static_cast<int>(i);
        corners.push_back(points[regionVertices[i]]);
    }
    std::vector<ml::triangle_ids> faces;
    for (const int face : regionFaces) {
        const auto& [a, b, c] = triangles[face];
        if (place[a] < 0 || place[b] < 0 || place[c] < 0) return false;
        faces.push_back({place[a], place[b], place[c]});
    }
    ml::csg::write(corners, faces, region.get());

    std::vector<unsigned char> fixed(regionVertices.size());
    Eigen::MatrixXd moves = Eigen::MatrixXd::Zero(static_cast<long>(regionVertices.size()), 3);
    for (std::size_t i = 0; i < constrainedVertices.size(); ++i) {
        const int id = place[constrainedVertices[i]];
        if (id < 0) return false;
        fixed[id] = 1;
        // With 5 constrained points, those at 2, 3 and 4 take the displacement; 0 and 1 keep their
        // zero rows and so stay.
        if (i + HandleSize >= constrainedVertices.size())
            moves.row(id) << displacement.x, displacement.y, displacement.z;
    }
    if (!BendLeast(region.get(), fixed, moves)) return false;
    // Adding the solved moves to the old places keeps the region's own relief, which solving for
    // positions would smooth away. Until here the mesh is unchanged, so a false above leaves it as
    // it was.
    for (std::size_t i = 0; i < regionVertices.size(); ++i) {
        const auto row = moves.row(static_cast<long>(i));
        points[regionVertices[i]] = ml::vec3f(ml::vec3d(points[regionVertices[i]]) + ml::to_point(row));
    }
    mesh->PointsModified();
    return true;
}

namespace {

/// Divides every triangle into four. Those of triangle t start at 4 t; new points come after the old ones.
void Upsample(std::vector<ml::vec3f>& points, std::vector<ml::triangle_ids>& triangles) {
    std::map<std::pair<long long, long long>, long long> middles;
    const auto middle = [&](long long a, long long b) {
        // The key is sorted, so both triangles at an edge find the same middle: (8, 3) and (3, 8)
        // are one entry. The size taken here is the index of the point added next.
        const auto [at, isNew] = middles.try_emplace(std::minmax(a, b), static_cast<long long>(points.size()));
        if (isNew) points.push_back((points[a] + points[b]) * 0.5f);
        return at->second;
    };
    std::vector<ml::triangle_ids> finer;
    for (const auto& [a, b, c] : triangles) {
        const long long ab = middle(a, b), bc = middle(b, c), ca = middle(c, a);
        // The three corner triangles and the middle one all keep the winding of the old triangle.
        finer.insert(finer.end(), {{a, ab, ca}, {ab, b, bc}, {ca, bc, c}, {ab, bc, ca}});
    }
    triangles.swap(finer);
}

}  // namespace

bool SmoothlyFillingHoles(xPolyData* mesh, int subdivisions, int targetFaces, xPolyData* output) {
    if (!mesh || !mesh->HasPointsPolys()) return false;
    const std::vector<int> loop = ml::geom::longest_loop(mesh);
    // Nothing to close: the copy is neither divided nor reduced.
    if (loop.empty()) {
        xMeshLibrary::CopyMesh(mesh, output, false, false);
        return true;
    }
    std::vector<ml::vec3f> points(mesh->Points().begin(), mesh->Points().end());
    std::vector<ml::triangle_ids> triangles(mesh->Triangles().begin(), mesh->Triangles().end());
    // First triangle of the patch. It grows fourfold a round, as the parts of triangle t start at
    // 4 t: 100 triangles and a loop of 12, divided twice, give 1792 triangles with the patch from
    // 1600 on.
    std::size_t patch = triangles.size();
    ml::vec3f center;
    for (const int id : loop) center += points[id];
    const auto middle = static_cast<long long>(points.size());
    points.push_back(center / static_cast<float>(loop.size()));
    for (std::size_t i = 0; i < loop.size(); ++i) triangles.push_back({loop[(i + 1) % loop.size()], loop[i], middle});
    for (int i = 0; i < subdivisions; ++i, patch *= 4) Upsample(points, triangles);

    const xPolyDataPtr filled = MakePolyData();
    ml::csg::write(points, triangles, filled.get());
    std::vector<unsigned char> fixed(points.size(), 1);
    // Frees the points of all patch triangles, those on the rim included; the points that touch no
    // patch triangle hold the surface.
    for (std::size_t t = patch; t < triangles.size(); ++t)
        for (const long long id : triangles[t]) fixed[id] = 0;
    Eigen::MatrixXd places;
    Eigen::MatrixXi faces;
    xMeshConvert::PolyDataToTriMesh(filled.get(), places, faces);
    if (!BendLeast(filled.get(), fixed, places)) return false;
    xMeshConvert::TriMeshToPolyData(places, faces, filled.get());
    xMeshLibrary::CleanPolys(filled.get(), filled.get(), 0, false);
    const auto count = static_cast<float>(filled->GetNumberOfPolys());
    // Share to take away, counted after cleaning: a target of 1000 out of 4000 gives 0.75. When
    // the mesh has no more triangles than the target, it isn't above 0 and nothing is reduced.
    const float share = targetFaces < 0 ? 0 : 1 - static_cast<float>(targetFaces) / count;
    if (share > 0 && !xMeshLibrary::Decimate(filled.get(), filled.get(), share, 1, true)) return false;
    xMeshLibrary::CopyMesh(filled.get(), output, false, false);
    return true;
}

}  // namespace xLibiglLibrary
