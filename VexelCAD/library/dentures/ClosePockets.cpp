/*
 * Turns open or pocketed denture meshes into closed solids, and takes the underside off a base.
 * CloseTooth joins a cap and its pocket along their rims, with a Bridge between them where they
 * don't meet. ClosePockets cuts away what lies near the teeth and keeps the biggest piece. Both
 * end in Solid, which fills the holes left and makes the surface face outwards. TakeBottom gives
 * an open surface instead.
 */
#include "VexelCAD/library/dentures/ClosePockets.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/library/cut/subset_polys.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/TriangulateCurves.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshQueries.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3d;
using ml::vec3f;

namespace dentures {

namespace {

/// The longest; empty for a closed mesh.
std::vector<vec3f> RimOf(xPolyData* mesh) {
    std::vector<xPolyDataPtr> loops;
    xMeshLibrary::BoundaryEdges(mesh, loops);
    std::vector<vec3f> rim;
    // Length is counted in points, not in distance; of equal loops the first one stays.
    for (const xPolyDataPtr& loop : loops)
        if (loop->Points().size() > rim.size()) rim.assign(loop->Points().begin(), loop->Points().end());
    return rim;
}

vec3f Middle(const std::vector<vec3f>& points) {
    vec3f sum;
    for (const vec3f& p : points) sum += p;
    // The lower limit of 1 avoids a division by zero for an empty line. Points count alike, so
    // densely sampled stretches pull the middle towards them.
    return sum / static_cast<float>(std::max<std::size_t>(points.size(), 1));
}

/// Away from a place, on the whole.
bool FacesAway(xPolyData& mesh, const vec3f& from) {
    // Each term is six times the signed volume between the place and a triangle, so large
    // triangles decide over small ones that face the other way.
    double sum = 0;
    const auto points = mesh.Points();
    for (const auto& [a, b, c] : mesh.Triangles())
        sum += dot(cross(points[b] - points[a], points[c] - points[a]), points[a] - from);
    return sum > 0;
}

vtkSmartPointer<vtkPoints> AsPoints(const std::vector<vec3f>& line) {
    auto points = vtkSmartPointer<vtkPoints>::New();
    for (const vec3f& p : line) points->InsertNextPoint(p.data());
    return points;
}

/// Between two rims that run beside each other.
xPolyDataPtr Bridge(const std::vector<vec3f>& first, std::vector<vec3f> second) {
    // Adds up to twice the enclosed area along the loop's axis, so two loops that turn alike give
    // vectors with a positive dot product. A counterclockwise unit square gives (0, 0, 2).
    const auto turnsAs = [](const std::vector<vec3f>& line) {
        const vec3f middle = Middle(line);
        vec3f way;
        for (std::size_t i = 0; i < line.size(); ++i)
            way += cross(line[i] - middle, line[(i + 1) % line.size()] - middle);
        return way;
    };
    if (dot(turnsAs(first), turnsAs(second)) < 0) std::ranges::reverse(second);
    // Both lines should start side by side, or the band would be twisted. The search has to come
    // after the reversal, which would leave the iterator on another point.
    const auto nearest = std::ranges::min_element(second, {}, [&](const vec3f& p) { return distance2(p, first[0]); });
    std::ranges::rotate(second, nearest);
    xPolyDataPtr band = MakePolyData();
    xMeshLibrary::TriangulateContours(AsPoints(first), AsPoints(second), band.get(), true, nullptr);
    return band;
}

Result<xPolyDataPtr> Solid(xPolyDataPtr mesh, Job& job) {
    constexpr float Edge = 0.5f;
    if (!xMeshLibrary::IsMeshClosed(mesh.get()))
        if (const Status closed = xMeshLibrary::FillAllHoles(mesh.get(), {.edgeLength = Edge, .taut = true}, job);
            !closed)
            return tl::unexpected(closed.error());
    // The sign of the volume tells inside from outside only for a closed mesh, so the holes are
    // filled before this.
    if (mesh->ComputeVolume() < 0) mesh->ReversePolys();
    mesh->ClearNormals();
    return mesh;
}

}  // namespace

// Makes one closed tooth of an open cap and the open pocket it sits in. Only copies of the pocket
// are turned; the cap goes in as it is, so it has to face outwards already. Fails if either rim
// has fewer than 3 points.
Result<xPolyDataPtr> CloseTooth(xPolyData* cap, xPolyData* pocket) {
    constexpr float Same = 0.001f;
    const std::vector<vec3f> above = RimOf(cap), below = RimOf(pocket);
    if (above.size() < 3 || below.size() < 3)
        return Fail(Failure::Kind::BadInput, "A tooth and its pocket have to be open where they meet.");
    const xPolyDataPtr root = MakePolyData(), whole = MakePolyData();
    root->DeepCopy(pocket);
    // The pocket lies to one side of its own rim, so the outside of the root is what faces away
    // from the rim's middle.
    if (!FacesAway(*root, Middle(below))) root->ReversePolys();
    float gap = 0;
    const auto tree = cap->polygon_tree();
    // The widest gap counts, so a single point of the pocket's rim off the cap is enough for a
    // band. The distances are squared, hence the squared limit below.
    for (const vec3f& p : below) gap = std::max(gap, tree->closest(p).distance2);
    const xPolyDataPtr band = gap > Same * Same ? Bridge(above, below) : nullptr;
    if (band && band->HasPointsPolys() && !FacesAway(*band, (Middle(above) + Middle(below)) / 2.f))
        band->ReversePolys();
    xMeshLibrary::MergePolys({cap, root.get(), band.get()}, whole.get(), false, false);
    xPolyDataPtr tooth = MakePolyData();
    tooth->ShallowCopy(whole.get());
    return Solid(std::move(tooth), Job::Silent());
}

// Removes the base's triangles whose middle is within `near` of a tooth, and closes what is left.
// Only middles are tested, so a large triangle may stay although a corner of it is closer. `base`
// itself isn't changed.
Result<xPolyDataPtr> ClosePockets(xPolyData* base, std::span<xPolyData* const> teeth, float near, Job& job) {
    const auto points = base->Points();
    const auto triangles = base->Triangles();
    std::vector<unsigned char> kept(triangles.size(), 1);
    for (xPolyData* const tooth : teeth) {
        const auto tree = tooth->polygon_tree();
        ml::alg::parallel_for(static_cast<long>(kept.size()), [&](long i) {
            const auto& [a, b, c] = triangles[i];
            if (tree->closest((points[a] + points[b] + points[c]) / 3.f, near * near)) kept[i] = 0;
        });
        // Checked once a tooth, so a cancelled job still finishes the tooth at hand.
        if (job.IsCancelled()) return Cancelled();
    }
    const xPolyDataPtr open = MakePolyData();
    ml::vtk::poly::subset_polys_from_mask(base, open.get(), kept, false);
    xPolyDataPtr whole = MakePolyData();
    // Cutting can leave loose pieces, which would otherwise be closed into solids of their own.
    xMeshLibrary::ExtractBiggestMesh(open.get(), whole.get(), nullptr, false);
    if (!whole->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The base has no surface beside its teeth.");
    return Solid(std::move(whole), job);
}

// Collects the triangles that face against `up` with nothing of the base beneath them, and returns
// the biggest connected piece, turned over to face along `up`. `up` should have length 1, as the
// ray's offset is scaled by it.
xPolyDataPtr TakeBottom(xPolyData* base, const vec3d& up) {
    constexpr double Off = 0.01;
    const auto points = base->Points();
    const auto triangles = base->Triangles();
    const auto tree = base->polygon_tree();
    std::vector<unsigned char> seen(triangles.size());
    ml::alg::parallel_for(static_cast<long>(seen.size()), [&](long i) {
        const auto& [a, b, c] = triangles[i];
        const vec3d normal(cross(points[b] - points[a], points[c] - points[a]));
        const vec3d middle((points[a] + points[b] + points[c]) / 3.f);
        // The ray starts a little below the triangle, or it would hit the triangle itself.
        // Triangles without area have a zero normal and drop out here.
        seen[i] = dot(normal, up) < 0 && !tree->first_hit({middle - up * Off, -up});
    });
    const xPolyDataPtr below = MakePolyData();
    ml::vtk::poly::subset_polys_from_mask(base, below.get(), seen, false);
    xPolyDataPtr jaw = MakePolyData();
    xMeshLibrary::ExtractBiggestMesh(below.get(), jaw.get(), nullptr, false);
    jaw->ReversePolys();
    // Comes after the reversal, so that the normals fit the new order of the corners.
    jaw->ComputeNormals(false);
    return jaw;
}

}  // namespace dentures
