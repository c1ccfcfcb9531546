/*
 * Pushes a surface outwards where the body within it comes nearer than a given distance. PlacesOn
 * turns the body into places to look at; Giving finds the triangle nearest to a place, what is
 * missing there, and how far its corners have to move for it. GiveEdgesRoom picks the places that
 * lack room at the start, may add those they pass during lifting, and repeats Give until nothing
 * is missing or the rounds run out. UniteOverlaps then deals with walls that the moves pushed
 * through each other.
 */
#include "VexelCAD/library/guides/GiveEdgesRoom.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "VexelCAD/library/boolean/UniteOverlaps.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/rtree.h"

using ml::vec3f;

namespace {

constexpr float Fine = 0.2f;  ///< between places of the body that are looked at, in mm
constexpr float Slack = 0.01f;

/// The corners and long edges of a mesh.
std::vector<vec3f> PlacesOn(xPolyData* body) {
    const auto points = body->Points();
    std::vector<vec3f> places(points.begin(), points.end());
    for (const ml::triangle_ids& t : body->Triangles())
        for (int k = 0; k < 3; ++k) {
            const vec3f &a = points[t[k]], &b = points[t[(k + 1) % 3]];
            const int pieces = static_cast<int>(std::ceil(distance(a, b) / Fine));
            // Neighbours of the same winding run along their common edge in opposite ways, so the
            // comparison takes it once. An edge of 0.5 mm has ceil(2.5) = 3 pieces and gets two
            // places.
            if (t[k] < t[(k + 1) % 3])
                for (int i = 1; i < pieces; ++i) places.push_back(a + (b - a) * (static_cast<float>(i) / pieces));
        }
    return places;
}

/// Moves each point of a surface only outwards, so that it can't fold.
class Giving {
public:
    Giving(xPolyData* surface, float least)
        : m_points(surface->Points()),
          m_triangles(surface->Triangles()),
          m_tree(m_points, m_triangles),
          m_normals(m_points.size()),
          m_moved(m_points.size()),
          m_least(least) {
        for (const ml::triangle_ids& t : m_triangles) {
            // Left at its length, so that large triangles count more. The normals stay those of
            // the surface at the start, through all rounds.
            const vec3f normal = cross(m_points[t[1]] - m_points[t[0]], m_points[t[2]] - m_points[t[0]]);
            for (const long long id : t) m_normals[id] += normal;
        }
        for (vec3f& normal : m_normals)
            if (const float size = length(normal); size > 0) normal *= 1 / size;
    }

    /// How much farther the surface has to be from the place; 0 when it is clear of it.
    struct lack {
        int triangle = -1;
        float most = 0;
        std::array<float, 3> shares{};
    };
    std::vector<lack> Find(const std::vector<vec3f>& places) const {
        std::vector<lack> found(places.size());
        ml::alg::parallel_for(
            static_cast<long>(places.size()), [&](long i) { found[i] = At(places[i]); }, 256);
        return found;
    }
    /// Whether all are clear.
    bool Give(const std::vector<vec3f>& places) {
        std::vector<float> moves(m_points.size());
        bool isClear = true;
        for (const lack& one : Find(places))
            for (int k = 0; one.triangle >= 0 && k < 3; ++k) {
                float& move = moves[m_triangles[one.triangle][k]];
                // The largest need counts, not the sum, as many places may ask for the same gap.
                move = std::max(move, one.most * one.shares[k]);
                isClear = false;
            }
        if (isClear) return true;
        for (std::size_t i = 0; i < moves.size(); ++i) {
            // Limits the way of a point over all rounds: 0.25 mm at a distance of 0.1.
            const float move = std::min(moves[i], Farthest * m_least - m_moved[i]);
            m_points[i] += m_normals[i] * move;
            m_moved[i] += move;
        }
        // The next Find would else search where the points were before.
        m_tree = m_tree.moved(m_points, m_triangles);
        return false;
    }

private:
    static constexpr float Farthest = 2.5f;  // of the distance

    lack At(const vec3f& place) const {
        const auto near = m_tree.closest(place, m_least * m_least);
        if (!near) return {};
        const auto& t = m_triangles[near.id];
        const vec3f &a = m_points[t[0]], &b = m_points[t[1]], &c = m_points[t[2]], normal = cross(b - a, c - a);
        const float area2 = length2(normal), away = std::sqrt(near.distance2);
        if (!(area2 > 0)) return {};
        const float x = dot(cross(b - near.point, c - near.point), normal) / area2,
                    y = dot(cross(c - near.point, a - near.point), normal) / area2, z = 1 - x - y;
        const vec3f out = m_normals[t[0]] * x + m_normals[t[1]] * y + m_normals[t[2]] * z;
        // At a distance of 0.1, a place 0.03 inside lacks 0.07, and one that sticks out by 0.03
        // lacks 0.13.
        const float missing = m_least - (dot(place - near.point, out) > 0 ? -away : away);
        if (missing < Slack) return {};
        // Makes the nearest point itself move by `missing`, along roughly equal normals. In the
        // middle of an edge the weights 0.5 and 0.5 give `all` = 0.5, so both ends move by the
        // full amount; without the division it would be half.
        const float all = x * x + y * y + z * z;
        return {near.id, missing, {x / all, y / all, z / all}};
    }

    decltype(std::declval<xPolyData>().Points()) m_points;
    decltype(std::declval<xPolyData>().Triangles()) m_triangles;
    // Built from the two members above, so it has to be declared after them.
    ml::rtree::triangles m_tree;
    std::vector<vec3f> m_normals;
    std::vector<float> m_moved;
    float m_least;
};

}  // namespace

void GiveEdgesRoom(xPolyData* surface, xPolyData* body, float distance, const ml::vec3d& way, bool isLifted, Job& job) {
    constexpr int Rounds = 12;
    constexpr float AboveBottom = 1;
    if (!(distance > 0)) return;
    const vec3f up(way);
    float bottom = std::numeric_limits<float>::max();
    for (const vec3f& p : surface->Points()) bottom = std::min(bottom, dot(p, up));
    const auto heightOf = [&](const vec3f& p) { return dot(p, up) - bottom - AboveBottom; };
    std::vector<vec3f> all = PlacesOn(body), places;
    std::erase_if(all, [&](const vec3f& p) { return heightOf(p) < 0; });
    Giving giving(surface, distance);
    const auto lacks = giving.Find(all);
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (lacks[i].triangle < 0) continue;
        // Lifting the surface is the same as lowering the body. A place 0.9 mm above the limit
        // gets 4 steps and is looked at down to 0.8 mm lower.
        const int steps = isLifted ? static_cast<int>(heightOf(all[i]) / Fine) : 0;
        for (int k = 0; k <= steps; ++k) places.push_back(all[i] - up * (Fine * static_cast<float>(k)));
    }
    for (int round = 0; round < Rounds && !job.IsCancelled(); ++round)
        if (giving.Give(places)) break;
    surface->PointsModified();
    // Slits between two edges are closed now, and their walls pass through each other. Where that can't be mended, the
    // solid operation that uses the surface says so.
    (void)UniteOverlaps(surface, job);
}
