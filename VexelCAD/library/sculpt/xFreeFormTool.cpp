/*
 * Sculpts a triangle mesh in place and keeps its normals, search boxes and modification times in
 * step with the points. Connect grows a region around a seed vertex and stores it for later steps.
 * New positions reach the mesh through move, which backs off where triangles would fold, or
 * through place, which doesn't; both pass the touched triangles to follow and end with
 * mark_modified. While a stroke is open, both have the recorder keep the points before writing
 * them. Methods share the scratch tables, so each user must put the resting values back, and calls
 * on one tool mustn't overlap.
 */
#include "VexelCAD/library/sculpt/xFreeFormTool.h"

#include <vtkAbstractTransform.h>
#include <vtkHomogeneousTransform.h>
#include <vtkMatrix4x4.h>

#include <algorithm>
#include <atomic>
#include <cmath>

#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

namespace xml {
namespace {

/// Neighbours whose normals differ by more than 120 degrees are folded over.
constexpr float Folded = -0.5f;

/// After any change the toolkit goes through all triangles for the bounds of the picture, which takes longer than a
/// dab. Those of the points, which the mesh finds on all cores, do as well.
class drawn_bounds : public vtkPolyData {
public:
    static void set(xPolyData* mesh) {
        // The members are protected in vtkPolyData; naming them through a derived class gives
        // member pointers that work on any mesh. The time stamp has to come after the mesh's last
        // change, or VTK takes the bounds for outdated and computes them again.
        mesh->GetBounds(mesh->*&drawn_bounds::CellsBounds);
        (mesh->*&drawn_bounds::CellsBoundsTime).Modified();
    }
};

}  // namespace

xFreeFormTool::xFreeFormTool(xPolyData* mesh, vtkAbstractTransform* transform, std::vector<unsigned char>& protection)
    : m_mesh(mesh),
      m_transform(transform),
      m_protection(protection),
      m_rings(mesh->point_poly_connectivity(), static_cast<int>(mesh->GetNumberOfPoints())),
      m_boxes(*mesh->polygon_tree()),
      m_flags(mesh->GetNumberOfPoints()),
      m_marks(mesh->GetNumberOfPoints()),
      m_pointSlots(mesh->GetNumberOfPoints(), -1),
      m_slots(mesh->GetNumberOfPolys(), -1) {
    if (!mesh->HasNormals()) mesh->ComputeNormals(false);
    // Comes last, so that whatever the normals do to the mesh's time counts as the tool's own
    // change.
    set_current();
}

// Looks only at the three corners of the nearest triangle. Beside a large triangle, a vertex of
// another one may be nearer still and isn't found.
int xFreeFormTool::closest_vertex(const vec3f& place) const {
    const auto hit = m_boxes.closest(place, surface());
    if (!hit) return -1;
    const auto points = m_mesh->Points();
    const auto& corners = m_mesh->Triangles()[hit.id];
    return static_cast<int>(*std::min_element(corners.begin(), corners.end(), [&](auto a, auto b) {
        return distance2(points[a], place) < distance2(points[b], place);
    }));
}

void xFreeFormTool::begin_stroke() {
    m_scraped.clear();
    m_stroke.emplace(ml::sculpt::mesh_rows(m_mesh, m_protection));
}

ml::sculpt::mesh_change xFreeFormTool::end_stroke() {
    // Needs an open stroke, as m_stroke is used without a check. After the reset, move and place
    // record nothing.
    ml::sculpt::mesh_change change = m_stroke->finish();
    m_stroke.reset();
    return change;
}

// Takes a difference of two places, so the translation of the matrix plays no part. With a uniform
// scale of 2, a way of (1, 0, 0) gives 4. The matrix is the one that the last Connect stored.
float xFreeFormTool::world_length2(const vec3f& way) const {
    const auto along = [&](const float(&row)[3]) { return row[0] * way.x + row[1] * way.y + row[2] * way.z; };
    return length2(vec3f(along(m_matrix[0]), along(m_matrix[1]), along(m_matrix[2])));
}

// Searches breadth first from the seed. A point at the radius or beyond is flagged 2 and not
// searched from, so a sheet that is close in space but connected only through such points stays
// out. The seed belongs to the region however far it lies from the centre, with distance 0.
void xFreeFormTool::Connect(int seed, const vec3f& centre, float radius) {
    m_transform->Update();
    if (auto* const linear = vtkHomogeneousTransform::SafeDownCast(m_transform))
        for (int row = 0; row < 3; ++row)
            for (int column = 0; column < 3; ++column)
                m_matrix[row][column] = static_cast<float>(linear->GetMatrix()->GetElement(row, column));

    forget_region();
    m_reached.assign(1, seed);
    m_nodes.assign(1, seed);
    m_distances2.assign(1, 0.f);
    m_flags[seed] = 1;
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    // m_nodes is the result and the queue at once: it grows inside the loop, which is why this
    // goes by index and reads the size anew each time.
    for (std::size_t i = 0; i < m_nodes.size(); ++i)
        for (const int triangle : m_rings[m_nodes[i]])
            for (const auto id : triangles[triangle]) {
                if (m_flags[id]) continue;
                m_reached.push_back(static_cast<int>(id));
                const float d2 = world_length2(centre - points[id]);
                const bool inside = d2 < radius * radius;
                m_flags[id] = inside ? 1 : 2;
                if (!inside) continue;
                m_nodes.push_back(static_cast<int>(id));
                m_distances2.push_back(d2);
            }
}

// Both lists skip the same entries, so ids[i] still goes with distances2[i]. The stored region
// keeps its protected points.
void xFreeFormTool::CopyAndExcludeProtectedNodes(std::vector<int>& ids, std::vector<float>& distances2) const {
    ids.clear();
    distances2.clear();
    for (std::size_t i = 0; i < m_nodes.size(); ++i) {
        if (is_protected(m_nodes[i])) continue;
        ids.push_back(m_nodes[i]);
        distances2.push_back(m_distances2[i]);
    }
}

// A slot of 0 or more means that the triangle is already listed. The slots must all be -1 on entry
// and are so again on return, hence move calls this before it fills them for itself.
std::vector<int> xFreeFormTool::triangles_around(std::span<const int> points) {
    std::vector<int> triangles;
    for (const int point : points)
        for (const int triangle : m_rings[point])
            if (m_slots[triangle] < 0) {
                m_slots[triangle] = static_cast<int>(triangles.size());
                triangles.push_back(triangle);
            }
    for (const int triangle : triangles) m_slots[triangle] = -1;
    return triangles;
}

void xFreeFormTool::UpdateLocalRegion(int center_id, const vec3f& centre, float radius) {
    Connect(center_id, centre, radius);
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    double sum = 0;
    int count = 0;
    m_maxEdge = 0;
    // Goes by triangle, so an edge inside the patch counts twice in the mean and one on its rim
    // once. The triangles reach past the region, and so do the edges measured. Edges between two
    // protected points are left out, since no dab can change them.
    for (const int t : triangles_around(m_nodes))
        for (int k = 0; k < 3; ++k) {
            const auto a = triangles[t][k], b = triangles[t][(k + 1) % 3];
            if (is_protected(static_cast<int>(a)) && is_protected(static_cast<int>(b))) continue;
            const float edge = std::sqrt(world_length2(points[a] - points[b]));
            sum += edge;
            ++count;
            m_maxEdge = std::max(m_maxEdge, edge);
        }
    m_meanEdge = count > 0 ? static_cast<float>(sum / count) : 0;
}

// The ids must be distinct, because the points are written in parallel, and unprotected, because
// protection isn't looked at here. Tries the full way first, then shortens it only for points of
// triangles that fold, until a round finds none.
void xFreeFormTool::move(std::span<const int> ids, const std::vector<vec3f>& to) {
    if (ids.empty()) return;
    if (m_stroke) m_stroke->keep_points(ids);
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    const std::vector<int> touched = triangles_around(ids);
    const long count = static_cast<long>(touched.size());
    // From here until the reset below, a slot is the triangle's index in touched, and -1 marks a
    // triangle that doesn't move. Nothing that uses the slots as scratch may be called in between.
    for (long i = 0; i < count; ++i) m_slots[touched[i]] = static_cast<int>(i);

    // What lies across each edge; edges that more than two triangles share can't tell.
    std::vector<std::array<int, 3>> across(count);
    ml::alg::parallel_for(
        count,
        [&](long i) {
            const auto& corners = triangles[touched[i]];
            for (int k = 0; k < 3; ++k) {
                const auto other = corners[(k + 1) % 3];
                int found = -1, several = 0;
                for (const int t : m_rings[static_cast<int>(corners[k])]) {
                    const auto& c = triangles[t];
                    if (t == touched[i] || (c[0] != other && c[1] != other && c[2] != other)) continue;
                    found = t;
                    ++several;
                }
                across[i][k] = several == 1 ? found : -1;
            }
        },
        256);

    std::vector<vec3f> from(ids.size());
    std::vector<float> share(ids.size(), 1.f);
    for (std::size_t i = 0; i < ids.size(); ++i) from[i] = points[ids[i]];
    // These are the mesh's own normals, not a copy. They stay the old ones only because follow
    // runs after the loop.
    const vec3f* const before = face_normals();
    std::vector<vec3f> now(count);
    std::vector<unsigned char> bad(count);
    constexpr int Halvings = 4, MostRounds = 24;
    for (int round = 0;; ++round) {
        ml::alg::parallel_for(static_cast<long>(ids.size()), [&](long i) {
            // Starts from the old place in each round, so shortened steps don't add up. A full
            // share takes the target itself, free of rounding.
            points[ids[i]] = share[i] == 1 ? to[i] : from[i] + (to[i] - from[i]) * share[i];
        });
        ml::alg::parallel_for(
            count,
            [&](long i) {
                const auto& [a, b, c] = triangles[touched[i]];
                now[i] = normalized(cross(points[b] - points[a], points[c] - points[a]));
            },
            1024);
        std::atomic<bool> any = false;
        ml::alg::parallel_for(
            count,
            [&](long i) {
                bad[i] = false;
                for (const int t : across[i]) {
                    if (t < 0) continue;
                    const int slot = m_slots[t];
                    const float angle = dot(now[i], slot < 0 ? before[t] : now[slot]);
                    // A fold that was there before may stay but not get worse. With a dot product
                    // of 0.9 before, -0.4 passes and -0.6 is bad; with -0.7 before, -0.7 passes
                    // and -0.8 is bad.
                    if (angle < Folded && angle < dot(before[touched[i]], before[t]) - 1e-4f) bad[i] = true;
                }
                if (bad[i]) any = true;
            },
            1024);
        if (!any) break;
        // The last round leaves everything where it was, which folds nothing.
        if (round >= MostRounds) {
            std::fill(share.begin(), share.end(), 0.f);
            continue;
        }
        // The shares go 1, 0.5, 0.25, 0.125, 0.0625 in rounds 0 to 3, and a point still at a bad
        // triangle after that stays put. All triangles around a moved point are in touched, so
        // their slots are valid.
        for (std::size_t i = 0; i < ids.size(); ++i)
            for (const int t : m_rings[ids[i]])
                if (bad[m_slots[t]]) {
                    share[i] = round < Halvings ? share[i] / 2 : 0;
                    break;
                }
    }
    for (const int t : touched) m_slots[t] = -1;
    follow(touched);
    mark_modified(false);
}

// Unlike move, checks each point's protection but not for folds.
void xFreeFormTool::place(std::span<const int> ids, std::span<const vec3f> to) {
    if (ids.empty()) return;
    if (m_stroke) m_stroke->keep_points(ids);
    const auto points = m_mesh->Points();
    for (std::size_t i = 0; i < ids.size(); ++i)
        if (!is_protected(ids[i])) points[ids[i]] = to[i];
    follow(triangles_around(ids));
    mark_modified(false);
}

std::vector<int> xFreeFormTool::neighbours(int point) const {
    std::vector<int> found;
    const auto triangles = m_mesh->Triangles();
    for (const int triangle : m_rings[point])
        for (const auto id : triangles[triangle])
            if (id != point && std::find(found.begin(), found.end(), id) == found.end())
                found.push_back(static_cast<int>(id));
    return found;
}

// The order matters: point normals are summed from face normals, so those of the touched triangles
// come first. Corners that didn't move are included, because their normals lean on the changed
// faces too.
void xFreeFormTool::follow(std::span<const int> touched) {
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    vec3f* const faces = face_normals();
    vec3f* const normals = point_normals();
    std::vector<int> corners;
    ml::alg::parallel_for(
        static_cast<long>(touched.size()),
        [&](long i) {
            const auto& [a, b, c] = triangles[touched[i]];
            faces[touched[i]] = normalized(cross(points[b] - points[a], points[c] - points[a]));
        },
        1024);
    for (const int t : touched)
        for (const auto id : triangles[t])
            if (!std::exchange(m_marks[id], true)) corners.push_back(static_cast<int>(id));
    for (const int point : corners) m_marks[point] = false;
    // Weighted as the mesh does it for all its points.
    ml::alg::parallel_for(
        static_cast<long>(corners.size()),
        [&](long i) {
            const int point = corners[i];
            vec3f sum;
            for (const int t : m_rings[point]) {
                const auto& ids = triangles[t];
                const int corner = ids[0] == point ? 0 : ids[1] == point ? 1 : 2;
                const vec3f u = points[ids[(corner + 1) % 3]] - points[point],
                            v = points[ids[(corner + 2) % 3]] - points[point];
                const float twiceArea = length(cross(u, v));
                // Area times the angle at this corner. For a right triangle with legs of 1, that
                // is 0.5 * 1.571 = 0.785 at the right angle and 0.393 at each other corner.
                sum += faces[t] * (0.5f * twiceArea * std::atan2(twiceArea, dot(u, v)));
            }
            normals[point] = normalized(sum);
        },
        512);
    m_boxes.refit(touched, surface());
}

void xFreeFormTool::mark_modified(bool triangles) {
    ml::sculpt::mesh_rows(m_mesh, m_protection).mark_modified(triangles);
    m_mesh->PointNormalsModified();
    m_mesh->PolyNormalsModified();
    // Has to follow the calls above, which would make the stamped bounds outdated; the tool's own
    // time is read after all of them, so that is_current holds.
    drawn_bounds::set(m_mesh);
    set_current();
}

}  // namespace xml
