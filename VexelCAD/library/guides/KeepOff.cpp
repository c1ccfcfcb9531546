/*
 * Lifts a closed body off an open surface by editing the body's points in place. The surface is
 * first made into a lookup for the nearest place and the direction upwards there. The body's
 * points then vote on which side is up, which has to happen before a height is used. Points that
 * are too low are set to the gap, and a loop pushes the triangles that still cross until none do
 * or the passes run out. Points that were moved stay moved even when the result is a failure.
 */
#include "VexelCAD/library/guides/KeepOff.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <map>
#include <optional>

#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/library/ml/parallel.h"

using ml::vec3f;

namespace {

/// What lies deeper isn't taken for a part of the body that is a little too low.
constexpr float Reach = 0.6f;

/// Tells how high points lie over a surface that may have holes.
class Ground {
public:
    explicit Ground(xPolyData* surface)
        : m_triangles(surface->Triangles().begin(), surface->Triangles().end()),
          m_tree(surface->polygon_tree()),
          m_across(surface->polygon_half_edges()),
          m_faces(m_triangles.size()),
          m_corners(surface->Points().size()),
          m_ends(surface->Points().size()) {
        const auto points = surface->Points();
        for (std::size_t i = 0; i < m_triangles.size(); ++i) {
            const auto& ids = m_triangles[i];
            const vec3f normal = cross(points[ids[1]] - points[ids[0]], points[ids[2]] - points[ids[0]]);
            // A triangle without area keeps a zero direction, which adds nothing to the sums and
            // gives no answer by itself.
            if (length2(normal) > 0) m_faces[i] = normalized(normal);
            for (int k = 0; k < 3; ++k) {
                const vec3f a = points[ids[(k + 1) % 3]] - points[ids[k]],
                            b = points[ids[(k + 2) % 3]] - points[ids[k]];
                // Weighted by the angle that the triangle has at this corner, so the sum doesn't
                // depend on how finely the surface around it is split.
                m_corners[ids[k]] += m_faces[i] * std::atan2(length(cross(a, b)), dot(a, b));
                if ((*m_across)[i][k] < 0) m_ends[ids[k]] = m_ends[ids[(k + 1) % 3]] = 1;
            }
        }
    }

    struct Foot {
        vec3f point, up;
        float height;
    };
    /// The place below a point near the surface. Beside its border there is none.
    std::optional<Foot> Under(const vec3f& p) const {
        const auto near = m_tree->closest(p, Reach * Reach);
        if (!near) return std::nullopt;
        const auto& ids = m_triangles[near.id];
        vec3f up = m_faces[near.id];
        using ml::geom::feature;
        // Zero stands for the border here and in `edge`: beside an open end the side can't be
        // told, so the lookup ends without a result.
        const auto corner = [&](int k) { return m_ends[ids[k]] ? vec3f() : m_corners[ids[k]]; };
        const auto edge = [&](int k) {
            const int other = (*m_across)[near.id][k];
            return other < 0 ? vec3f() : m_faces[near.id] + m_faces[other];
        };
        switch (near.where) {
            case feature::corner_a:
                up = corner(0);
                break;
            case feature::corner_b:
                up = corner(1);
                break;
            case feature::corner_c:
                up = corner(2);
                break;
            case feature::edge_ab:
                up = edge(0);
                break;
            case feature::edge_bc:
                up = edge(1);
                break;
            case feature::edge_ca:
                up = edge(2);
                break;
            default:
                break;
        }
        if (!(length2(up) > 0)) return std::nullopt;
        const float away = std::sqrt(near.distance2);
        // The sign comes from the direction at the nearest corner, edge or face. Near a sharp
        // ridge two faces can be equally near and disagree on the side, so one of them wouldn't
        // do.
        return Foot{near.point, normalized(up), dot(p - near.point, up) < 0 ? -away : away};
    }
    /// Scans may come inside out. Bodies lie over them, not beneath.
    void TurnTo(std::span<const vec3f> points) {
        // Points with a foot vote 1 or -1. With 300 over and 500 beneath the sum is -200 and all
        // directions are turned; a tie leaves them.
        std::atomic<long> over = 0;
        ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) {
            if (const auto foot = Under(points[i])) over += foot->height > 0 ? 1 : -1;
        });
        if (over >= 0) return;
        for (vec3f& up : m_faces) up = -up;
        for (vec3f& up : m_corners) up = -up;
    }
    const ml::rtree::triangles& Tree() const { return *m_tree; }
    const vec3f& Up(int triangle) const { return m_faces[triangle]; }
    /// Whether one of the triangles that bodies cross lies near the border of the surface, whose points are given.
    bool EndsNear(const ml::rtree::id_pairs& crossings, std::span<const vec3f> points) const {
        std::vector<vec3f> ends;
        for (std::size_t i = 0; i < points.size(); ++i)
            if (m_ends[i]) ends.push_back(points[i]);
        const ml::rtree::points border(ends);
        return std::ranges::any_of(crossings, [&](const auto& pair) {
            return std::ranges::any_of(m_triangles[pair.second], [&](auto id) {
                return static_cast<bool>(border.closest(points[id], Reach * Reach));
            });
        });
    }

private:
    std::vector<ml::triangle_ids> m_triangles;
    std::shared_ptr<const ml::rtree::triangles> m_tree;
    std::shared_ptr<const ml::topology::polygon_half_edges> m_across;
    std::vector<vec3f> m_faces, m_corners;
    std::vector<unsigned char> m_ends;  ///< points on the border
};

}  // namespace

Status KeepOff(xPolyData* body, xPolyData* surface, float gap, Job& job) {
    if (!body->HasPointsPolys() || !surface || !surface->HasPointsPolys()) return {};
    Ground ground(surface);
    const auto points = body->Points();
    ground.TurnTo(points);
    const auto raise = [&](long i) {
        const auto foot = ground.Under(points[i]);
        // A point deeper than `Reach` finds no foot and isn't moved here. With a gap of 0.1 a
        // point at -0.3 goes to 0.1 over its foot, while one at 0.2 stays.
        if (foot && foot->height < gap) points[i] = foot->point + foot->up * gap;
    };
    ml::alg::parallel_for(static_cast<long>(points.size()), raise, 256);
    // Between its points the body may still meet a ridge.
    constexpr int Patient = 12;
    ml::rtree::triangles tree(points, body->Triangles());
    bool atBorder = false;
    constexpr int Passes = 40;
    for (int pass = 0; pass < Passes; ++pass) {
        if (job.IsCancelled()) return Cancelled();
        const auto crossings = tree.close_pairs(ground.Tree(), 0);
        if (crossings.empty()) {
            body->PointsModified();
            return {};
        }
        if (pass == Passes - 1) atBorder = ground.EndsNear(crossings, surface->Points());
        // At ragged borders and folds the surface doesn't tell the way out. There the body gives way into itself.
        const bool stuck = pass >= Patient;
        // A point may take part in many crossings. Summing first moves it once per pass, by a step
        // whose length doesn't depend on their number.
        std::map<long long, vec3f> pushed;
        for (const auto& [own, other] : crossings) {
            const auto& ids = body->Triangles()[own];
            // The corners are taken in reverse order, so this points into a body whose triangles
            // are wound counterclockwise as seen from outside. Its length is twice the area, so
            // large triangles count more.
            const vec3f inwards = cross(points[ids[2]] - points[ids[0]], points[ids[1]] - points[ids[0]]);
            for (const long long id : ids) pushed[id] += stuck ? inwards : ground.Up(other);
        }
        for (const auto& [id, up] : pushed) {
            // Directions that cancel out leave the point where it is. A gap of 0.1 gives steps of
            // 0.05, and gaps under 0.02 still give 0.01.
            if (length2(up) > 0) points[id] += normalized(up) * std::max(gap / 2, 0.01f);
            // The pushed point may now be over another part of the surface, so its height is
            // checked again. When stuck this is left out, since it could undo the way inwards.
            if (!stuck) raise(static_cast<long>(id));
        }
        // The next pass looks for crossings in this tree, so it has to follow the points.
        tree = tree.moved(points, body->Triangles());
    }
    body->PointsModified();
    return Fail(Failure::Kind::NoResult, atBorder ? "It reaches an open edge of the scan, which it would cross there. "
                                                    "Keep it a little away from that edge."
                                                  : "It would cross the scan that it lies on.");
}

bool Meet(xPolyData* a, xPolyData* b) {
    return a->HasPointsPolys() && b->HasPointsPolys() && !a->polygon_tree()->close_pairs(*b->polygon_tree(), 0).empty();
}
