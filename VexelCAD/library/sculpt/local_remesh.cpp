/*
 * Remeshes the triangles under the brush as a small mesh of their own and sews the result back
 * into the whole mesh. local_remesh has cut_patch copy the region, remeshes the copy with its rim
 * held, turns down results that fold or double an edge, and only then calls replace. That gives
 * new elements the old numbers and lets fill_holes close the gaps that remain. A triangle is
 * unlinked before its corners are overwritten and linked once they are final, so that m_rings and
 * m_boxes keep matching the mesh. swap goes the same way for a recorded change.
 */
#include <vtkPointData.h>

#include <algorithm>
#include <cstring>

#include "VexelCAD/library/mesh/poly_copy.h"
#include "VexelCAD/library/sculpt/xFreeFormTool.h"

using ml::vec3f;

namespace xml {

/// The triangles under the brush as a mesh of its own. First come the points that it shares with the rest.
struct xFreeFormTool::patch {
    // The first `shared` points are the rim, which keeps its numbers; those after it belong to the
    // region and may be replaced.
    std::vector<int> points, triangles;  ///< their numbers in the whole mesh
    int shared = 0;
    xPolyDataPtr mesh = MakePolyData();
    // One entry for each point, 1 where the remesh must leave it. replace reads it by the patch's
    // numbering after the remesh.
    std::vector<unsigned char> held;
};

/// The sharpest fold within the patch and along its rim, as the cosine between neighbours' normals.
float xFreeFormTool::sharpest_fold(const patch& part) const {
    const auto points = part.mesh->Points();
    const auto triangles = part.mesh->Triangles();
    const auto across = part.mesh->polygon_half_edges();
    std::vector<vec3f> normals;
    for (const auto& [a, b, c] : triangles)
        normals.push_back(normalized(cross(points[b] - points[a], points[c] - points[a])));
    // 1 is the cosine of a flat mesh, so a patch without neighbours counts as flat. A fold by a
    // right angle gives 0, a triangle lying back on its neighbour -1.
    float sharpest = 1;
    for (std::size_t i = 0; i < triangles.size(); ++i)
        for (int k = 0; k < 3; ++k) {
            const auto a = triangles[i][k], b = triangles[i][(k + 1) % 3];
            // A negative number means that the patch ends at this edge. If both ends are shared,
            // the neighbour is looked up in the whole mesh; on a border of the mesh itself there
            // is none, and the edge adds nothing.
            if (const int other = (*across)[i][k]; other >= 0)
                sharpest = std::min(sharpest, dot(normals[i], normals[other]));
            else if (a < part.shared && b < part.shared)
                for (const int t : at_edge(part.points[a], part.points[b], false))
                    sharpest = std::min(sharpest, dot(normals[i], face_normals()[t]));
        }
    return sharpest;
}

/// The triangles at an edge that belong to the region, or those that don't.
std::vector<int> xFreeFormTool::at_edge(int a, int b, bool inside) const {
    // Walks the triangles of `a` and keeps those that have `b` as well. One corner with flag 1
    // puts a triangle in the region, so the answer holds only until forget_region clears the
    // flags.
    std::vector<int> found;
    for (const int t : m_rings[a]) {
        const auto& corners = m_mesh->Triangles()[t];
        if (std::find(corners.begin(), corners.end(), b) != corners.end() &&
            inside == std::any_of(corners.begin(), corners.end(), [&](auto id) { return m_flags[id] == 1; }))
            found.push_back(t);
    }
    return found;
}

// Returns nothing if no triangle touches the region. The order of the points, rim first and then
// m_nodes, is what `shared` and replace go by.
std::optional<xFreeFormTool::patch> xFreeFormTool::cut_patch(int center_id, const vec3f& centre, float radius) {
    Connect(center_id, centre, radius);
    patch cut;
    cut.triangles = triangles_around(m_nodes);
    if (cut.triangles.empty()) return {};
    for (const int point : m_reached)
        if (m_flags[point] == 2) cut.points.push_back(point);
    cut.shared = static_cast<int>(cut.points.size());
    cut.points.insert(cut.points.end(), m_nodes.begin(), m_nodes.end());

    // m_pointSlots is -1 between uses. With the points {40, 7, 12} the slots 40, 7 and 12 become
    // 0, 1 and 2, and the triangle (12, 40, 7) becomes (2, 0, 1).
    for (std::size_t i = 0; i < cut.points.size(); ++i) m_pointSlots[cut.points[i]] = static_cast<int>(i);
    std::vector<ml::triangle_ids> triangles;
    for (const int t : cut.triangles) {
        ml::triangle_ids corners = m_mesh->Triangles()[t];
        for (auto& id : corners) id = m_pointSlots[id];
        triangles.push_back(corners);
    }
    // Only the slots used are reset, so the cost goes with the patch and not with the mesh.
    for (const int point : cut.points) m_pointSlots[point] = -1;
    cut.mesh->SetPoints(ml::vtk::array::subset(m_mesh->GetPoints(), cut.points));
    cut.mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    ml::vtk::array::subset(m_mesh->GetPointData(), cut.points, cut.mesh->GetPointData());
    cut.held.assign(cut.points.size(), 0);
    // Rim points are held because triangles outside use them and replace doesn't write them back:
    // one that moved in the patch would be lost.
    for (std::size_t i = 0; i < cut.points.size(); ++i)
        cut.held[i] = static_cast<int>(i) < cut.shared || is_protected(cut.points[i]);
    return cut;
}

// True means that the mesh has changed, and center_id is then the vertex now closest to the
// centre, as its old number may belong to another point. On false center_id stays as it was.
bool xFreeFormTool::local_remesh(int& center_id, const vec3f& centre, float radius,
                                 std::span<const ml::csg::remesh_operation_t> operations,
                                 const ml::csg::remesh_parameters& parameters) {
    std::optional<patch> cut = cut_patch(center_id, centre, radius);
    // The negated comparison turns down NaN along with zero and negative lengths.
    if (!cut || !(parameters.target_edge_length > 0)) return false;
    // Measured first, since the remesh writes its result into the same patch.
    const float fold = sharpest_fold(*cut);
    // The patch has the mesh's coordinates, the length is one of the world.
    ml::csg::remesh_parameters scaled = parameters;
    // One direction stands for all. If a unit of the mesh is 2 in the world, a length of 0.5
    // becomes 0.25 in the patch.
    const float scale = std::sqrt(world_length2({1, 0, 0}));
    if (scale > 0) scaled.target_edge_length /= scale;
    scaled.flags |= ml::csg::remesh_parameters::keep_boundary;
    if (!ml::vtk::poly::remesh(cut->mesh.get(), cut->mesh.get(), cut->held, operations, scaled, true)) return false;

    // -0.5 stands for 120 degrees between normals. A patch that was worse before may pass: from
    // 0.2 to -0.6 is refused, from -0.7 to -0.6 is not.
    constexpr float Folded = -0.5f;
    if (const float now = sharpest_fold(*cut); now < Folded && now < fold) return false;
    // An edge between two shared points that the patch made new may be there outside already.
    const auto around = cut->mesh->point_point_connectivity();
    for (int i = 0; i < cut->shared; ++i)
        for (const int k : (*around)[i]) {
            // Each edge is seen from both ends and needs to be looked at once.
            if (k >= cut->shared || k < i) continue;
            const int a = cut->points[i], b = cut->points[k];
            // The edge has a triangle outside but had none in the old region, so it wasn't part of
            // the rim. Further triangles from the patch would join there. This asks for the old
            // rings and flags and must come before replace.
            if (!at_edge(a, b, false).empty() && at_edge(a, b, true).empty()) return false;
        }
    replace(*cut);
    center_id = closest_vertex(centre);
    return true;
}

// The corners and their coordinates must be final and the tables long enough, as the triangle is
// filed under the mean of its corners.
void xFreeFormTool::link(int triangle) {
    const auto& corners = m_mesh->Triangles()[triangle];
    const auto points = m_mesh->Points();
    for (const auto id : corners) m_rings.add(static_cast<int>(id), triangle);
    m_boxes.add(triangle, (points[corners[0]] + points[corners[1]] + points[corners[2]]) / 3);
}

// Reads the corners from the mesh. Once they are overwritten, the rings of the old ones could no
// longer be found.
void xFreeFormTool::unlink(int triangle) {
    for (const auto id : m_mesh->Triangles()[triangle]) m_rings.remove(static_cast<int>(id), triangle);
    m_boxes.remove(triangle);
}

/// The new points and triangles take the numbers of the old ones. Further ones join at the end; when there are fewer,
/// the mesh's last ones fill the gaps.
void xFreeFormTool::replace(const patch& fresh) {
    const ml::sculpt::mesh_rows rows(m_mesh, m_protection);
    // The stroke copies the old rows, so this comes before anything is written.
    if (m_stroke) {
        m_stroke->keep_points(fresh.points);
        m_stroke->keep_triangles(fresh.triangles);
    }
    for (const int t : fresh.triangles) unlink(t);

    std::vector<int> points(fresh.points.begin() + fresh.shared, fresh.points.end());
    std::vector<int> triangles = fresh.triangles;
    // Sorted, so that the highest numbers are left over as holes and back() is the largest.
    std::sort(points.begin(), points.end());
    std::sort(triangles.begin(), triangles.end());
    // With ids {3, 5, 9} and a count of 20, five wanted give {3, 5, 9, 20, 21} and no holes; two
    // wanted give {3, 5} and the hole 9.
    const auto fit = [](std::vector<int>& ids, int wanted, int count) {
        for (int next = count; static_cast<int>(ids.size()) < wanted; ++next) ids.push_back(next);
        std::vector<int> holes(ids.begin() + wanted, ids.end());
        ids.resize(wanted);
        return holes;
    };
    const int pointCount = rows.point_count(), triangleCount = rows.triangle_count();
    const std::vector<int> pointHoles =
        fit(points, static_cast<int>(fresh.mesh->GetNumberOfPoints()) - fresh.shared, pointCount);
    const std::vector<int> triangleHoles =
        fit(triangles, static_cast<int>(fresh.mesh->GetNumberOfPolys()), triangleCount);
    // Nothing shrinks yet: elements beyond the holes are still in use until fill_holes has moved
    // them.
    rows.resize_points(std::max(pointCount, points.empty() ? 0 : points.back() + 1));
    rows.resize_triangles(std::max(triangleCount, triangles.empty() ? 0 : triangles.back() + 1));
    resize_tables();

    // From here points[i] is the number in the whole mesh of the patch's point i.
    points.insert(points.begin(), fresh.points.begin(), fresh.points.begin() + fresh.shared);
    std::vector<unsigned char> none;
    const auto from = ml::sculpt::mesh_rows(fresh.mesh.get(), none).points();
    for (const auto& column : rows.points()) {
        const auto source = std::find_if(
            from.begin(), from.end(), [&](const auto& c) { return c.name == column.name && c.width == column.width; });
        // The protection has no column there: new points are free, old ones kept theirs.
        const bool protection = column.data == reinterpret_cast<std::byte*>(m_protection.data());
        // Shared points are passed over and keep their rows.
        for (std::size_t i = fresh.shared; i < points.size(); ++i) {
            std::byte* const to = column.data + points[i] * column.width;
            if (protection)
                *to = static_cast<std::byte>(fresh.held[i]);
            else if (source != from.end())
                std::memcpy(to, source->data + i * column.width, column.width);
        }
    }
    // Asked for after the resize, which may have moved the array. The coordinates are written by
    // now, as link needs them.
    const auto ours = m_mesh->Triangles();
    const auto theirs = fresh.mesh->Triangles();
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        for (int k = 0; k < 3; ++k) ours[triangles[i]][k] = points[theirs[i][k]];
        link(triangles[i]);
    }
    // This adds the triangles that it moves to `triangles`, so that follow gets them too.
    fill_holes(pointHoles, triangleHoles, triangles);
    follow(triangles);
    forget_region();
    mark_modified(true);
}

void xFreeFormTool::fill_holes(const std::vector<int>& points, const std::vector<int>& triangles,
                               std::vector<int>& fresh) {
    const ml::sculpt::mesh_rows rows(m_mesh, m_protection);
    const auto ours = m_mesh->Triangles();
    int last = rows.triangle_count();
    // Goes from the highest hole down, so `last` is never below the hole. A hole that is itself
    // the last element simply drops off the end.
    for (auto hole = triangles.rbegin(); hole != triangles.rend(); ++hole) {
        if (--last == *hole) continue;
        if (m_stroke) m_stroke->keep_triangles(std::array{last});
        unlink(last);
        ours[*hole] = ours[last];
        face_normals()[*hole] = face_normals()[last];
        link(*hole);
        // A triangle can move twice: with 10 triangles and the holes {4, 8}, 9 goes to 8 and then
        // from 8 to 4. Its entry is renamed then, not added again.
        const auto moved = std::find(fresh.begin(), fresh.end(), last);
        moved == fresh.end() ? fresh.push_back(*hole) : void(*moved = *hole);
    }
    const int triangleCount = last;
    last = rows.point_count();
    const auto columns = rows.points();
    for (auto hole = points.rbegin(); hole != points.rend(); ++hole) {
        if (--last == *hole) continue;
        if (m_stroke) m_stroke->keep_points(std::array{last});
        for (const auto& column : columns)
            std::memcpy(column.data + *hole * column.width, column.data + last * column.width, column.width);
        point_normals()[*hole] = point_normals()[last];
        // A copy, since the loop below takes triangles out of this very list.
        const std::vector<int> around(m_rings[last].begin(), m_rings[last].end());
        if (m_stroke) m_stroke->keep_triangles(around);
        for (const int t : around) {
            // Only the corner's number changes. The triangle keeps its own number and its place,
            // so m_boxes needs no update.
            m_rings.remove(last, t);
            m_rings.add(*hole, t);
            std::replace(ours[t].begin(), ours[t].end(), static_cast<long long>(last), static_cast<long long>(*hole));
        }
    }
    rows.resize_points(last);
    rows.resize_triangles(triangleCount);
    resize_tables();
}

// Must follow each change of the counts and come before link, which writes to the rings and boxes
// of new numbers. Slots that are added start as unused.
void xFreeFormTool::resize_tables() {
    const auto points = m_mesh->GetNumberOfPoints(), triangles = m_mesh->GetNumberOfPolys();
    m_rings.resize(static_cast<int>(points));
    m_boxes.resize(static_cast<int>(triangles));
    m_flags.resize(points);
    m_marks.resize(points);
    m_pointSlots.resize(points, -1);
    m_slots.resize(triangles, -1);
}

void xFreeFormTool::swap(ml::sculpt::mesh_change& change) {
    const ml::sculpt::mesh_rows rows(m_mesh, m_protection);
    const bool topology = change.changes_triangles();
    // Copied, because change.swap puts the ids of the other state in their place. These ones are
    // all below the counts that hold after the swap.
    const std::vector<int> points(change.points().begin(), change.points().end());
    std::vector<int> triangles;
    if (topology) {
        triangles.assign(change.triangles().begin(), change.triangles().end());
        // Those to be overwritten go first, then those that the other state lacks. With 100
        // triangles now, 90 in the change and the ids {5}, these are 5 and 90 to 99. Ids from the
        // present count on aren't in the mesh yet.
        for (const int t : triangles)
            if (t < rows.triangle_count()) unlink(t);
        for (int t = change.triangle_count(); t < rows.triangle_count(); ++t) unlink(t);
    }
    change.swap(rows);
    resize_tables();
    for (const int t : triangles) link(t);
    std::vector<int> touched = triangles_around(points);
    touched.insert(touched.end(), triangles.begin(), triangles.end());
    std::sort(touched.begin(), touched.end());
    touched.erase(std::unique(touched.begin(), touched.end()), touched.end());
    follow(touched);
    forget_region();
    mark_modified(topology);
}

// Clears flags by way of the points reached, not the whole table. The mesh may have shrunk since,
// so numbers past its end are skipped.
void xFreeFormTool::forget_region() {
    for (const int point : m_reached)
        if (point < static_cast<int>(m_flags.size())) m_flags[point] = 0;
    m_reached.clear();
    m_nodes.clear();
    m_distances2.clear();
}

}  // namespace xml
