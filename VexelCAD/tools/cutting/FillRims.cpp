/*
 * Finds the open rims of a mesh and closes the marked ones. FillRims does the main work on a copy
 * and writes to the caller's mesh once a filling is accepted; SewAndFillRims joins cracks before
 * it, and CloseCut brings the colours back after it. FillPolygon goes another way: a coarse
 * filling is faired and then merged in. Marks and rims go by point numbers, so unused points are
 * removed only when those numbers are no longer needed.
 */
#include "VexelCAD/tools/cutting/FillRims.h"

#include <vtkPoints.h>

#include <QObject>
#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/holes/MergeMeshesByBoundary.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/holes/StraightenMesh.h"
#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/remesh/borders.h"
#include "VexelCAD/library/remesh/patches/PatchFairing.h"
#include "VexelCAD/tools/base/CarryColors.h"

using ml::topology::id_lists;
using namespace ml::holes;

namespace {

id_lists Marked(const id_lists& rims, const std::vector<char>& marked) {
    id_lists chosen;
    // Rim i runs from offset i to offset i + 1: rims of 4 and 3 points give 0, 4, 7.
    chosen.offsets.push_back(0);
    for (int i = 0; i < rims.size(); ++i) {
        const auto rim = rims[i];
        // More than half must be marked: of 10 points 6 are enough, 5 are not.
        if (2 * std::ranges::count_if(rim, [&](int p) { return marked[p] != 0; }) <= std::ssize(rim)) continue;
        chosen.ids.insert(chosen.ids.end(), rim.begin(), rim.end());
        chosen.offsets.push_back(static_cast<int>(chosen.ids.size()));
    }
    return chosen;
}

Result<merged> Fill(xPolyData* mesh, const id_lists& rims, TFillMode mode, Job& job) {
    const auto around = mesh->point_poly_connectivity();
    const surface s{mesh->Points(), mesh->Triangles(), *around, {}};
    // Round is filled as Curved here; what sets it apart happens in FillRims, before and after the
    // filling.
    const filling_options how{.how = mode == TFillMode::Flat ? shape::taut : shape::curved,
                              .edge = 1.6 * xMeshLibrary::MeanEdgeLength(mesh, true)};
    return fill_rims(s, rims, std::vector(rims.size(), how), job);
}

/// Smooths what lies near the old rims, where filling and surface meet.
void BlendSeams(xPolyData* mesh, const std::vector<long long>& seam, double scale) {
    const auto reach = static_cast<float>(0.4 * scale);
    std::vector<float> distances;
    xMeshLibrary::ComputeDistanceFieldFromPoints(mesh, seam, distances, reach);
    std::vector<unsigned char> held(distances.size());
    // With a scale of 1 the reach is 0.4, and points from 0.39 on are held, so that the smoothing
    // stays near the seam.
    std::ranges::transform(distances, held.begin(), [&](float d) { return d >= 0.975f * reach; });
    xMeshLibrary::SmoothMesh(mesh, true, false, false, 3, 1, held);
    // The points have moved, so normals from before no longer fit.
    mesh->ClearNormals();
}

}  // namespace

id_lists FindRims(xPolyData* mesh) {
    const auto around = mesh->point_poly_connectivity();
    return find_rims({mesh->Points(), mesh->Triangles(), *around, {}});
}

Status FillRims(xPolyData* mesh, std::vector<char> marked, TFillMode mode, double scale, Job& job) {
    const xPolyDataPtr open = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, open.get(), false, false);
    constexpr int Rounds = 8;
    for (int round = 0;; ++round) {
        // Looked up again in each round, because taking spikes off changes the border.
        const id_lists rims = Marked(FindRims(open.get()), marked);
        // Callers take NotFound to mean that there was no hole from the start. Once spikes have
        // been taken off, a missing rim is a failure instead.
        if (rims.size() == 0)
            return Fail(round == 0 ? Failure::Kind::NotFound : Failure::Kind::NoResult,
                        QObject::tr("There is no hole to fill here.").toStdString());
        // Only in the first round, or each new try would move the rim further.
        if (mode == TFillMode::Round && round == 0) {
            std::vector<std::vector<long long>> loops;
            for (int i = 0; i < rims.size(); ++i) loops.emplace_back(rims[i].begin(), rims[i].end());
            xMeshLibrary::StraightenMeshOnPoints(open.get(), loops, static_cast<float>(0.5 * scale), 3);
        }
        const auto filled = Fill(open.get(), rims, mode, job);
        if (!filled) return tl::unexpected(filled.error());
        const std::size_t own = open->Triangles().size();
        // The result holds the triangles of the surface too, so an equal count means that nothing
        // was added.
        if (filled->triangles.size() == own)
            return Fail(Failure::Kind::NoResult, QObject::tr("The hole can't be filled.").toStdString());
        // Rounds 0 to 7 may take spikes off and start again; round 8 goes on with the filling it
        // has.
        if (!filled->spikes.empty() && round < Rounds) {
            // No filling gets round a spike at the rim.
            std::vector<ml::triangle_ids> kept(open->Triangles().begin(), open->Triangles().end());
            for (const int t : filled->spikes) {
                // The new rim runs through corners of the triangles taken off. Marking them keeps
                // it among the rims to fill.
                for (const long long p : kept[t]) marked[p] = 1;
                // Only flagged for now: erasing at once would shift the triangles that the other
                // spikes refer to.
                kept[t][0] = -1;
            }
            std::erase_if(kept, [](const ml::triangle_ids& t) { return t[0] < 0; });
            open->SetPolys(ml::vtk::memory::make_polys(kept));
            continue;
        }
        // A crossing is held against the filling only if the surface didn't already cross itself.
        if (filled->crossing && !xMeshLibrary::IsSelfIntersecting(open.get(), job))
            return Fail(Failure::Kind::NoResult,
                        QObject::tr("What would fill the hole passes through the surface.").toStdString());
        write_mesh(filled->points, filled->triangles, mesh);
        // Must come before the unused points go, since that may renumber the points in the rims.
        if (mode == TFillMode::Round) BlendSeams(mesh, {rims.ids.begin(), rims.ids.end()}, scale);
        xMeshLibrary::RemoveUnusedPoints(mesh);
        return {};
    }
}

Status SewAndFillRims(xPolyData* mesh, std::vector<char> marked, TFillMode mode, double scale, Job& job) {
    const std::vector<ml::triangle_ids> sewn = ml::sew_cracks(mesh->Points(), mesh->Triangles());
    if (sewn.empty()) return FillRims(mesh, std::move(marked), mode, scale, job);
    const xPolyDataPtr work = MakePolyData();
    xMeshLibrary::CopyMesh(mesh, work.get(), false, false);
    work->SetPolys(ml::vtk::memory::make_polys(sewn));
    const Status filled = FillRims(work.get(), std::move(marked), mode, scale, job);
    // Sewing alone may have closed the hole, so NotFound still delivers the sewn mesh. Other
    // failures leave the caller's mesh untouched, as all was done on a copy.
    if (!filled && filled.error().kind != Failure::Kind::NotFound) return filled;
    xMeshLibrary::RemoveUnusedPoints(work.get());
    xMeshLibrary::CopyMesh(work.get(), mesh, false, false);
    return {};
}

Status CloseCut(xPolyData* mesh, std::vector<char> marked, double scale, Job& job) {
    const xPolyDataPtr colored = MakePolyData();
    // FillRims drops attributes, so the colours are kept aside first.
    xMeshLibrary::CopyMesh(mesh, colored.get(), false, true);
    const Status filled = FillRims(mesh, std::move(marked), TFillMode::Curved, scale, job);
    // Nothing was written in this case, so the mesh keeps its colours as well.
    if (!filled && filled.error().kind == Failure::Kind::NotFound) return {};
    if (filled) CarryColors(colored.get(), mesh);
    return filled;
}

Status FillPolygon(xPolyData* mesh, std::span<const int> polygon, TFillMode mode, Job& job) {
    const auto around = mesh->point_poly_connectivity();
    // New points have no triangles yet that would tell how fine the surface is there, so that comes later.
    const auto coarse = fill_rim({mesh->Points(), mesh->Triangles(), *around, {}}, polygon, {.refine = false}, job);
    if (!coarse) return tl::unexpected(coarse.error());
    std::vector<ml::triangle_ids> triangles;
    for (const auto& [a, b, c] : coarse->triangles) triangles.push_back({a, b, c});
    std::vector<ml::vec3f> points(mesh->Points().begin(), mesh->Points().end());
    // The triangles count new points after those of the mesh: with 100 points there, number 103 is
    // the fourth new one.
    points.insert(points.end(), coarse->points.begin(), coarse->points.end());
    const xPolyDataPtr patch = MakePolyData(), fair = MakePolyData(), work = MakePolyData();
    write_mesh(points, triangles, patch.get());
    xMeshLibrary::RemoveUnusedPoints(patch.get());
    vtkNew<vtkPoints> rim;
    // The rim is kept as places, because removing unused points below may change the numbers in
    // the polygon.
    for (const int p : polygon) rim->InsertNextPoint(mesh->Points()[p].data());

    xMeshLibrary::RemoveUnusedPoints(mesh);
    xMeshLibrary::CopyMesh(mesh, work.get(), false, false);
    const auto edge = static_cast<float>(1.6 * xMeshLibrary::MeanEdgeLength(mesh, true));
    xMeshLibrary::PatchFairing(work.get(), rim, patch.get(), edge, mode == TFillMode::Flat, fair.get());
    // Asked before the result is looked at, so that a cancelled run isn't reported as an area that
    // can't be filled.
    if (job.IsCancelled()) return Cancelled();
    if (!fair->HasPolys()) return Fail(Failure::Kind::NoResult, QObject::tr("The area can't be filled.").toStdString());
    xMeshLibrary::MergeMeshesByBoundary(mesh, fair.get(), rim, mesh, false);
    return {};
}
