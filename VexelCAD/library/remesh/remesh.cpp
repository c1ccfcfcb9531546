/*
 * Runs a list of remeshing operations over a VTK mesh. The input is read into an editable mesh,
 * the steps change that one in turn, and the output and the mask are written at the very end. An
 * early return therefore leaves both untouched.
 */
#include "VexelCAD/library/remesh/remesh.h"

#include <vtkPointData.h>
#include <vtkPolyData.h>

#include <algorithm>

#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/remesh_steps.h"

namespace ml {
namespace {

using csg::edit_mesh, csg::remesh_operation_t;

// Carries out one operation; `round` is handed on to the collapsing and flipping steps.
void run(edit_mesh& mesh, remesh_operation_t operation, const csg::remesh_parameters& p, int round) {
    const bool keepBoundary = p.flags & csg::remesh_parameters::keep_boundary;
    // For a target of 3 edges are split above 4 and collapsed below 2.4; those in between are left
    // alone by both.
    const float longest = p.target_edge_length * 1.3333334f, shortest = p.target_edge_length * 0.8f;
    const auto split = [&] { split_long_edges(mesh, longest, keepBoundary); };
    const auto collapse = [&](int pass) {
        collapse_short_edges(mesh, shortest, longest, keepBoundary, p.flags & csg::remesh_parameters::check_polygons,
                             round + pass);
    };
    const auto relax = [&](csg::relaxation kind) {
        csg::relax(mesh, kind, p.relaxation_iterations, std::clamp(p.relaxation_factor, 0.f, 1.f), keepBoundary);
    };
    const auto repeat = [&](auto&& pass) {
        // Stops after six passes, or sooner when a pass leaves the number of triangles as it was.
        // The -1 lets the first pass run.
        for (int i = 0, before = -1; i < 6 && before != mesh.triangle_count(); ++i) {
            before = mesh.triangle_count();
            pass(i);
        }
    };
    switch (operation) {
        case remesh_operation_t::collapse_short_edges:
            return collapse(0);
        case remesh_operation_t::split_long_edges:
            return split();
        case remesh_operation_t::flip_edges:
            return optimize_valence(mesh, round);
        case remesh_operation_t::relax_area_normals:
            return relax(csg::relaxation::area_normals);
        case remesh_operation_t::relax_area_weighted:
            return relax(csg::relaxation::area_weighted);
        case remesh_operation_t::relax_unit_normals:
            return relax(csg::relaxation::unit_normals);
        case remesh_operation_t::smooth_laplacian:
            return relax(csg::relaxation::laplacian);
        case remesh_operation_t::collapse_short_edges_repeated:
            return repeat(collapse);
        case remesh_operation_t::split_long_edges_repeated:
            return repeat([&](int) { split(); });
    }
}

}  // namespace

Status vtk::poly::remesh(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask,
                         std::span<const remesh_operation_t> operations, const csg::remesh_parameters& parameters,
                         bool attributes, Job& job) {
    auto read = csg::read(input, mask);
    if (!read) return tl::unexpected(read.error());
    edit_mesh& mesh = *read;
    // The mesh keeps a pointer to the caller's job, through which steps can notice a cancel.
    mesh.job = &job;
    const csg::point_values values = attributes ? csg::point_values(input->GetPointData()) : csg::point_values();
    // Read before anything is written, since the output may be the same object as the input.
    values.read(mesh);
    // Three operations and two iterations make six steps, and step 4 runs operation 1. An empty
    // list makes no steps, so the remainder by `count` below is never taken with zero.
    const int count = static_cast<int>(operations.size()), steps = count * std::max(0, parameters.iterations);
    for (int i = 0; i < steps; ++i) {
        if (job.IsCancelled()) return Cancelled();
        job.Report(static_cast<double>(i) / steps);
        run(mesh, operations[i % count], parameters, i);
    }
    // A cancel during the last step is caught here, before a half-done mesh could be written.
    if (job.IsCancelled()) return Cancelled();
    csg::write(mesh, output);
    values.write(mesh, output->GetPointData());
    mask.assign(mesh.mask.begin(), mesh.mask.end());
    return {};
}

// A single splitting pass with the boundary kept. The halves aren't looked at again, so they can
// still be longer than `longest`.
Status vtk::poly::subdivide_half_edges(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask,
                                       float longest) {
    auto read = csg::read(input, mask);
    if (!read) return tl::unexpected(read.error());
    edit_mesh& mesh = *read;
    split_long_edges(mesh, longest, true);
    csg::write(mesh, output);
    mask.assign(mesh.mask.begin(), mesh.mask.end());
    return {};
}

}  // namespace ml
