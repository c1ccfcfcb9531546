/*
 * Parts a denture into open surfaces instead of solids. Split unites all teeth into one body,
 * joins it with the base and also subtracts it from the base, then picks triangles of both results
 * by whether they lie on the teeth. What is left of the joined surface is cut along the border
 * into the side on the jaw and the outer one. A step that fails ends Split with its error.
 */
#include "VexelCAD/library/dentures/SplitDenture.h"

#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/boolean/IntersectionCurve.h"
#include "VexelCAD/library/boolean/SolidChain.h"
#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/cut/CutStripe.h"
#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

namespace dentures {

namespace {

/// The triangles of a mesh that lie on a surface which it was made with, or the others.
xPolyDataPtr TakeOn(xPolyData* mesh, xPolyData* surface, bool on) {
    constexpr float Same = 0.001f;
    const auto tree = surface->polygon_tree();
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    std::vector<unsigned char> mask(triangles.size());
    // The middle of a triangle decides for all of it. This works since a boolean operation keeps
    // the surfaces it was given and divides triangles where they meet.
    ml::alg::parallel_for(static_cast<long>(mask.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        mask[i] = bool(tree->closest((points[a] + points[b] + points[c]) / 3.f, Same * Same)) == on;
    });
    xPolyDataPtr part = MakePolyData();
    ml::vtk::poly::subset_polys_from_mask(mesh, part.get(), mask, false);
    return part;
}

float MeanDistance(xPolyData& piece, xPolyData& surface) {
    const auto tree = surface.polygon_tree();
    const auto points = piece.Points();
    // Takes fewer than 2000 points, evenly by index; small pieces are measured at all of theirs.
    const std::size_t step = std::max<std::size_t>(points.size() / 1000, 1);
    float sum = 0;
    int count = 0;
    for (std::size_t i = 0; i < points.size(); i += step, ++count) sum += std::sqrt(tree->closest(points[i]).distance2);
    return sum / static_cast<float>(count);
}

Curve PointsOf(xPolyData& line) {
    const auto points = line.Points();
    return {points.begin(), points.end()};
}

/// Teeth may reach through the base: what stands out on the jaw's side belongs to the pockets.
void SortCaps(Parts& parts, std::span<const Tooth> teeth) {
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(parts.caps.get(), pieces, false);
    std::vector<xPolyData*> above, below{parts.pockets.get()};
    for (const xPolyDataPtr& piece : pieces) {
        const auto tree = piece->polygon_tree();
        const bool isCap = std::ranges::any_of(teeth, [&](const Tooth& tooth) {
            constexpr float Same = 0.001f;
            // The tooth's highest point along its up. The piece that holds it is a cap; one that
            // holds no such point is a part that came through elsewhere.
            const vec3f top = std::ranges::max(tooth.body->Points(), {},
                                               [up = vec3f(tooth.up)](const vec3f& p) { return dot(p, up); });
            return bool(tree->closest(top, Same * Same));
        });
        (isCap ? above : below).push_back(piece.get());
    }
    // With nothing but the old pockets in below, no piece changes sides. The new meshes replace
    // the old ones only after merging, since below still points to the old pockets.
    if (below.size() == 1 || above.empty()) return;
    xPolyDataPtr caps = MakePolyData(), pockets = MakePolyData();
    xMeshLibrary::MergePolys(above, caps.get(), false, false);
    xMeshLibrary::MergePolys(below, pockets.get(), false, false);
    parts.caps = std::move(caps);
    parts.pockets = std::move(pockets);
}

}  // namespace

Result<Curve> FindCapMargin(xPolyData* base, const Tooth& tooth) {
    const xPolyDataPtr line = MakePolyData();
    if (const Status met = xMeshLibrary::IntersectionCurve(base, tooth.body, line.get()); !met)
        return tl::unexpected(met.error());
    if (!line->HasPointsLines()) return Curve();
    // A tooth that goes through the base meets it in a second line on the jaw's side; the one
    // farthest along up is the margin.
    xMeshLibrary::ExtractMaxCurveAlongAxis(line.get(), vec3f(tooth.up).data(), false);
    return PointsOf(*line);
}

Result<Parts> Split(xPolyData* base, xPolyData* jaw, std::span<const Tooth> teeth, const Curve& border, Job& job) {
    std::vector<xPolyData*> bodies;
    for (const Tooth& tooth : teeth) bodies.push_back(tooth.body);
    const auto merged = UniteAll(bodies, job);
    if (!merged) return tl::unexpected(merged.error());
    // Each call starts again from the untouched base, so the two results don't depend on each
    // other.
    const auto combine = [&](bool unite) {
        SolidChain chain(base, 1, job);
        unite ? chain.Unite("Merge Teeth", merged->get()) : chain.Subtract("Split Teeth", merged->get());
        return chain.Take();
    };
    const auto whole = combine(true);
    if (!whole) return tl::unexpected(whole.error());
    const auto hollow = combine(false);
    if (!hollow) return tl::unexpected(hollow.error());

    Parts parts;
    parts.caps = TakeOn(whole->get(), merged->get(), true);
    parts.pockets = TakeOn(hollow->get(), merged->get(), true);
    // The walls of the hollow face out of the base, thus into the teeth, and have to be turned
    // round. This comes before SortCaps, which may merge cap pieces into them that face the right
    // way already.
    parts.pockets->ReversePolys();
    SortCaps(parts, teeth);
    for (const Tooth& tooth : teeth) {
        auto margin = FindCapMargin(base, tooth);
        if (!margin) return tl::unexpected(margin.error());
        if (!margin->empty()) parts.capMargins[tooth.number] = std::move(*margin);
    }

    const xPolyDataPtr shell = TakeOn(whole->get(), merged->get(), false), band = MakePolyData(), rest = MakePolyData();
    vtkNew<vtkPoints> curve;
    for (const vec3f& p : border) curve->InsertNextPoint(p.data());
    constexpr float Reach = 2;
    if (const Status cut =
            xMeshLibrary::CutStripeAsDistanceFromCurve(shell.get(), curve, Reach, band.get(), rest.get(), false);
        !cut)
        return tl::unexpected(cut.error());
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(rest.get(), pieces, false);
    constexpr int Few = 100;
    // The inside is the piece with the least mean distance to the jaw. Crumbs with less than a
    // hundredth of the points get 1000 instead, so that they lose to a real piece: of 50,000
    // points, that means fewer than 500.
    const auto inner = std::ranges::min_element(pieces, {}, [&, all = rest->GetNumberOfPoints()](const auto& piece) {
        return piece->GetNumberOfPoints() * Few < all ? 1000.f : MeanDistance(*piece, *jaw);
    });
    // Comes before inner is used, which points past the end when there are no pieces.
    if (pieces.size() < 2)
        return Fail(Failure::Kind::NoResult, "The border doesn't part the inside of the base from its outside.");
    // The band joins the inside, which puts the edge 2 mm past the border. All else goes to the
    // top, crumbs too.
    std::vector<xPolyData*> below{band.get(), inner->get()}, above;
    for (const xPolyDataPtr& piece : pieces)
        if (piece != *inner) above.push_back(piece.get());
    parts.top = MakePolyData();
    parts.bottom = MakePolyData();
    xMeshLibrary::MergePolys(below, parts.bottom.get(), false, false);
    xMeshLibrary::MergePolys(above, parts.top.get(), false, false);
    const xPolyDataPtr edge = MakePolyData();
    xMeshLibrary::BoundaryEdges(parts.bottom.get(), edge.get());
    // Teeth that come through on the jaw's side leave borders of their own in the bottom, so the
    // longest one is taken as the margin.
    if (edge->HasPointsLines()) xMeshLibrary::ExtractLongestCurve(edge.get(), false);
    parts.topMargin = PointsOf(*edge);
    return parts;
}

}  // namespace dentures
