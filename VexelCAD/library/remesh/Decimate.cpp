/*
 * Thins out triangle meshes by a share of their triangles, in one or several passes. Decimate
 * settles empty input and targets that round to nothing or everything, then hands over to
 * quadric_decimate. That works on an edit_mesh read from the input and writes the output and the
 * mask only after the last pass, so an error on the way leaves both untouched.
 */
#include "VexelCAD/library/remesh/Decimate.h"

#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/views.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/InCrashReport.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/thin_out.h"

namespace ml::vtk::poly {
namespace {

using csg::edit_mesh;

/// Triangles without a locked corner: the others can't go.
long count_free(const edit_mesh& mesh) {
    return alg::parallel_reduce(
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

Result<bool> quadric_decimate(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask, double share,
                              const decimate_options& options, Job& job) {
    const auto values = options.attributes ? csg::point_values(input->GetPointData()) : csg::point_values();
    auto read = csg::read(input, mask);
    if (!read) return tl::unexpected(read.error());
    edit_mesh& mesh = *read;
    values.read(mesh);
    if (options.keep_boundary)
        for (unsigned char& f : mesh.flags)
            if (f & edit_mesh::boundary) f |= edit_mesh::locked;
    bool reached = true;
    for (int pass = 0; pass < options.passes; ++pass) {
        // The share is taken anew in each pass, of the free triangles only, and cut down to a
        // whole number. With 1000 triangles, 200 of them at locked corners, and a share of 0.5,
        // the first pass aims at 600. If the same 200 are still locked, the second takes half of
        // the other 400 and aims at 400.
        const long removed = static_cast<long>(std::clamp(share, 0.0, 1.0) * static_cast<double>(count_free(mesh)));
        const auto done = csg::thin_out(mesh, {.triangles = mesh.triangle_count() - removed}, job);
        // Only an error ends the passes. A pass that falls short clears `reached` for good, but
        // the next one still runs.
        if (!done) return tl::unexpected(done.error());
        reached &= *done;
    }
    csg::write(mesh, output);
    values.write(mesh, output->GetPointData());
    mask.assign(mesh.mask.begin(), mesh.mask.end());
    return reached;
}

}  // namespace ml::vtk::poly

namespace xMeshLibrary {

Result<Decimated> Decimate(xPolyData* in, xPolyData* out, std::vector<unsigned char>& protection, float reduction,
                           int passes, bool keepBoundary, Job& job) {
    if (!in || !out || !in->HasPointsPolys()) return Decimated::AsAsked;
    const auto all = static_cast<double>(in->GetNumberOfPolys());
    const double target = std::round((1 - std::clamp<double>(reduction, 0, 1)) * all);
    // The rounded count decides, so a tiny share of a small mesh ends as a copy: 10 triangles less
    // 0.04 of them are 9.6, rounded to 10.
    if (passes < 1 || target == 0 || target == all) {
        CopyMesh(in, out, false, false);
        return Decimated::AsAsked;
    }
    const InCrashReport report(in, "decimate");
    return ml::vtk::poly::quadric_decimate(in, out, protection, reduction,
                                           {.passes = passes, .keep_boundary = keepBoundary}, job)
        .map([](bool reached) { return reached ? Decimated::AsAsked : Decimated::Short; });
}

Result<Decimated> Decimate(xPolyData* in, xPolyData* out, float reduction, int passes, bool keepBoundary, Job& job) {
    std::vector<unsigned char> none;
    return Decimate(in, out, none, reduction, passes, keepBoundary, job);
}

}  // namespace xMeshLibrary
