/*
 * Measures bends, normals, distances and topology of triangle meshes. The functions that take a
 * vtkPolyData first bring it into a mesh of their own through Adopt, while MeanCurvature works on
 * the caller's xPolyData and moves its points. Output arrays are sized before a function returns
 * early, so an unusable mesh leaves them with no tuples instead of old values. Parallel loops over
 * points or triangles write only to the slots of their own index.
 */
#include "VexelCAD/library/deform/SurfaceMeasures.h"

#include <vtkFloatArray.h>

#include <Eigen/Dense>
#include <numbers>

#include "VexelCAD/library/deform/CotangentConnectivity.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/exact_distances.h"
#include "VexelCAD/library/deform/rings.h"
#include "VexelCAD/library/deform/xMeshNormals.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

namespace xLibiglLibrary {

namespace {

ml::vec3f* Vectors(vtkFloatArray* array, long count) {
    array->SetNumberOfComponents(3);
    array->SetNumberOfTuples(count);
    return reinterpret_cast<ml::vec3f*>(array->GetPointer(0));
}
float* Values(vtkFloatArray* array, long count) {
    array->SetNumberOfComponents(1);
    array->SetNumberOfTuples(count);
    return array->GetPointer(0);
}

/// A mesh of our own; empty for one that can't be used.
xPolyDataPtr Adopt(vtkPolyData* mesh) {
    xPolyDataPtr own = MakePolyData();
    if (mesh) (void)own->Adopt(mesh);
    return own;
}

struct bend {
    double mean = 0;
    ml::vec3f directions[2];
};

/// Lays a quadric through the points around one, and reads its bend from there.
bend FitQuadric(std::span<const ml::vec3f> points, std::span<const int> near, int at, const ml::vec3f& normal) {
    bend result;
    // Picks an axis that isn't close to the normal, since their cross product would shrink to
    // nothing. A normal of (0, 0, 1) gets (1, 0, 0), which gives u = (0, 1, 0) and v = (-1, 0, 0).
    const ml::vec3f side = std::abs(normal.x) < 0.9f ? ml::vec3f(1, 0, 0) : ml::vec3f(0, 1, 0);
    const ml::vec3f u = ml::normalized(ml::cross(normal, side)), v = ml::cross(normal, u);
    // Five unknowns need at least five neighbours; with fewer, or without a normal, the mean stays
    // 0.
    if (near.size() < 5 || ml::length(normal) == 0) return result;
    Eigen::MatrixXd rows(near.size(), 5);
    Eigen::VectorXd heights(near.size());
    for (std::size_t i = 0; i < near.size(); ++i) {
        const ml::vec3f way = points[near[i]] - points[at];
        const double x = ml::dot(way, u), y = ml::dot(way, v);
        // The height over the tangent plane is taken as q0 x² + q1 xy + q2 y² + q3 x + q4 y. There
        // is no constant term, so the surface goes through the point itself, and the slopes q3 and
        // q4 make up for a normal that is slightly off.
        rows.row(i) << x * x, x * y, y * y, x, y;
        heights[i] = ml::dot(way, normal);
    }
    const Eigen::Matrix<double, 5, 1> q = rows.colPivHouseholderQr().solve(heights);
    const double e = 1 + q[3] * q[3], f = q[3] * q[4], g = 1 + q[4] * q[4], size = std::sqrt(e + g - 1);
    Eigen::Matrix2d first, second;
    first << e, f, f, g;
    second << 2 * q[0], q[1], q[1], 2 * q[2];
    // The minus makes a ball with outward normals bend positively. At radius 10 the height is
    // about -x²/20 - y²/20, so `second` has -0.1 on its diagonal, `first` is the identity and both
    // bends are 0.1.
    const Eigen::GeneralizedSelfAdjointEigenSolver<Eigen::Matrix2d> solver(-second / size, first);
    const Eigen::Vector2d bends = solver.eigenvalues();
    result.mean = bends.mean();
    const int strong = std::abs(bends[0]) > std::abs(bends[1]) ? 0 : 1;
    for (int k = 0; k < 2; ++k) {
        const Eigen::Vector2d way = solver.eigenvectors().col(k == 0 ? strong : 1 - strong);
        const double rise = q[3] * way[0] + q[4] * way[1];
        result.directions[k] =
            ml::normalized(ml::vec3f(ml::vec3d(u) * way[0] + ml::vec3d(v) * way[1] + ml::vec3d(normal) * rise));
    }
    return result;
}

}  // namespace

void PrincipalMeanCurvature(vtkPolyData* from, vtkFloatArray* mean, vtkFloatArray* direction1,
                            vtkFloatArray* direction2) {
    constexpr int Rings = 5;
    const xPolyDataPtr mesh = Adopt(from);
    const long count = mesh->HasPointsPolys() ? static_cast<long>(mesh->Points().size()) : 0;
    float* const means = Values(mean, count);
    ml::vec3f *const first = Vectors(direction1, count), *const second = Vectors(direction2, count);
    if (count == 0) return;
    xMeshNormals::ComputeMeshNormals(mesh.get());
    const auto* normals = reinterpret_cast<const ml::vec3f*>(mesh->GetPointNormalsPointer());
    const auto near = ml::topology::ring_neighbours(*mesh->point_point_connectivity(), Rings);
    const auto points = mesh->Points();
    ml::alg::parallel_for(
        count,
        [&](long i) {
            const int at = static_cast<int>(i);
            const bend found = FitQuadric(points, near[at], at, normals[i]);
            means[i] = static_cast<float>(found.mean);
            first[i] = found.directions[0];
            second[i] = found.directions[1];
        },
        16);
}

void MeanCurvature(xPolyData* mesh, vtkFloatArray* out) {
    const bool usable = mesh && mesh->HasPointsPolys();
    float* const values = Values(out, usable ? static_cast<long>(mesh->Points().size()) : 0);
    if (!usable) return;
    // Changes the caller's points, so they are read only after it.
    xMeshLibrary::SmoothMesh(mesh, true, false, false, 3, 1);
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    // Each point's share of the surface: what is nearer to it than to other corners.
    std::vector<double> areas(points.size());
    // Runs in one thread, because triangles that share a corner add to the same area.
    for (const auto& ids : triangles) {
        ml::vec3d way[3];
        for (int k = 0; k < 3; ++k) way[k] = ml::vec3d(points[ids[(k + 2) % 3]]) - ml::vec3d(points[ids[(k + 1) % 3]]);
        const double twice = ml::length(ml::cross(way[0], way[1]));
        // Written this way round to skip NaN as well, which a plain test for zero would let
        // through.
        if (!(twice > 0)) continue;
        double cotangent[3];
        // way[k] is the edge opposite corner k. Of the two edges at a corner one runs in and one
        // out, hence the minus; dividing by twice the area turns the dot product into a cotangent.
        for (int k = 0; k < 3; ++k) cotangent[k] = -ml::dot(way[(k + 1) % 3], way[(k + 2) % 3]) / twice;
        const int wide = cotangent[0] < 0 ? 0 : cotangent[1] < 0 ? 1 : cotangent[2] < 0 ? 2 : -1;
        for (int k = 0; k < 3; ++k) {
            const int b = (k + 1) % 3, c = (k + 2) % 3;
            // In a triangle with a wide corner, that corner gets half the area and the others a
            // quarter each, for the circumcentre lies outside. Otherwise the Voronoi shares apply:
            // legs of 1 at a right angle give 2/8 there and 1/8 at both other corners, 1/2 in all.
            areas[ids[k]] += wide >= 0 ? twice / (wide == k ? 4 : 8)
                                       : (ml::length2(way[b]) * cotangent[b] + ml::length2(way[c]) * cotangent[c]) / 8;
        }
    }
    const auto weights = xMeshLibrary::BuildCotangentPointConnectivity(mesh);
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        ml::vec3d pull;
        for (int k = weights.Offsets[i]; k < weights.Offsets[i + 1]; ++k)
            pull += (ml::vec3d(points[weights.Neighbors[k].Id]) - ml::vec3d(points[i])) * weights.Neighbors[k].Weight;
        // The length drops the sign, and a point without area gets 0 rather than a division by
        // zero.
        values[i] = areas[i] > 0 ? static_cast<float>(ml::length(pull) / areas[i]) : 0;
    });
}

void ComputeNormals(vtkPolyData* from, vtkFloatArray* vertexNormals, vtkFloatArray* faceNormals,
                    vtkFloatArray* cornerNormals, double cornerThreshold) {
    const xPolyDataPtr mesh = Adopt(from);
    const bool usable = mesh->HasPointsPolys();
    const long points = usable ? mesh->GetNumberOfPoints() : 0, faces = usable ? mesh->GetNumberOfPolys() : 0;
    ml::vec3f *const ofPoints = Vectors(vertexNormals, points), *const ofFaces = Vectors(faceNormals, faces),
                     *const ofCorners = Vectors(cornerNormals, 3 * faces);
    if (!usable) return;
    const auto around = mesh->point_poly_connectivity();
    xMeshNormals::ComputeMeshNormals(mesh.get(), *around, true);
    std::copy_n(reinterpret_cast<const ml::vec3f*>(mesh->GetPointNormalsPointer()), points, ofPoints);
    std::copy_n(reinterpret_cast<const ml::vec3f*>(mesh->GetPolyNormalsPointer()), faces, ofFaces);
    const auto places = mesh->Points();
    const auto triangles = mesh->Triangles();
    // Comparing cosines spares an acos for each pair: 60 degrees become 0.5, and a greater dot
    // product means a smaller angle.
    const auto least = static_cast<float>(std::cos(cornerThreshold * std::numbers::pi / 180));
    ml::alg::parallel_for(faces, [&](long t) {
        for (int corner = 0; corner < 3; ++corner) {
            ml::vec3f sum;
            for (const int other : (*around)[static_cast<int>(triangles[t][corner])]) {
                const auto& [a, b, c] = triangles[other];
                // The triangle itself counts in any case, as rounding or a threshold of 0 could
                // shut it out. The cross product isn't normalized, so that large triangles weigh
                // more.
                if (other == t || ml::dot(ofFaces[t], ofFaces[other]) > least)
                    sum += ml::cross(places[b] - places[a], places[c] - places[a]);
            }
            ofCorners[3 * t + corner] = ml::normalized(sum);
        }
    });
}

std::vector<double> ExactDiscreteGeodesicDistances(vtkPolyData* from, long long source) {
    const xPolyDataPtr mesh = Adopt(from);
    // The range is checked before the cast to int, which could turn a huge id into a valid one.
    if (!mesh->HasPointsPolys() || source < 0 || source >= mesh->GetNumberOfPoints()) return {};
    return ml::geod::exact_distances(mesh->Points(), mesh->Triangles(), *mesh->point_poly_connectivity(),
                                     static_cast<int>(source));
}

TopologicalMeasures ComputeTopologicalMeasures(vtkPolyData* from) {
    constexpr double Nothing = 1e-14;
    TopologicalMeasures result;
    const xPolyDataPtr mesh = Adopt(from);
    if (!mesh->HasPointsPolys()) return result;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto direct = mesh->point_point_connectivity();
    std::vector<int> labels(points.size());
    result.ConnectedComponents = ml::graph::find_connected_components(std::span(labels), [&](int id, auto&& push) {
        for (const int other : (*direct)[id]) push(other);
    });
    // Points plus triangles minus edges: a tetrahedron gives 4 + 4 - 6 = 2.
    result.EulerCharacteristic =
        static_cast<int>(static_cast<long>(points.size()) + static_cast<long>(triangles.size()) -
                         static_cast<long>(xMeshLibrary::MeshEdges(mesh.get()).size()));
    result.IsEdgeManifold = ml::topology::is_manifold(triangles, *mesh->point_poly_connectivity());
    for (const auto& [a, b, c] : triangles) {
        const ml::vec3d at(points[a]);
        // The length of the cross product is twice the area, so the limit applies to that, in
        // squared units of the mesh.
        if (ml::length(ml::cross(ml::vec3d(points[b]) - at, ml::vec3d(points[c]) - at)) < Nothing)
            result.HasZeroAreaFaces = true;
    }
    return result;
}

}  // namespace xLibiglLibrary
