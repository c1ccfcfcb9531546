/*
 * Finds the lines along which a mesh meets a plane or a second mesh, and joins them into
 * polylines. For a plane, each point gets a signed height and the line at height 0 is traced. For
 * two meshes, a grapher is prepared with the first one and then asked about the second.
 */
#include "VexelCAD/library/boolean/IntersectionCurve.h"

#include <vtkPlane.h>

#include "VexelCAD/library/boolean/mesh_boolean.h"
#include "VexelCAD/library/cut/scalar_lines.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

namespace xMeshLibrary {

Status IntersectionCurve(xPolyData* mesh, std::variant<float*, double*> origin, std::variant<float*, double*> normal,
                         xPolyData* out) {
    if (!mesh || !mesh->HasPointsPolys() || !out) return Fail(Failure::Kind::BadInput, "There is no mesh to cut.");
    // Reads three floats or three doubles, whichever the caller's pointer leads to, so it has to
    // lead to three valid numbers.
    const auto read = [](const auto& three) { return std::visit([](auto* v) { return ml::vec3d(v); }, three); };
    const ml::vec3d at = read(origin), up = read(normal);
    const auto points = mesh->Points();
    ml::buffer<double> heights(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
        constexpr double JustAbove = 1e-100;  // a point on the plane isn't on two sides at once
        // The normal needn't have length 1. Heights of 2 and -6 put the crossing a quarter of the
        // way along an edge, and so do 4 and -12.
        const double h = dot(ml::vec3d(points[i]) - at, up);
        // Points on the plane thus count as above it. The shift is so small that the crossing
        // still falls on the point itself.
        heights[i] = h == 0 ? JustAbove : h;
    });
    const auto graph =
        ml::vtk::poly::make_embedded_graph(mesh, std::span<const double>(heights), 0, ml::csg::classification::above);
    out->InitializeMesh();
    MergeCurves(graph.points, graph.paths, out);
    return {};
}

Status IntersectionCurve(xPolyData* mesh, vtkPlane* plane, xPolyData* out) {
    if (!plane) return Fail(Failure::Kind::BadInput, "There is no plane to cut with.");
    return IntersectionCurve(mesh, plane->GetOrigin(), plane->GetNormal(), out);
}

Status IntersectionCurve(xPolyData* first, xPolyData* second, xPolyData* out) {
    if (!first || !second || !out) return Fail(Failure::Kind::BadInput, "There is no mesh to cut.");
    ml::vtk::intersection_grapher grapher;
    if (auto prepared = grapher.prepare(first); !prepared) return prepared;
    const auto graph = grapher.extract_graph(second);
    if (!graph) return tl::unexpected(graph.error());
    out->InitializeMesh();
    MergeCurves(graph->points, graph->lines, out);
    return {};
}

}  // namespace xMeshLibrary
