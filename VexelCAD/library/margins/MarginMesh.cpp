/*
 * Cuts a scan in two along a closed margin line and hands back the side that is the prepared
 * tooth; it also works out the way a crown comes off. The line is first checked against the scan,
 * then one cutter is built and asked for both sides. Each side is reduced to the piece that
 * touches the line and measured, and those measures decide which of the two is returned. The
 * direction needs no cut: it comes from the line's own turning and, if there is one, the surface
 * inside it.
 */
#include <algorithm>
#include <unordered_map>

#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/margins/MarginLine.h"
#include "VexelCAD/library/margins/closed_curve.h"
#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/ml/graph.h"

using namespace ml;

namespace {

/// What a cut leaves on one side of the line, without pieces that the line doesn't touch.
struct side_piece {
    // Null when the cut left nothing along the line on this side.
    xPolyDataPtr mesh;
    double area = 0;
    float otherBorder = 0;  ///< length of its border that isn't the line
};

// Labels the connected pieces of one side over its point neighbours, then copies the piece that
// holds the first point of the line into a mesh of its own. Area and border are measured on that
// piece alone, so that islands elsewhere in the scan can't sway the choice in is_enclosed.
side_piece take_side(const ::ml::vtk::poly::curve_cutter& cutter, csg::classification side) {
    const csg::cut_result taken = cutter.take(side, false);
    const topology::id_lists line = cutter.lines(taken, side);
    side_piece piece;
    const xPolyDataPtr all = MakePolyData();
    if (line.ids.empty() || !all->Adopt(taken.mesh)) return piece;

    const auto points = all->Points();
    const auto triangles = all->Triangles();
    std::vector<int> label(points.size());
    const auto next = all->point_point_connectivity();
    graph::find_connected_components(std::span(label), [&](int id, auto&& push) {
        for (const int other : (*next)[id]) push(other);
    });
    std::vector<unsigned char> onLine(points.size()), keptPoints(points.size()), keptTriangles(triangles.size());
    for (const int id : line.ids) onLine[id] = 1;
    for (std::size_t i = 0; i < points.size(); ++i) keptPoints[i] = label[i] == label[line.ids[0]];
    // One corner is enough, because the corners of a triangle are neighbours and so share a label.
    for (std::size_t t = 0; t < triangles.size(); ++t) keptTriangles[t] = keptPoints[triangles[t][0]];
    piece.mesh = MakePolyData();
    ::ml::vtk::poly::subset_polys(all.get(), piece.mesh.get(), alg_r::mapping_from_mask(keptTriangles),
                                  alg_r::mapping_from_mask(keptPoints), false);
    piece.area = piece.mesh->ComputeArea();
    // An edge counts as other border unless both its ends are on the line. Its ends are joined, so
    // testing `a` tells whether it belongs to the kept piece.
    for (const auto& [a, b] : topology::compute_boundary_edges(triangles, *all->point_poly_connectivity()))
        if (keptPoints[a] && !(onLine[a] && onLine[b])) piece.otherBorder += distance(points[a], points[b]);
    return piece;
}

/// The prepared tooth is the side that ends at the line; when both do, as on a closed model, or neither, the smaller.
bool is_enclosed(const side_piece& one, const side_piece& other, float lineLength) {
    // A side without a mesh can't win against one that has one. If both lack it this returns
    // false, and the caller then finds the null mesh and fails.
    if (!one.mesh || !other.mesh) return one.mesh != nullptr;
    // Half the line's length leaves room for small holes. With a line of 30 mm, holes with 5 mm of
    // border leave a side closed, while the 80 mm rim of a jaw makes it open.
    const bool open = one.otherBorder > lineLength / 2, otherOpen = other.otherBorder > lineLength / 2;
    return open == otherOpen ? one.area < other.area : otherOpen;
}

}  // namespace

Result<xPolyDataPtr> ExtractMarginMesh(xPolyData* scan, const xMarginLine& line, Job& job) {
    if (!line.IsDefined()) return Fail(Failure::Kind::BadInput, "The margin line isn't defined.");
    if (!scan || !scan->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "There is no scan.");
    // The cut would follow the line's shadow on a scan that was moved or exchanged since.
    constexpr float farthest = 0.3f;  // mm
    const auto surface = scan->polygon_tree();
    // A single point too far away is enough to refuse the whole line.
    if (std::ranges::any_of(line.points,
                            [&](const vec3f& p) { return distance(surface->closest(p).point, p) > farthest; }))
        return Fail(Failure::Kind::BadInput, "The margin line doesn't lie on the scan any more. Trace it again.");
    std::vector<vec3f> closed = line.points;
    // The cutter gets the first point again at the end, which the stored line leaves out.
    closed.push_back(closed.front());
    ::ml::vtk::poly::curve_cutter cutter;
    if (const Status cut = cutter.build(scan, closed, job); !cut) {
        // Only NoResult is reworded into advice for the user; every other failure goes on as it
        // came.
        if (cut.error().kind != Failure::Kind::NoResult) return tl::unexpected(cut.error());
        return Fail(Failure::Kind::BadInput,
                    "The margin line doesn't go all around the tooth. Trace it again, with clicks on each side of it.");
    }
    side_piece left = take_side(cutter, csg::classification::below),
               right = take_side(cutter, csg::classification::above);
    if (job.IsCancelled()) return Cancelled();
    // A reference into `left` or `right`, so the mesh can be moved out at the end without a copy.
    side_piece& inside = is_enclosed(left, right, crest::closed_length(line.points)) ? left : right;
    if (!inside.mesh || !inside.mesh->HasPolys())
        return Fail(Failure::Kind::NoResult, "The margin line encloses nothing of the scan.");
    inside.mesh->ComputeNormals(false);
    return std::move(inside.mesh);
}

vec3f FindInsertDirection(const xMarginLine& line, xPolyData* marginMesh) {
    if (!line.IsDefined()) return {};
    const vec3d centre = ml::crest::middle_of(line.points);
    vec3d axis, mean;
    // The cross products around the centre add up to a vector across the line, as long as twice
    // the area it encloses. Small waves in the line hardly turn it, but its sign depends on which
    // way round the points run.
    for (std::size_t i = 0; i < line.points.size(); ++i)
        axis += cross(vec3d(line.points[i]) - centre, vec3d(line.points[(i + 1) % line.points.size()]) - centre);
    axis = normalized(axis);
    if (marginMesh) {
        const auto points = marginMesh->Points();
        // Left at their full length, the products weigh each triangle by its area, so that finely
        // meshed spots don't count more.
        for (const auto& [a, b, c] : marginMesh->Triangles())
            mean += cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a]));
    }
    mean = normalized(mean);
    // The surface decides the sign of the axis. The result is then the bisector of the two unit
    // vectors.
    if (dot(mean, axis) < 0) axis = -axis;
    return vec3f(normalized(mean + axis));
}
