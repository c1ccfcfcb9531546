/*
 * Closes the holes of a mesh with new triangles, for all rims, all but the longest, or those that
 * no protected point touches. The entry points prepare the mesh and choose the rims, and `fill`
 * does the work in rounds, leaving out spikes of the surface that stand in the way. fill_all tries
 * the mesh as it is first, then a copy with a prepared border, then once more without tangled
 * triangles. Results are built aside and written at the end, so a failure in these steps leaves
 * the caller's mesh as it was.
 */
#include "VexelCAD/library/holes/FillAllHoles.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/curves/meshes/Protections.h"
#include "VexelCAD/library/holes/CloseMeshBoundaryLoops.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/holes/flat_rim.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/mesh/ValidPlaces.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/remesh/CollapseBoundaryEdges.h"
#include "VexelCAD/library/remesh/Decimater.h"
#include "VexelCAD/library/remesh/borders.h"

namespace xMeshLibrary {
namespace {

using namespace ml::holes;
using ml::topology::id_lists;

constexpr double LargeRim = 5;
constexpr int LargeRimPoints = 16;
// Edge lengths up to this count as none given.
constexpr float LeastLength = 1.1920929e-7f;

/// The mesh as the filler reads it. Its tables stay while the mesh doesn't change.
struct reader {
    explicit reader(xPolyData* mesh)
        : around(mesh->point_poly_connectivity()), surface{mesh->Points(), mesh->Triangles(), *around, {}} {}
    // Must stay declared before `surface`, which is built from it. The shared pointer keeps the
    // table alive as long as the reader.
    std::shared_ptr<const ml::topology::point_poly_connectivity> around;
    ml::holes::surface surface;
};

double rim_length(const surface& s, std::span<const int> rim) {
    double sum = 0;
    for (std::size_t i = 0; i < rim.size(); ++i) sum += distance(s.points[rim[i]], s.points[rim[(i + 1) % rim.size()]]);
    return sum;
}

// `offsets` starts with 0 and has one entry more than there are lists. Keeping only the second of
// 1, 2, 3 and 4, 5, 6, 7 gives the ids 4, 5, 6, 7 and the offsets 0, 4.
template <class Keep>
id_lists select(const id_lists& rims, Keep&& keep) {
    id_lists some;
    some.offsets.push_back(0);
    for (int i = 0; i < rims.size(); ++i)
        if (keep(i)) {
            some.ids.insert(some.ids.end(), rims[i].begin(), rims[i].end());
            some.offsets.push_back(static_cast<int>(some.ids.size()));
        }
    return some;
}

/// Large holes get edges a little longer than the mesh's own; small ones what fits their rim. Open boxes get a lid.
std::vector<filling_options> choose(const surface& s, const id_lists& rims, double edge, shape large) {
    std::vector<filling_options> options(rims.size());
    for (int i = 0; i < rims.size(); ++i) {
        // Both limits must be met: a rim with a length of 8 is large with 20 points but small with
        // 12, and then keeps the default edge of its options.
        const bool isLarge = rim_length(s, rims[i]) > LargeRim && static_cast<int>(rims[i].size()) >= LargeRimPoints;
        options[i].how = large == shape::curved && ends_straight(s, rims[i]) ? shape::taut : large;
        if (isLarge) options[i].edge = edge;
    }
    return options;
}

tl::unexpected<Failure> invalid_places() {
    return Fail(Failure::Kind::BadInput, "Some points of the mesh have no valid place");
}

/// Fills the rims that `choose_rims` picks. What can't be filled soundly for a spike at its rim is tried again without,
/// but spikes are few: where the whole surface is rough, all of it stays. With `patches` these get the fillings, and
/// `output` what they fit to. Returns whether the fillings join the surface as they should.
Result<bool> fill(xPolyData* mesh, xPolyData* output, shape large,
                  const std::function<id_lists(const surface&)>& choose_rims, xPolyData* patches, Job& job) {
    if (!ml::have_valid_places(mesh->Points())) return invalid_places();
    constexpr int Rounds = 8;
    // Taken from the mesh as given, so that all rounds aim at the same size: a mean of 0.5 gives
    // 0.8.
    const double edge = 1.6 * MeanEdgeLength(mesh, false);
    const auto write = [&](merged& all, xPolyData* from) -> Result<bool> {
        // Rough scans pass through themselves anyway; a sound surface must stay sound.
        if (all.crossing && !IsSelfIntersecting(mesh, job))
            return Fail(Failure::Kind::NoResult, "What would close a hole passes through the surface");
        // Needs the complete list, and the connectivity of `from` before anything is written,
        // since `from` may be the output.
        const bool sealed = is_sealed({from->Points(), from->Triangles(), *from->point_poly_connectivity(), {}}, all);
        if (patches) {
            // The surface's own triangles come first in the list, so cutting off as many as `from`
            // has leaves the fillings. `from` must therefore be the mesh that `all` was made from.
            all.triangles.erase(all.triangles.begin(), all.triangles.begin() + from->GetNumberOfPolys());
            if (from != output) CopyMesh(from, output, false, false);
        }
        write_mesh(all.points, all.triangles, patches ? patches : output);
        RemoveUnusedPoints(patches ? patches : output);
        return sealed;
    };
    std::optional<merged> whole;  // with all spikes
    // How many triangles all rounds together may take out: 55 of a mesh with 10000, and never
    // fewer than 5.
    const long long most = 5 + mesh->GetNumberOfPolys() / 200;
    const xPolyDataPtr open = MakePolyData();
    for (int round = 0;; ++round) {
        xPolyData* const now = round == 0 ? mesh : open.get();
        const reader from(now);
        const id_lists rims = choose_rims(from.surface);
        auto all = fill_rims(from.surface, rims, choose(from.surface, rims, edge, large), job);
        if (!all) return tl::unexpected(all.error());
        // The last round is written even if it still has spikes, which ends the loop in any case.
        if (all->spikes.empty() || round == Rounds) return write(*all, now);
        std::vector<ml::triangle_ids> kept(from.surface.triangles.begin(), from.surface.triangles.end());
        // Marks first and erases afterwards, because erasing at once would shift the triangles
        // that the other spikes refer to. It also has to come before the move below, which takes
        // the list of spikes away.
        for (const int t : all->spikes) kept[t][0] = -1;
        std::erase_if(kept, [](const ml::triangle_ids& t) { return t[0] < 0; });
        // Keeps the filling of the first round, the one that fits the untouched mesh.
        if (!whole) whole = std::move(*all);
        if (mesh->GetNumberOfPolys() - static_cast<long long>(kept.size()) > most) {
            const std::size_t added = whole->triangles.size() - static_cast<std::size_t>(mesh->GetNumberOfPolys());
            // Falls back to the first filling unless it has more than one spike for ten new
            // triangles: with 200 added, 20 spikes pass and 21 fail.
            if (10 * whole->spikes.size() > added)
                return Fail(Failure::Kind::NoResult, "The surface around a hole is too rough for closing it");
            return write(*whole, mesh);
        }
        // One copy is enough, as later rounds replace only the triangles. The points keep their
        // ids throughout, which the protection in fill_free relies on.
        if (round == 0) CopyMesh(mesh, open.get(), false, false);
        open->SetPolys(ml::vtk::memory::make_polys(kept));
    }
}

/// A copy whose border is that of holes only, null when the mesh is one: a lid on a crack would bulge out of a plane.
xPolyDataPtr mend_border(xPolyData* mesh) {
    xPolyDataPtr mended;
    // The second step works on the result of the first. An empty list means that a step had
    // nothing to change.
    for (const auto& mend : {&ml::drop_fins, &ml::sew_cracks}) {
        const std::vector<ml::triangle_ids> triangles = mend(mesh->Points(), mesh->Triangles());
        if (triangles.empty()) continue;
        if (!mended) mended = MakePolyData();
        CopyMesh(mesh, mended.get(), false, false);
        mended->SetPolys(ml::vtk::memory::make_polys(triangles));
        mesh = mended.get();
    }
    // Waits until both steps are done, since their triangles refer to the points by id.
    if (mended) RemoveUnusedPoints(mended.get());
    return mended;
}

/// A copy whose border can be filled.
xPolyDataPtr prepare(xPolyData* mesh, float edgeLength, Job& job) {
    xPolyDataPtr copy = MakePolyData();
    CopyMesh(mesh, copy.get(), false, false);
    // Coarsens the border first when an edge length is asked for, so that the fillings start from
    // longer edges.
    if (edgeLength > LeastLength) {
        const xPolyDataPtr border = MakePolyData();
        BoundaryEdges(copy.get(), border.get());
        DecimateBoundary(copy.get(), border->GetPoints(), edgeLength, job);
    }
    ForceUniqueBoundaryVertex(copy.get());
    if (!copy->HasPolys()) CopyMesh(mesh, copy.get(), false, false);  // nothing but border
    return copy;
}

// `allowed` is the number of rims that may stay, which is 1 when the longest hole is to be kept.
bool is_open(xPolyData* mesh, int allowed) {
    if (!HasBoundaryEdges(mesh)) return false;
    std::vector<xPolyDataPtr> rims;
    BoundaryEdges(mesh, rims);
    return static_cast<int>(rims.size()) > allowed;
}

/// Takes out the triangles at edges that three or more share. False when there are none.
bool cut_out_tangles(xPolyData* mesh) {
    const reader from(mesh);
    const surface& s = from.surface;
    std::vector<ml::triangle_ids> kept;
    for (const auto& t : s.triangles) {
        bool tangled = false;
        for (int k = 0; k < 3; ++k)
            tangled |= s.triangles_at(static_cast<int>(t[k]), static_cast<int>(t[(k + 1) % 3])) > 2;
        if (!tangled) kept.push_back(t);
    }
    // The mesh is still untouched here, also when nothing would be left of it. Otherwise whole
    // triangles go, which opens new holes, so the caller has to fill again.
    if (kept.empty() || kept.size() == s.triangles.size()) return false;
    mesh->SetPolys(ml::vtk::memory::make_polys(kept));
    RemoveUnusedPoints(mesh);
    ForceUniqueBoundaryVertex(mesh);
    return mesh->HasPolys();
}

// `protection` has one entry for each point, and a single protected point keeps its whole rim
// open. A list of another size counts as nothing to do and not as a failure.
Status fill_free(xPolyData* mesh, const std::vector<unsigned char>& protection, shape large, Job& job) {
    if (!mesh || !mesh->HasPointsPolys() || protection.size() != static_cast<std::size_t>(mesh->GetNumberOfPoints()))
        return {};
    const auto rims = [&](const surface& s) {
        const id_lists all = find_rims(s);
        return select(all,
                      [&](int i) { return std::ranges::none_of(all[i], [&](int p) { return protection[p] != 0; }); });
    };
    if (rims(reader(mesh).surface).size() == 0) return {};
    const auto done = fill(mesh, mesh, large, rims, nullptr, job);
    return done ? Status() : tl::unexpected(done.error());
}

Status fill_all(xPolyData* mesh, float edgeLength, shape large, bool keepLongest, Job& job) {
    const int least = keepLongest ? 2 : 1;
    int loose = 0;
    // Saves the first round a second search. The list is good for this mesh and for one use, so
    // the lambda resets it and later rounds search the surface they are given.
    std::optional<id_lists> known = find_rims(reader(mesh).surface, &loose);
    if (known->size() < least) return {};
    const auto rims = [&](const surface& s) {
        const id_lists all = known ? std::move(*known) : find_rims(s);
        known.reset();
        if (!keepLongest || all.size() == 0) return all;
        // Longest by length and not by number of points; the first one wins a tie.
        int longest = 0;
        for (int i = 1; i < all.size(); ++i)
            if (rim_length(s, all[i]) > rim_length(s, all[longest])) longest = i;
        return select(all, [&](int i) { return i != longest; });
    };
    const xPolyDataPtr result = MakePolyData();
    // Skipped when an edge length is given, because only the prepared copy has its border adapted
    // to it.
    if (!(edgeLength > LeastLength)) {
        const auto done = fill(mesh, result.get(), large, rims, nullptr, job);
        // Only a cancelled job ends here. Other failures, a filling that isn't sealed and loose
        // border parts lead to the second attempt.
        if (!done && done.error().kind == Failure::Kind::Cancelled) return tl::unexpected(done.error());
        if (done && *done && loose == 0) {
            CopyMesh(result.get(), mesh, false, false);
            return {};
        }
    }
    // Holes that touch in a point can be in each other's way.
    known.reset();
    const xPolyDataPtr copy = prepare(mesh, edgeLength, job);
    auto done = fill(copy.get(), result.get(), large, rims, nullptr, job);
    // Fills what the cut has opened, together with the holes that were left.
    if (done && is_open(result.get(), least - 1) && cut_out_tangles(result.get()))
        done = fill(result.get(), result.get(), large, rims, nullptr, job);
    if (!done) return tl::unexpected(done.error());
    if (is_open(result.get(), least - 1))
        return Fail(Failure::Kind::NoResult, "Some holes of the mesh can't be closed");
    CopyMesh(result.get(), mesh, false, false);
    return {};
}

}  // namespace

Status FillAllHoles(xPolyData* mesh, const HoleOptions& options, Job& job) {
    if (!mesh || !mesh->HasPointsPolys() || !HasBoundaryEdges(mesh)) return {};
    if (!ml::have_valid_places(mesh->Points())) return invalid_places();
    const xPolyDataPtr mended = mend_border(mesh);
    const shape large = options.taut ? shape::taut : shape::curved;
    const Status done = fill_all(mended ? mended.get() : mesh, options.edgeLength, large, options.keepLongest, job);
    // Also reached when mending alone has left no hole to fill. Without a mended copy, fill_all
    // has written to the mesh itself.
    if (done && mended) CopyMesh(mended.get(), mesh, false, false);
    return done;
}

Status FillAllHolesPatches(xPolyData* mesh, float edgeLength, bool, xPolyData* patches, Job& job) {
    if (!mesh || !mesh->HasPointsPolys() || find_rims(reader(mesh).surface).size() == 0) return {};
    const xPolyDataPtr copy = prepare(mesh, edgeLength, job);
    const xPolyDataPtr added = MakePolyData();
    const auto rims = [](const surface& s) { return find_rims(s); };
    if (const auto done = fill(copy.get(), copy.get(), shape::curved, rims, added.get(), job); !done)
        return tl::unexpected(done.error());
    MergePolys({patches, added.get()}, patches, true, false);
    // The patches fit the border of the prepared copy, which can differ from that of the given
    // mesh, so the mesh has to become that copy.
    CopyMesh(copy.get(), mesh, false, false);
    return {};
}

Status FillHoles(xPolyData* mesh, std::vector<unsigned char>& protection, Job& job) {
    return fill_free(mesh, protection, shape::curved, job);
}

Status FillHoles(xPolyData* mesh, vtkPoints* marks, float, bool fairing, Job& job) {
    if (!mesh || !mesh->HasPointsPolys() || !marks) return {};
    // All points start out protected, so a rim is filled only if FillPointsProtection frees every
    // point of it.
    std::vector<unsigned char> protection(mesh->GetNumberOfPoints(), 1);
    FillPointsProtection(mesh, marks, protection, true);
    const double held = CountProtected(protection), free = static_cast<double>(protection.size()) - held;
    const xPolyDataPtr copy = MakePolyData();
    CopyMesh(mesh, copy.get(), false, false);
    constexpr double LongestEdge = 0.2;
    // Guards the division. With 800 points held and 200 free the ratio is 0.25. Afterwards
    // `protection` must fit the points of the changed copy, or fill_free does nothing.
    if (held > 0)
        if (const Status done = xOpenMeshLibrary::Decimater(copy.get(), copy.get(), free / held, protection, false, 0,
                                                            LongestEdge, job);
            !done)
            return done;
    if (const Status done = fill_free(copy.get(), protection, fairing ? shape::taut : shape::curved, job); !done)
        return done;
    CopyMesh(copy.get(), mesh, false, false);
    return {};
}

// Gathers the points of all marks into one set, skipping null entries, so that a rim can be freed
// by several marks together.
Status FillHoles(xPolyData* mesh, const std::vector<xPolyDataPtr>& marks, float length, bool fairing, Job& job) {
    vtkNew<vtkPoints> all;
    for (const xPolyDataPtr& mark : marks)
        if (mark)
            for (const ml::vec3f& p : mark->Points()) all->InsertNextPoint(p.x, p.y, p.z);
    return FillHoles(mesh, all, length, fairing, job);
}

void FillHolesByTriangulateOnPlaneContour(xPolyData* input, xPolyData* output) {
    if (!input || !output || !input->HasPointsPolys()) return;
    // The closed mesh is separate, and `output` is written only after the input has been read.
    const xPolyDataPtr closed = CloseMeshBoundaryLoopsSimpleFlat(input);
    FixMeshFaceOrientations(closed.get(), output, false);
}

}  // namespace xMeshLibrary
