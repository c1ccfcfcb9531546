/*
 * Refines meshes by halving edges that are too long. The functions copy points and triangles into
 * a Surface, let halve_edges work there and write the result back at the end. Subdivide and
 * ml::vtk::poly::subdivide go through Surface::Halve, which heeds a protection mask and can
 * measure under a transform. The two adaptive functions measure plain lengths in double and pass
 * their result through CleanPolysWithoutTolerance.
 */
#include "VexelCAD/library/remesh/Subdivide.h"

#include <vtkTransform.h>

#include <algorithm>
#include <limits>

#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/remesh/InCrashReport.h"
#include "VexelCAD/library/remesh/halve_edges.h"
#include "VexelCAD/library/remesh/poly_edit.h"

namespace xMeshLibrary {
namespace {

using ml::csg::halve_edges;

/// Points and triangles of a mesh, to be worked on aside.
struct Surface {
    explicit Surface(vtkPolyData* mesh) {
        const auto places = ml::vtk::range::points(mesh);
        const auto corners = ml::vtk::range::triangles(mesh);
        points.assign(places.begin(), places.end());
        triangles.assign(corners.begin(), corners.end());
    }

    void Write(vtkPolyData* mesh) const { ml::csg::write(points, triangles, mesh); }
    /// Halves edges once and extends the mask; false when none is long enough.
    bool Halve(std::vector<unsigned char>& mask, const ml::vec3f (&rows)[3], float length) {
        const long added = halve_edges(
            points, triangles,
            [&](long long a, long long b) {
                // An edge stays whole only if the bytes of both ends have a bit in common; one
                // protected end does not hold it. `mask` must already have a byte for each point.
                if (mask[a] & mask[b]) return false;
                const ml::vec3f d = points[a] - points[b];
                // The edge is measured as the rows map it, but halved where it lies. With x scaled
                // by 2, an edge of 3 along x counts as 6 and is halved for a length of 5.
                return length2(ml::vec3f(dot(rows[0], d), dot(rows[1], d), dot(rows[2], d))) > length * length;
            },
            false);
        // New points get a zero byte, so the edges at them can be halved in a later pass.
        mask.resize(points.size());
        return added > 0;
    }
    bool IsLonger(long long a, long long b, double length) const {
        return distance2(ml::vec3d(points[a]), ml::vec3d(points[b])) > length * length;
    }

    ml::buffer<ml::vec3f> points;
    ml::buffer<ml::triangle_ids> triangles;
};

constexpr double ShortestLimit = 1e-6;
// The identity, for lengths as they are.
constexpr ml::vec3f Unmoved[3] = {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}};

}  // namespace

void Subdivide(xPolyData* mesh, std::vector<unsigned char>& protection, vtkTransform* transform, float length,
               int passes) {
    if (!mesh || !mesh->HasPointsPolys()) return;
    // Comes before the look at `passes`, so the caller has a byte for each point even if nothing
    // is refined.
    protection.resize(mesh->GetNumberOfPoints());
    if (passes < 1) return;
    ml::vec3f rows[3] = {Unmoved[0], Unmoved[1], Unmoved[2]};
    // Only the upper 3 by 3 part is taken: a shift drops out of the difference between two points.
    if (transform)
        for (int i = 0; i < 3; ++i)
            for (int k = 0; k < 3; ++k) rows[i][k] = static_cast<float>(transform->GetMatrix()->GetElement(i, k));
    const InCrashReport report(mesh, "subdivide");
    Surface surface(mesh);
    // The count goes up only after a round that halved something, so the loop ends at `passes` or
    // at the first round that finds no edge to halve.
    for (int pass = 0; pass < passes && surface.Halve(protection, rows, length);) ++pass;
    surface.Write(mesh);
}

Status AdaptiveSubdivide(xPolyData* in, xPolyData* out, float length) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    constexpr std::size_t Most = std::numeric_limits<int>::max() / 8;
    // The floor keeps a length of zero or below from asking for halving without end.
    const double limit = std::max<double>(length, ShortestLimit);
    Surface surface(in);
    while (halve_edges(
        surface.points, surface.triangles, [&](long long a, long long b) { return surface.IsLonger(a, b, limit); },
        true))
        if (surface.triangles.size() > Most)
            return Fail(Failure::Kind::BadInput, "Edges this short would need too many triangles");
    const xPolyDataPtr mesh = MakePolyData();
    surface.Write(mesh.get());
    CleanPolysWithoutTolerance(mesh.get(), out, false);
    return {};
}

Status AdaptiveSubdivideBoundaryProtection(xPolyData* in, xPolyData* out, float length) {
    if (!in || !out || !in->HasPointsPolys()) return {};
    std::vector<std::pair<int, int>> boundary;
    BoundaryEdges(in, boundary);
    // Sorted for the binary search below, which looks for pairs with the smaller id first.
    std::sort(boundary.begin(), boundary.end());
    const double limit = std::max<double>(length, ShortestLimit);
    Surface surface(in);
    // A mesh without a boundary stays as it is: this refines the fillings of holes.
    if (!boundary.empty())
        halve_edges(
            surface.points, surface.triangles,
            [&](long long a, long long b) {
                const std::pair<int, int> edge(std::min(a, b), std::max(a, b));
                // There is only one round, so the ids in `boundary` still fit the points. Inner
                // edges may stay above the limit: with a limit of 1, one of 4 ends as two of 2.
                return surface.IsLonger(a, b, limit) && !std::binary_search(boundary.begin(), boundary.end(), edge);
            },
            true);
    const xPolyDataPtr mesh = MakePolyData();
    surface.Write(mesh.get());
    CleanPolysWithoutTolerance(mesh.get(), out, false);
    return {};
}

}  // namespace xMeshLibrary

// One round of halving with plain lengths. The mask is brought to one byte for each point first,
// as Halve reads it by point id, and the output is written even if no edge was long enough.
void ml::vtk::poly::subdivide(vtkPolyData* input, vtkPolyData* output, std::vector<unsigned char>& mask, float length) {
    xMeshLibrary::Surface surface(input);
    mask.resize(surface.points.size());
    surface.Halve(mask, xMeshLibrary::Unmoved, length);
    surface.Write(output);
}
