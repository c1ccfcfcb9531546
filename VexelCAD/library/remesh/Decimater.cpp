#include "VexelCAD/library/remesh/Decimater.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/quadric_decimate.h"
#include "VexelCAD/library/remesh/remesh_steps.h"

namespace xOpenMeshLibrary {
namespace {

using ml::csg::edit_mesh;

long Left(double ratio, long count) {
    return std::lround((1 - std::clamp(ratio, 0.0, 1.0)) * static_cast<double>(static_cast<float>(count)));
}

}  // namespace

Status Decimater(xPolyData* in, double ratio, xPolyData* out, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    edit_mesh mesh(in->Points(), in->Triangles(), {});
    const auto done = quadric_decimate(mesh, {.points = Left(ratio, mesh.point_count()), .in_place = true}, job);
    if (!done) return tl::unexpected(done.error());
    mesh.compact();
    ml::csg::write(mesh, out);
    return {};
}

Status Decimater(xPolyData* in, xPolyData* out, double ratio, std::vector<unsigned char>& protection, bool toFaceCount,
                 double maxAspectRatio, double maxEdgeLength, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    auto read = ml::csg::read(in, protection);
    if (!read) return tl::unexpected(read.error());
    edit_mesh& mesh = *read;
    const long points = Left(ratio, mesh.point_count()), triangles = Left(ratio, mesh.triangle_count());
    if (ratio != 0 && ratio != 1 && points > 0 && triangles > 0 && points < mesh.point_count() &&
        triangles < mesh.triangle_count()) {
        ml::csg::quadric_decimate_params params{.in_place = true};
        (toFaceCount ? params.triangles : params.points) = toFaceCount ? triangles : points;
        if (maxAspectRatio > 1) params.shape.aspect = maxAspectRatio;
        if (maxEdgeLength > 0) params.shape.longest = maxEdgeLength;
        const auto done = quadric_decimate(mesh, params, job);
        if (!done) return tl::unexpected(done.error());
        mesh.compact();
    }
    ml::csg::write(mesh, out);
    protection.assign(mesh.mask.begin(), mesh.mask.end());
    return {};
}

void SimpleSmoother(xPolyData* in, int iterations, xPolyData* out) {
    if (!in || !out || !in->HasPointsPolys()) return;
    edit_mesh mesh(in->Points(), in->Triangles(), {});
    relax(mesh, ml::csg::relaxation::laplacian, iterations, 1, true);
    ml::csg::write(mesh, out);
}

}  // namespace xOpenMeshLibrary
