/*
 * Remeshes in rounds of splits, collapses, flips and moves of points. The public functions only
 * choose the edit for one round and the settings; Rework reads the mesh, runs the rounds and
 * writes the result. It does so inside a callback for make_untangled, which can ask for a run with
 * certain points held. The output and the protection bytes change only after a run has come
 * through without an error or a cancel.
 */
#include "VexelCAD/library/remesh/IsotropicRemesher.h"

#include <algorithm>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/remesh/poly_edit.h"
#include "VexelCAD/library/remesh/remesh_steps.h"
#include "VexelCAD/library/remesh/surface_walk.h"
#include "VexelCAD/library/remesh/untangled.h"

namespace xOpenMeshLibrary {
namespace {

using ml::csg::edit_mesh;

constexpr float LeastCrease = 0.5f;  // mm: what reaches further is no roughness, however long the edges are to be

/// edit(mesh, round, surface) makes one round.
template <class Edit>
Status Rework(xPolyData* in, double length, std::vector<unsigned char>& protection, xPolyData* out, int rounds,
              Job& job, Edit&& edit) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    // Each run starts from the input again, not from the result of an earlier run, so the points
    // in `held` are ids of the input mesh. They are locked on top of the protected ones.
    const auto run = [&](std::span<const int> held) -> Result<edit_mesh> {
        auto mesh = ml::csg::read(in, protection);
        if (!mesh) return mesh;
        mesh->job = &job;
        for (const int p : held) mesh->flags[p] |= edit_mesh::locked;
        // The limit follows the edge length only up to LeastCrease: a length of 0.2 gives 0.2, a
        // length of 3 gives 0.5.
        find_creases(*mesh, std::min(static_cast<float>(length), LeastCrease));
        // Must be built before the first edit, while the mesh still has the shape of the input,
        // because relax_on_surface gets it in each later round.
        ml::csg::surface_walk surface(*mesh);
        for (int round = 0; round < rounds; ++round) {
            if (job.IsCancelled()) return Cancelled();
            // Only a run without held points reports progress; a repeated one would send the bar
            // back to the start.
            if (held.empty()) job.Report(static_cast<double>(round) / rounds);
            edit(*mesh, round, surface);
        }
        // An edit returns early on a cancel without saying so. Without this second look, a cancel
        // in the last round would pass off a half-edited mesh as the result.
        if (job.IsCancelled()) return Cancelled();
        return mesh;
    };
    const auto mesh = ml::csg::make_untangled(in->Points(), in->Triangles(), run, job);
    if (!mesh) return tl::unexpected(mesh.error());
    ml::csg::write(*mesh, out);
    protection.assign(mesh->mask.begin(), mesh->mask.end());
    return {};
}

void EvenOut(edit_mesh& mesh, int round, ml::csg::surface_walk& surface, bool projectToSurface, bool smooth, Job& job) {
    // Flips come before the moves, so that the points are relaxed with their new neighbours.
    optimize_valence(mesh, round);
    if (job.IsCancelled()) return;
    if (projectToSurface)
        relax_on_surface(mesh, surface);
    else
        relax(mesh, ml::csg::relaxation::unit_normals, 1, 1, true);
    if (smooth) relax(mesh, ml::csg::relaxation::laplacian, 1, 1, false);
}

}  // namespace

Status IsotropicRemesher(xPolyData* in, double length, std::vector<unsigned char>& protection, xPolyData* out,
                         bool splitCollapseOnly, bool projectToSurface, int iterations, bool smooth, Job& job) {
    // Written this way round, the test turns down NaN as well. It comes before the look at the
    // meshes, so a bad length fails even where there is no mesh.
    if (!(length > 0)) return Fail(Failure::Kind::BadInput, "The edge length must be above 0");
    // The bounds lie on both sides of the wanted length: for 3, edges above 4 are split and those
    // below 2.4 are up for collapse.
    const float longest = static_cast<float>(length * 4 / 3), shortest = static_cast<float>(length * 4 / 5);
    return Rework(in, length, protection, out, iterations, job,
                  [&](edit_mesh& mesh, int round, ml::csg::surface_walk& surface) {
                      split_long_edges(mesh, longest, false);
                      if (job.IsCancelled()) return;
                      collapse_short_edges(mesh, shortest, longest, true, true, round);
                      if (job.IsCancelled()) return;
                      if (!splitCollapseOnly)
                          EvenOut(mesh, round, surface, projectToSurface, smooth, job);
                      else if (smooth)
                          relax(mesh, ml::csg::relaxation::laplacian, 1, 1, false);
                  });
}

Status IsotropicRemesher(xPolyData* in, double length, const bool* fixed, xPolyData* out, Job& job) {
    std::vector<unsigned char> protection;
    // Reads one flag for each input point, so the array must be that long. The bytes that come
    // back for the output's points are dropped with the local vector.
    if (fixed && in) protection.assign(fixed, fixed + in->GetNumberOfPoints());
    return IsotropicRemesher(in, length, protection, out, false, true, 10, false, job);
}

Status IsotropicRemesher(xPolyData* in, double length, xPolyData* out, Job& job) {
    return IsotropicRemesher(in, length, nullptr, out, job);
}

// The unnamed flag is ignored. The length reaches only the crease limit in Rework, so values from
// 0.5 up all give the same result.
Status EqualizeValences(xPolyData* in, double length, std::vector<unsigned char>& protection, xPolyData* out, bool,
                        bool projectToSurface, int iterations, bool smooth, Job& job) {
    return Rework(in, length, protection, out, iterations, job,
                  [&](edit_mesh& mesh, int round, ml::csg::surface_walk& surface) {
                      EvenOut(mesh, round, surface, projectToSurface, smooth, job);
                  });
}

}  // namespace xOpenMeshLibrary

namespace xMeshLibrary {

Status IsotropicRemesher(xPolyData* in, double length, bool keepBorder, xPolyData* out, Job& job) {
    std::vector<unsigned char> border;
    if (keepBorder && in && in->HasPointsPolys()) {
        border.assign(in->GetNumberOfPoints(), 0);
        std::vector<std::pair<int, int>> edges;
        BoundaryEdges(in, edges);
        // Both ends of each border edge are marked, as the protection works by points. Without
        // `keepBorder` the vector stays empty.
        for (const auto& [a, b] : edges) border[a] = border[b] = 1;
    }
    return xOpenMeshLibrary::IsotropicRemesher(in, length, border, out, false, true, 10, false, job);
}

}  // namespace xMeshLibrary
