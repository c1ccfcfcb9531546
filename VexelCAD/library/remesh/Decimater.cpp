/*
 * Thins out or smooths a mesh by way of an edit_mesh. Both Decimater overloads turn the ratio into
 * a count to keep, let Thin work on a mesh read from the input, and write the output only once
 * that has succeeded. SimpleSmoother has no step that can fail and writes straight away.
 */
#include "VexelCAD/library/remesh/Decimater.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/thin_out.h"

namespace xOpenMeshLibrary {
namespace {

using ml::csg::edit_mesh;

// The number to keep, with halves rounded up: a ratio of 0.25 leaves 7.5 of 10, which makes 8.
long Left(double ratio, long count) {
    return std::lround((1 - std::clamp(ratio, 0.0, 1.0)) * static_cast<double>(static_cast<float>(count)));
}

/// The mesh thinned out to these limits.
Result<edit_mesh> Thin(xPolyData* in, const std::vector<unsigned char>& protection,
                       const ml::csg::quadric_decimate_params& params, Job& job) {
    auto mesh = ml::csg::read(in, protection);
    if (!mesh) return mesh;
    // This tests for an error, not the bool inside the result: a mesh that could not be thinned
    // out all the way still counts as a success.
    if (const auto done = thin_out(*mesh, params, job); !done) return tl::unexpected(done.error());
    return mesh;
}

}  // namespace

Status Decimater(xPolyData* in, double ratio, xPolyData* out, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    const auto mesh = Thin(in, {}, {.points = Left(ratio, in->GetNumberOfPoints()), .in_place = true}, job);
    if (!mesh) return tl::unexpected(mesh.error());
    ml::csg::write(*mesh, out);
    return {};
}

Status Decimater(xPolyData* in, xPolyData* out, double ratio, std::vector<unsigned char>& protection, bool toFaceCount,
                 double maxAspectRatio, double maxEdgeLength, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    const long points = Left(ratio, in->GetNumberOfPoints()), triangles = Left(ratio, in->GetNumberOfPolys());
    // Points and triangles must both drop, whichever of them is the target. With 10 points, 16
    // triangles and a ratio of 0.04, 15 triangles would be left but still 10 points, so nothing is
    // removed even with `toFaceCount`.
    const bool changes = ratio != 0 && ratio != 1 && points > 0 && triangles > 0 && points < in->GetNumberOfPoints() &&
                         triangles < in->GetNumberOfPolys();
    ml::csg::quadric_decimate_params params{.in_place = true};
    (toFaceCount ? params.triangles : params.points) = toFaceCount ? triangles : points;
    if (maxAspectRatio > 1) params.shape.aspect = maxAspectRatio;
    if (maxEdgeLength > 0) params.shape.longest = maxEdgeLength;
    // The unchanged mesh takes the same way through an edit_mesh, so the output and `protection`
    // are filled alike in both cases.
    const auto mesh = changes ? Thin(in, protection, params, job) : ml::csg::read(in, protection);
    if (!mesh) return tl::unexpected(mesh.error());
    ml::csg::write(*mesh, out);
    protection.assign(mesh->mask.begin(), mesh->mask.end());
    return {};
}

void SimpleSmoother(xPolyData* in, int iterations, xPolyData* out) {
    if (!in || !out || !in->HasPointsPolys()) return;
    edit_mesh mesh(in->Points(), in->Triangles(), {});
    relax(mesh, ml::csg::relaxation::laplacian, iterations, 1, true);
    ml::csg::write(mesh, out);
}

}  // namespace xOpenMeshLibrary
