#include "VexelCAD/library/remesh/Decimate.h"

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/quadric_decimate.h"

namespace xMeshLibrary {
namespace {

using ml::csg::edit_mesh;

/// Triangles without a locked corner: the others can't go.
long CountFree(const edit_mesh& mesh) {
    return ml::alg::parallel_reduce(
        static_cast<long>(mesh.triangle_count()), 0L,
        [&](long begin, long end, long sum) {
            for (long t = begin; t < end; ++t)
                sum += std::none_of(&mesh.corners[3 * t], &mesh.corners[3 * t] + 3,
                                    [&](int i) { return mesh.flags[i] & edit_mesh::locked; });
            return sum;
        },
        std::plus<>());
}

}  // namespace

Result<Decimated> Decimate(xPolyData* in, xPolyData* out, std::vector<unsigned char>& protection, float reduction,
                           int passes, bool keepBoundary, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return Decimated::AsAsked;
    if (!protection.empty() && static_cast<long>(protection.size()) != in->GetNumberOfPoints())
        return Fail(Failure::Kind::BadInput, "The protection doesn't belong to this mesh");
    const double share = std::clamp(reduction, 0.f, 1.f);
    const auto all = static_cast<double>(in->GetNumberOfPolys());
    const double target = std::round((1 - share) * all);
    if (passes < 1 || target == 0 || target == all) {
        CopyMesh(in, out, false, false);
        return Decimated::AsAsked;
    }

    edit_mesh mesh(in->Points(), in->Triangles(), protection);
    if (keepBoundary)
        for (unsigned char& f : mesh.flags)
            if (f & edit_mesh::boundary) f |= edit_mesh::locked;
    // The caller's bytes travel with their points.
    if (!protection.empty()) {
        mesh.channels = 1;
        mesh.values.assign(protection.begin(), protection.end());
    }
    bool reached = true;
    for (int pass = 0; pass < passes; ++pass) {
        const long removed = static_cast<long>(share * static_cast<double>(CountFree(mesh)));
        const auto done = quadric_decimate(mesh, {.triangles = mesh.triangle_count() - removed}, job);
        if (!done) return tl::unexpected(done.error());
        reached &= *done;
        mesh.compact();
    }
    ml::csg::write(mesh, out);
    if (!protection.empty()) protection.assign(mesh.values.begin(), mesh.values.end());
    return reached ? Decimated::AsAsked : Decimated::Short;
}

Result<Decimated> Decimate(xPolyData* in, xPolyData* out, float reduction, int passes, bool keepBoundary, Job& job) {
    std::vector<unsigned char> none;
    return Decimate(in, out, none, reduction, passes, keepBoundary, job);
}

}  // namespace xMeshLibrary
