/*
 * Sweeps a closed mesh along a straight way. Triangles facing the way move to its end, the others
 * stay, and two wall triangles fill each edge between a staying and a moved one. The raw surface
 * can run through itself, so it is cleaned and its overlaps are united before it is returned.
 */
#include "VexelCAD/library/models/SweepBody.h"

#include <vtkPoints.h>

#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3d;

Result<xPolyDataPtr> SweepBody(xPolyData* body, const vec3d& way, Job& job) {
    // What faces the way goes ahead, the rest stays, and walls join the two. Where they overlap is inside.
    const auto old = body->Points();
    const long long n = static_cast<long long>(old.size());
    vtkNew<vtkPoints> points;
    // The moved copy of point i gets the number i + n.
    for (const vec3d& step : {vec3d(), way})
        for (const ml::vec3f& p : old) points->InsertNextPoint((vec3d(p) + step).data());
    const auto triangles = body->Triangles();
    const auto goes = [&](std::size_t i) {
        const auto& [a, b, c] = triangles[i];
        // Triangles edge-on to the way give 0 and stay, such as the sides of a box swept upwards.
        // The walls then start at their upper edges.
        return dot(cross(vec3d(old[b] - old[a]), vec3d(old[c] - old[a])), way) > 0;
    };
    const auto across = body->polygon_half_edges();
    std::vector<ml::triangle_ids> swept;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const auto& t = triangles[i];
        if (goes(i)) {
            swept.push_back({t[0] + n, t[1] + n, t[2] + n});
            continue;
        }
        swept.push_back(t);
        for (int side = 0; side < 3; ++side) {
            const int other = (*across)[i][side];
            // Has to come before goes(other), which uses the number as an index.
            if (other < 0) return Fail(Failure::Kind::BadInput, "The body isn't closed.");
            const long long a = t[side], b = t[(side + 1) % 3];
            if (!goes(other)) continue;
            // The wall runs from b to a where the triangle runs from a to b, so both face the same
            // side. Walls are made from the staying side alone, so each edge gets them once.
            swept.push_back({b, a, a + n});
            swept.push_back({b, a + n, b + n});
        }
    }
    xPolyDataPtr result = MakePolyData();
    result->SetPoints(points);
    result->SetPolys(ml::vtk::memory::make_polys(swept));
    xMeshLibrary::CleanPolysWithoutTolerance(result.get(), result.get(), false);
    if (const Status united = UniteOverlaps(result.get(), job); !united) return tl::unexpected(united.error());
    return result;
}
