/*
 * Finds a circular edge on a mesh near a given place, and gives its centre, radius and normal in
 * the world. EvenWalk collects mesh points by following edges that bend by nearly the same angle,
 * starting from each edge of the triangle closest to the place. FindCircle puts a circle through
 * three of these points and then checks all of them against it. Whatever fails a check gives no
 * result rather than a poor circle.
 */
#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/curves/numbers/FitCircle.h"
#include "VexelCAD/library/ml/topology.h"
#include "VexelCAD/tools/registration/FlatFace.h"

using ml::vec3d;

namespace {

/// Walks along edges that turn by the same angle at each point, as a polygon around a circle does.
class EvenWalk {
public:
    // The spans point into the mesh of the object, which must outlive the walk and stay unchanged
    // meanwhile.
    explicit EvenWalk(const xMeshLabel& object)
        : m_points(object.GetMesh()->Points()),
          m_triangles(object.GetMesh()->Triangles()),
          m_around(object.GetMesh()->point_poly_connectivity()) {}

    /// The longest one through an edge of the triangle.
    std::vector<int> Through(std::size_t face) const {
        // From each edge one walk leaves through either end, and the second is turned round and
        // put in front, so the points are in order along the edge. On a closed rim the first walk
        // already comes round to b; the second then stops at once and no point appears twice.
        std::vector<int> longest;
        for (std::size_t k = 0; k < 3; ++k) {
            const int a = static_cast<int>(m_triangles[face][k]), b = static_cast<int>(m_triangles[face][(k + 1) % 3]);
            std::vector<int> there, back;
            Go(a, b, face, there, back);
            Go(b, a, face, back, there);
            std::ranges::reverse(back);
            back.insert(back.end(), there.begin(), there.end());
            if (back.size() > longest.size()) longest = std::move(back);
        }
        return longest;
    }

private:
    vec3d Way(int from, int to) const { return normalized(vec3d(m_points[to]) - vec3d(m_points[from])); }

    // The first step takes the straightest way on and makes its angle the usual one; each later
    // step takes the edge whose angle is closest to that. Angles lie between the way back and the
    // way on, so straight on is pi. On a polygon of 24 sides the usual one is 165 degrees, and
    // turns from about 160 to 170 are accepted.
    void Go(int at, int from, std::size_t face, std::vector<int>& path, const std::vector<int>& other) const {
        constexpr double even = 0.0873;
        double usual = -1;
        for (;;) {
            const vec3d back = Way(at, from);
            double best = usual < 0 ? -1 : HUGE_VAL, turn = 0;
            int next = -1;
            std::size_t through = 0;
            for (const int id : (*m_around)[at]) {
                const auto triangle = static_cast<std::size_t>(id);
                // Skips the triangle that the walk has just come along.
                if (triangle == face) continue;
                for (const auto corner : m_triangles[triangle]) {
                    const int to = static_cast<int>(corner);
                    if (to == at) continue;
                    const vec3d way = Way(at, to);
                    const double angle = std::atan2(length(cross(back, way)), dot(back, way));
                    const double off = std::abs(angle - usual);
                    if (usual < 0 ? angle <= best : off >= best) continue;
                    best = usual < 0 ? angle : off;
                    turn = angle;
                    next = to;
                    through = triangle;
                }
            }
            const auto isKnown = [at](const std::vector<int>& ids) { return std::ranges::count(ids, at) > 0; };
            if (next < 0 || isKnown(path) || isKnown(other)) return;
            // Added before its turn is judged: the edge that led here was still even, and only the
            // one after it breaks the row.
            path.push_back(at);
            if (usual < 0)
                usual = turn;
            else if (std::abs(turn - usual) > even)
                return;
            from = std::exchange(at, next);
            face = through;
        }
    }

    std::span<const ml::vec3f> m_points;
    std::span<const ml::triangle_ids> m_triangles;
    std::shared_ptr<const ml::topology::point_poly_connectivity> m_around;
};

}  // namespace

std::optional<SurfacePlace> FindCircle(const xMeshLabel& object, const vec3d& near) {
    vec3d point;
    const long long face = object.FindClosestPointOnMesh(near.data(), point.data(), true);
    if (face < 0) return std::nullopt;
    std::vector<vec3d> rim;
    for (const int id : EvenWalk(object).Through(static_cast<std::size_t>(face))) {
        vec3d world(object.GetMesh()->Points()[id]);
        object.GetTransform()->TransformPoint(world.data(), world.data());
        rim.push_back(world);
    }
    constexpr std::size_t least = 6;
    if (rim.size() < least) return std::nullopt;
    // Points a third of the list apart, 0, 8 and 16 of 24, keep the fit steady; neighbours would
    // lie almost on a line.
    vec3d a = rim.front(), b = rim[rim.size() / 3], c = rim[2 * rim.size() / 3];
    SurfacePlace circle{{}, normalized(cross(a - b, b - c))};
    if (!xMathLibrary::FitCircle(a.data(), b.data(), c.data(), circle.Radius, circle.Point.data())) return std::nullopt;
    // A stretch that only happens to bend evenly is no circle: the rest of it lies beside, or it hardly turns.
    double along = 0;
    for (std::size_t i = 0; i < rim.size(); ++i) {
        const vec3d way = rim[i] - circle.Point;
        const double off = dot(way, circle.Normal);
        // Joins the distance from the circle's plane with that from its radius. The limit is 0.05
        // for small circles and 3 percent for larger ones: 0.12 at a radius of 4.
        const double beside = std::hypot(off, length(way - circle.Normal * off) - circle.Radius);
        if (beside > std::max(0.05, 0.03 * circle.Radius)) return std::nullopt;
        if (i > 0) along += distance(rim[i], rim[i - 1]);
    }
    // The points have to cover at least a third of the circumference, about 6.28 at a radius of 3.
    if (along < circle.Radius * 2 * M_PI / 3) return std::nullopt;
    const SurfacePlace beside = FindPlace(object, near);
    // The cross product depends on the direction of the walk, so the normal is turned to the side
    // that the surface faces near the given place.
    if (dot(beside.Normal, circle.Normal) < 0) circle.Normal *= -1;
    return circle;
}
