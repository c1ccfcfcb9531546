/*
 * Inserts given points into the triangles they lie on. SplitMesh appends the new points to the old
 * ones, so that both share one numbering, and has SplitFace divide each listed triangle in
 * parallel. SplitFace places its points with Place, inside, on an edge or at a corner, and
 * translates the splitter's corners back to ids. The pieces are put together afterwards on one
 * thread.
 */
#include "VexelCAD/library/cut/SplitMesh.h"

#include <algorithm>

#include "VexelCAD/library/cut/split_triangle.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {
namespace {

/// Where q lies on the triangle. Points as near to an edge as their rounding lie on it.
ml::csg::triangle_place Place(const ml::vec3d& a, const ml::vec3d& b, const ml::vec3d& c, const ml::vec3d& q) {
    constexpr double OnEdge = 1e-5;
    const ml::vec3d normal = cross(b - a, c - a);
    const double area = length2(normal);
    // These are the weights in q = a + u (b - a) + v (c - a). With a (0, 0), b (4, 0) and c (0,
    // 4), the point (1, 2) gives u 0.25 and v 0.5.
    const double u = dot(cross(q - a, c - a), normal) / area, v = dot(cross(b - a, q - a), normal) / area;
    const auto along = [&](const ml::vec3d& from, const ml::vec3d& to) {
        const double t = std::clamp(dot(q - from, to - from) / distance2(from, to), 0.0, 1.0);
        return t < OnEdge ? 0 : t > 1 - OnEdge ? 1 : t;
    };
    // Points slightly outside land on an edge too, as their weight is negative or the sum exceeds
    // 1. `along` then moves those close to an end onto the corner.
    if (v < OnEdge) return ml::csg::on_edge(0, along(a, b));
    if (u < OnEdge) return ml::csg::on_edge(2, along(c, a));
    if (u + v > 1 - OnEdge) return ml::csg::on_edge(1, along(b, c));
    return {u, v};
}

}  // namespace

std::vector<long long> SplitFace(const long long* triangle, const float* coordinates,
                                 const std::vector<long long>& inner) {
    std::vector<long long> result;
    if (!triangle || !coordinates || inner.empty()) return result;
    const auto at = [&](long long id) { return ml::vec3d(coordinates + 3 * id); };
    const ml::vec3d a = at(triangle[0]), b = at(triangle[1]), c = at(triangle[2]);
    if (!(length2(cross(b - a, c - a)) > 0)) return result;
    std::vector<ml::csg::triangle_place> places;
    for (const long long id : inner) places.push_back(Place(a, b, c, at(id)));
    // One splitter for each thread lets calls run in parallel without sharing its state.
    static thread_local ml::csg::triangle_splitter splitter;
    if (splitter.run(places, {}) != ml::csg::triangle_splitter::outcome::ok) return result;
    for (const auto& piece : splitter.triangles())
        for (const int corner : piece) {
            const int used = splitter.used_for(corner);
            // Numbers 0 to 2 are the old corners and higher ones the inner points in their order,
            // so 4 means `inner[1]`.
            result.push_back(used < 3 ? triangle[used] : inner[used - 3]);
        }
    return result;
}

void SplitMesh(xPolyData* mesh, xPolyData* result, const TPointsOfFaces& assigned, vtkPoints* points) {
    if (!mesh || !result || !points || assigned.empty() || !mesh->HasPointsPolys()) return;
    if (points->GetNumberOfPoints() == 0) return;
    const auto old = mesh->Points(), added = ml::vtk::range::points(points);
    vtkNew<vtkPoints> all;
    all->SetNumberOfPoints(static_cast<vtkIdType>(old.size() + added.size()));
    const auto coordinates = ml::vtk::range::points(all);
    std::copy(added.begin(), added.end(), std::copy(old.begin(), old.end(), coordinates.begin()));

    std::vector<long long> faces;
    for (const auto& [face, ids] : assigned) faces.push_back(face);
    // The map has no defined order. Sorting makes the order of the new triangles repeatable.
    std::sort(faces.begin(), faces.end());
    const auto before = mesh->Triangles();
    std::vector<std::vector<long long>> pieces(faces.size());
    ml::alg::parallel_for(
        static_cast<long>(faces.size()),
        [&](long i) {
            std::vector<long long> ids;
            // Added point k follows the old ones: with 100 old points, number 3 becomes id 103.
            for (const int id : assigned.at(faces[i])) ids.push_back(id + static_cast<long long>(old.size()));
            pieces[i] = SplitFace(before[faces[i]].data(), coordinates.front().data(), ids);
        },
        16);
    std::vector<ml::triangle_ids> triangles(before.begin(), before.end());
    for (std::size_t i = 0; i < faces.size(); ++i)
        for (std::size_t k = 0; k < pieces[i].size(); k += 3) {
            const ml::triangle_ids piece{pieces[i][k], pieces[i][k + 1], pieces[i][k + 2]};
            // The first piece takes the old triangle's place, so the other triangles keep their
            // numbers here. Faces without pieces stay as they are.
            if (k == 0)
                triangles[faces[i]] = piece;
            else
                triangles.push_back(piece);
        }
    if (triangles.size() == before.size()) return CopyMesh(mesh, result, false, false);
    // `result` may be the mesh. From here on only the new points and the copied triangles are
    // used.
    result->ResetMesh();
    result->SetPoints(all);
    result->SetPolys(ml::vtk::memory::make_polys(triangles));
    CleanPolys(result, result, false);
}

}  // namespace xMeshLibrary
