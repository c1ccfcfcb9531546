/*
 * Tidies a region painted on a mesh, given as one value per point with zero or less meaning
 * inside. Both entry points reduce it to its largest piece and take the longest border of that.
 * One then cuts off parts that hang on by a narrow neck and leaves only -1 and 1; the other
 * smooths the border as a curve and writes signed distances to it into the values close by. The
 * values are changed in place, and when the result is false they are as they were.
 */
#include "VexelCAD/library/cut/BrushedRegion.h"

#include <vtkPoints.h>

#include <algorithm>
#include <limits>

#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/deform/xGeodesicPath.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/graph.h"

using ml::vec3f;

namespace {

constexpr int AnySize = std::numeric_limits<int>::max();

/// Across the edges of the triangles.
ml::topology::id_lists Beside(xPolyData& mesh) {
    const auto across = mesh.polygon_half_edges();
    // The neighbours of triangle i are the ids from offsets[i] up to offsets[i + 1], so there is
    // one offset more than triangles. Two neighbours and then three give 0, 2, 5. Sides on the
    // mesh border have a negative entry and add nothing.
    std::vector<int> ids, offsets{0};
    for (const auto& sides : *across) {
        for (const int other : sides)
            if (other >= 0) ids.push_back(other);
        offsets.push_back(static_cast<int>(ids.size()));
    }
    ml::topology::id_lists beside;
    beside.ids.resize(ids.size());
    beside.offsets.resize(offsets.size());
    std::ranges::copy(ids, beside.ids.begin());
    std::ranges::copy(offsets, beside.offsets.begin());
    return beside;
}

/// 1 for the points of the largest piece that is marked.
std::vector<int> FindRegion(xPolyData& mesh, const std::vector<float>& values) {
    const auto triangles = mesh.Triangles();
    std::vector<int> inside(triangles.size());
    // Marked points that don't fill a whole triangle are dropped here, so stray points and thin
    // lines don't count.
    for (std::size_t i = 0; i < triangles.size(); ++i)
        inside[i] = std::ranges::all_of(triangles[i], [&](auto point) { return values[point] <= 0; });
    ml::graph::enforce_unique_labels_by_min_merging(inside, Beside(mesh), AnySize);
    std::vector<int> marks(values.size(), 0);
    for (std::size_t i = 0; i < triangles.size(); ++i)
        if (inside[i])
            for (const auto point : triangles[i]) marks[point] = 1;
    return marks;
}

/// The longest loop around the region, which lies to its left. The first point isn't repeated.
std::vector<int> FindBorder(xPolyData& mesh, const std::vector<int>& marks) {
    const auto triangles = mesh.Triangles();
    const auto across = mesh.polygon_half_edges();
    // Goes by the points, so a triangle left out before counts as full if its neighbours marked
    // all its corners. Beyond the mesh nothing is full, which makes the mesh border a border of
    // the region too.
    const auto full = [&](int triangle) {
        return triangle >= 0 && std::ranges::all_of(triangles[triangle], [&](auto p) { return marks[p] != 0; });
    };
    std::vector<std::pair<int, int>> edges;
    for (int i = 0; i < static_cast<int>(triangles.size()); ++i)
        for (int side = 0; full(i) && side < 3; ++side)
            if (!full((*across)[i][side]))
                edges.emplace_back(static_cast<int>(triangles[i][side]),
                                   static_cast<int>(triangles[i][(side + 1) % 3]));
    if (edges.empty()) return {};
    const auto paths = ml::topology::compute_boundary_paths_from_edges(edges);
    std::vector<int> border;
    // The longest is the one with the most points, whatever its length in space.
    for (int i = 0; i < paths.size(); ++i)
        if (paths[i].size() > border.size()) border.assign(paths[i].begin(), paths[i].end());
    if (border.size() > 1 && border.front() == border.back()) border.pop_back();
    return border;
}

/// A stretch of the border that comes back close to where it began.
struct Neck {
    float length = 0;
    int first = 0, last = 0;
};

std::vector<Neck> FindNecks(std::span<const vec3f> points, const std::vector<int>& border, float unit) {
    const float detour = 2.5f * unit, width = 1.5f * unit;
    const int count = static_cast<int>(border.size());
    const auto at = [&](int i) { return points[border[i % count]]; };
    float around = 0;
    for (int i = 0; i < count; ++i) around += ml::distance(at(i), at(i + 1));
    std::vector<Neck> necks;
    for (int first = 0; first < count; ++first) {
        Neck neck;
        float length = 0;
        // Looks ahead over about an eighth of the whole border at most, so that the region itself
        // isn't taken for something hanging on a neck. Later hits replace earlier ones, which
        // leaves the longest stretch for each start.
        for (int i = first + 1; i < first + count && length < around / 8; ++i) {
            length += ml::distance(at(i - 1), at(i));
            // The end isn't wrapped: with 100 places, a neck from 95 to 103 ends at place 3. Users
            // have to take it modulo the count.
            if (length > detour && ml::distance(at(first), at(i)) < width) neck = {length, first, i};
        }
        if (neck.length > 0) necks.push_back(neck);
    }
    std::ranges::stable_sort(necks, std::greater(), &Neck::length);
    return necks;
}

/// The border with short ways across its necks.
std::vector<int> Shorten(xPolyData& mesh, const std::vector<int>& border, float unit) {
    const auto points = mesh.Points();
    const int count = static_cast<int>(border.size());
    std::vector<int> leaps(count, 0);  // how many places on the way across ends
    std::vector<char> taken(count, 0);
    for (const Neck& neck : FindNecks(points, border, unit)) {
        // The longest necks come first, so a later one can't enclose one already taken, and
        // looking at its two ends is enough to rule out an overlap.
        if (taken[neck.first] || taken[neck.last % count]) continue;
        for (int i = neck.first; i <= neck.last; ++i) taken[i % count] = 1;
        leaps[neck.first] = neck.last - neck.first;
    }
    // Starting at a free place keeps the walk from beginning in the middle of a neck. If there is
    // none, the border stays as it is.
    const auto start = std::ranges::find(taken, 0);
    if (start == taken.end()) return border;
    xGeodesicPathWithMap tracer;
    const std::vector<float> even(points.size(), 0.f);
    std::vector<int> path;
    const int begin = static_cast<int>(start - taken.begin());
    for (int i = begin; i < begin + count; ++i) {
        const int leap = leaps[i % count], from = border[i % count], to = border[(i + leap) % count];
        const int ends[] = {from, to};
        if (leap &&
            tracer.TracePath(*mesh.point_point_connectivity(), points, std::begin(ends), std::end(ends), even)) {
            path.insert(path.end(), tracer.GetPath().begin(), tracer.GetPath().end());
            // The traced way covers both ends, so the walk goes on behind the neck: a leap of 4 at
            // place 10 continues at 15. If no way is found, the neck is walked place by place like
            // the rest.
            i += leap;
        } else {
            path.push_back(from);
        }
    }
    return path;
}

/// From a closed curve, below zero to its left, seen from where the normal points.
float SideOf(const std::vector<vec3f>& curve, const ml::rtree::points& tree, const vec3f& place, const vec3f& normal) {
    const int count = static_cast<int>(curve.size()), near = tree.closest(place).id;
    float distance2 = std::numeric_limits<float>::max();
    vec3f away, along;
    // Only the two pieces that meet at the nearest curve point are measured, so the tree has to
    // hold the points of this same curve in the same order.
    for (const int first : {(near + count - 1) % count, near}) {
        const vec3f way = curve[(first + 1) % count] - curve[first];
        const float size = ml::length2(way);
        // A piece of no length counts as its first point.
        const float t = size > 0 ? std::clamp(dot(place - curve[first], way) / size, 0.f, 1.f) : 0;
        const vec3f from = place - (curve[first] + way * t);
        if (ml::length2(from) < distance2) distance2 = ml::length2(from), away = from, along = way;
    }
    // With the curve along x, the normal along z and the place 1 away along y, the cross product
    // points along z, so the result is -1. On the curve itself it is 0, which counts as inside.
    return dot(cross(along, away), normal) > 0 ? -std::sqrt(distance2) : std::sqrt(distance2);
}

}  // namespace

bool xMeshLibrary::CutBrushedRegion(xPolyData* mesh, std::vector<float>& values, float unit) {
    std::vector<int> marks = FindRegion(*mesh, values);
    const std::vector<int> border = FindBorder(*mesh, marks);
    if (border.empty()) return false;
    const std::vector<int> cut = Shorten(*mesh, border, unit);
    // A mark of its own makes the shortened border a barrier, so a lobe behind it no longer hangs
    // together with the rest of the region. Afterwards the border counts as region again.
    for (const int point : cut) marks[point] = 2;
    ml::graph::enforce_unique_labels_by_min_merging(marks, *mesh->point_point_connectivity(), AnySize);
    for (const int point : cut) marks[point] = 1;
    for (std::size_t i = 0; i < values.size(); ++i) values[i] = marks[i] ? -1.f : 1.f;
    return true;
}

bool xMeshLibrary::SmoothBrushedRegion(xPolyData* mesh, std::vector<float>& values) {
    const std::vector<int> border = FindBorder(*mesh, FindRegion(*mesh, values));
    if (border.size() < 3) return false;
    const auto points = mesh->Points();
    const auto triangles = mesh->Triangles();
    const auto tree = mesh->polygon_tree();
    vtkNew<vtkPoints> row;
    for (const int point : border) row->InsertNextPoint(points[point].data());
    SmoothPoints(*tree, mesh, nullptr, row, 2, 2, false);
    std::vector<vec3f> curve;
    for (vtkIdType i = 0; i < row->GetNumberOfPoints(); ++i) curve.emplace_back(ml::vec3d(row->GetPoint(i)));

    // The points along the curve, joined by edges.
    std::vector<int> stops;
    // Each curve place goes to the nearest corner of the triangle it lies closest to. Places in a
    // row with the same corner give one stop: 7, 7, 9 becomes 7, 9.
    for (const vec3f& place : curve) {
        const auto on = tree->closest(place);
        const auto near =
            std::ranges::min(triangles[on.id], {}, [&](auto p) { return ml::length2(points[p] - place); });
        if (stops.empty() || stops.back() != near) stops.push_back(static_cast<int>(near));
    }
    // The first stop comes again so that the traced way closes.
    stops.push_back(stops.front());
    xGeodesicPathWithMap tracer;
    const auto around = mesh->point_point_connectivity();
    if (!tracer.TracePath(*around, points, stops.begin(), stops.end(), std::vector<float>(points.size(), 0.f)))
        return false;

    if (!mesh->HasPointNormals()) mesh->ComputeNormals(false);
    const auto* const normals = reinterpret_cast<const vec3f*>(mesh->GetPointNormalsPointer());
    const ml::rtree::points nearest(curve);
    // Only points next to the traced way get a distance; farther ones keep the value they had.
    for (const int point : tracer.GetPath())
        for (const int other : (*around)[point]) values[other] = SideOf(curve, nearest, points[other], normals[other]);
    std::vector<int> marks(values.size());
    for (std::size_t i = 0; i < values.size(); ++i) marks[i] = values[i] <= 0;
    ml::graph::enforce_unique_labels_by_min_merging(marks, *around, AnySize);
    // Old and new values side by side can leave small patches on the wrong side. Where the merged
    // marks disagree, only the sign changes, so the distance is kept.
    for (std::size_t i = 0; i < values.size(); ++i)
        if ((values[i] <= 0) != (marks[i] != 0)) values[i] = -values[i];
    return true;
}
