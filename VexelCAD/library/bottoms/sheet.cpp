/*
 * Builds, cuts up and measures surfaces held as plain points and triangles that name them by
 * index. New points come in through Add, and their ids then go to Join or JoinPairs, which append
 * triangles and leave the points alone. Borders are worked out anew at each call, so they fit the
 * surface as it is then. Picking or dropping triangles gives a new sheet, while CloseHoles
 * replaces the one it gets. HighestPiece and Outwards go by z, so their input has to be in a
 * suitable frame first.
 */
#include "VexelCAD/library/bottoms/outside.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <tuple>

#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/mesh/MakeMesh.h"
#include "VexelCAD/library/ml/graph.h"
#include "VexelCAD/library/ml/parallel.h"

namespace crowns {

using ml::vec3d;
using ml::vec3f;

sheet::sheet(xPolyData* mesh)
    : points(mesh->Points().begin(), mesh->Points().end()),
      triangles(mesh->Triangles().begin(), mesh->Triangles().end()) {}

xPolyDataPtr sheet::ToMesh() const {
    return MakeMesh(points, triangles);
}

loop sheet::Add(std::span<const vec3f> places) {
    loop ids(places.size());
    // The ids follow the points already there, so they are worked out before the insert: with 10
    // points and 3 places they are 10, 11 and 12.
    for (int& id : ids) id = static_cast<int>(points.size()) + static_cast<int>(&id - ids.data());
    points.insert(points.end(), places.begin(), places.end());
    return ids;
}

std::vector<vec3f> sheet::At(const loop& ids) const {
    std::vector<vec3f> places;
    places.reserve(ids.size());
    for (const int id : ids) places.push_back(points[id]);
    return places;
}

// Gives each inner point a position along the outer loop, then walks both loops at once, adding
// one triangle per step and n + m in all. Loops of fewer than three points add nothing, and the
// caller isn't told.
void sheet::Join(const loop& inner, const loop& outer) {
    const int n = static_cast<int>(inner.size()), m = static_cast<int>(outer.size());
    if (n < 3 || m < 3) return;
    int first = 0;
    for (int k = 1; k < m; ++k)
        if (distance2(points[outer[k]], points[inner[0]]) < distance2(points[outer[first]], points[inner[0]]))
            first = k;
    const auto in = [&](int i) { return inner[i % n]; };
    const auto out = [&](int k) { return outer[(first + k) % m]; };

    // How far along the outer loop each inner point lies. Looking only a little ahead keeps it from taking a shortcut
    // where the loops come near to themselves.
    constexpr float Ahead = 1;
    std::vector<float> place(n + 1);
    // Positions count outer points: 2.25 is a quarter of the way from out(2) to out(3). With the
    // ends fixed at 0 and m, the walk goes round exactly once.
    place[n] = static_cast<float>(m);
    for (int i = 1; i < n; ++i) {
        const vec3f& p = points[in(i)];
        float nearest = ml::rtree::Anywhere, passed = 0;
        place[i] = place[i - 1];
        for (int k = static_cast<int>(place[i - 1]); k < m && passed < Ahead; ++k) {
            const vec3f &a = points[out(k)], way = points[out(k + 1)] - a;
            const float part = length2(way) > 0 ? std::clamp(dot(p - a, way) / length2(way), 0.f, 1.f) : 0;
            if (const float d = distance2(p, a + way * part); d < nearest) {
                nearest = d;
                // Positions must not fall, or the walk below would step back: after 2.7, a nearest
                // place at 2.4 on the same segment stays 2.7.
                place[i] = std::max(place[i - 1], static_cast<float>(k) + part);
            }
            passed += length(way);
        }
    }
    for (int i = 0, k = 0; i < n || k < m;) {
        // Compares the middles of the next inner and outer edge, both doubled. With positions 1
        // and 2 the inner edge waits at k = 0, as 3 > 1, and goes at k = 1, as 3 <= 3. Once one
        // loop is used up, the other takes the steps left; testing i < n first keeps place[i + 1]
        // in range.
        if (k == m || (i < n && place[i] + place[i + 1] <= static_cast<float>(2 * k + 1))) {
            triangles.push_back({in(i), out(k), in(i + 1)});
            ++i;
        } else {
            triangles.push_back({in(i), out(k), out(k + 1)});
            ++k;
        }
    }
}

// Point i goes with point i, so `outer` needs at least as many points as `inner`. Each quad is
// split from inner[i] to outer[next].
void sheet::JoinPairs(const loop& inner, const loop& outer) {
    for (std::size_t i = 0; i < inner.size(); ++i) {
        const std::size_t next = (i + 1) % inner.size();
        triangles.push_back({inner[i], outer[i], outer[next]});
        triangles.push_back({inner[i], outer[next], inner[next]});
    }
}

namespace {

ml::topology::id_lists Borders(const sheet& surface) {
    const ml::topology::point_poly_connectivity around(surface.triangles, static_cast<int>(surface.points.size()));
    return ml::topology::compute_boundary_paths(surface.triangles, around);
}

}  // namespace

int CountBorders(const sheet& surface) {
    return Borders(surface).size();
}

float SecondBorder(const sheet& surface) {
    const auto borders = Borders(surface);
    float first = 0, second = 0;
    for (int i = 0; i < borders.size(); ++i) {
        const auto ids = borders[i];
        float length = 0;
        for (std::size_t k = 1; k < ids.size(); ++k)
            length += distance(surface.points[ids[k - 1]], surface.points[ids[k]]);
        // Needs the old longest, so it comes before `first` is updated. Lengths 5, 9 and 7 give 0,
        // 5 and then 7.
        second = std::max(second, std::min(first, length));
        first = std::max(first, length);
    }
    return second;
}

loop LongestBorder(const sheet& surface) {
    const auto borders = Borders(surface);
    loop longest;
    float most = 0;
    for (int i = 0; i < borders.size(); ++i) {
        const auto ids = borders[i];
        // Three points and the repeated first one make four ids, the least for a closed path. Open
        // paths are passed over here, but CountBorders counts them.
        if (ids.size() < 4 || ids.front() != ids.back()) continue;
        float length = 0;
        for (std::size_t k = 1; k < ids.size(); ++k)
            length += distance(surface.points[ids[k - 1]], surface.points[ids[k]]);
        if (length <= most) continue;
        most = length;
        longest.assign(ids.begin(), ids.end() - 1);
    }
    return longest;
}

namespace {

/// The piece with the point that `better` prefers to all others.
template <class Better>
sheet Piece(const sheet& surface, const Better& better) {
    const int count = static_cast<int>(surface.points.size());
    // One common point id is enough to hold two parts together, while points that merely lie at
    // the same place stay apart.
    ml::graph::detail::disjoint_sets pieces(count);
    for (const auto& [a, b, c] : surface.triangles) {
        pieces.unite(static_cast<int>(a), static_cast<int>(b));
        pieces.unite(static_cast<int>(a), static_cast<int>(c));
    }
    int top = -1;
    for (const auto& t : surface.triangles)
        for (const long long id : t)
            if (top < 0 || better(surface.points[id], surface.points[top])) top = static_cast<int>(id);
    sheet kept;
    if (top < 0) return kept;
    std::vector<int> ids(count, -1);
    for (const auto& t : surface.triangles) {
        if (pieces.root(static_cast<int>(t[0])) != pieces.root(top)) continue;
        ml::triangle_ids moved;
        for (int k = 0; k < 3; ++k) {
            int& id = ids[t[k]];
            if (id < 0) {
                id = static_cast<int>(kept.points.size());
                kept.points.push_back(surface.points[t[k]]);
            }
            moved[k] = id;
        }
        kept.triangles.push_back(moved);
    }
    return kept;
}

}  // namespace

sheet HighestPiece(const sheet& surface) {
    return Piece(surface, [](const vec3f& a, const vec3f& b) { return a.z > b.z; });
}

sheet PieceAt(const sheet& surface, const vec3f& place) {
    return Piece(surface, [&](const vec3f& a, const vec3f& b) { return distance2(a, place) < distance2(b, place); });
}

// Peels rings of triangles off from the border inwards, as long as each is built like a band from
// JoinPairs.
sheet WithoutEdge(const sheet& bottom, const loop& border) {
    const ml::topology::point_poly_connectivity around(bottom.triangles, static_cast<int>(bottom.points.size()));
    std::vector<unsigned char> edge(bottom.triangles.size()), seen(bottom.points.size());
    loop row = border;
    for (const int id : row) seen[id] = 1;
    for (;;) {
        loop next;
        std::vector<int> passed;
        for (const int id : row)
            for (const int triangle : around[id]) {
                if (edge[triangle]) continue;
                edge[triangle] = 1;
                passed.push_back(triangle);
                for (const long long corner : bottom.triangles[triangle])
                    if (!seen[corner]) {
                        seen[corner] = 1;
                        next.push_back(static_cast<int>(corner));
                    }
            }
        // With a border of 100 points, a ring must have 200 triangles and lead to 100 new points.
        // The first that differs is put back, and the peeling ends.
        if (next.size() != border.size() || passed.size() != 2 * border.size()) {
            for (const int triangle : passed) edge[triangle] = 0;
            break;
        }
        row = std::move(next);
    }
    sheet inside;
    // Points that no triangle uses any more stay too, so that ids from `bottom` still hold in the
    // result.
    inside.points = bottom.points;
    for (std::size_t i = 0; i < edge.size(); ++i)
        if (!edge[i]) inside.triangles.push_back(bottom.triangles[i]);
    return inside;
}

sheet OutsideOf(const sheet& body, const std::vector<xPolyData*>& insides) {
    // Numbers places by their exact coordinates, across all meshes, since a corner can have
    // another id in each. The least rounding of a coordinate prevents a match.
    std::map<std::tuple<float, float, float>, int> places;
    const auto corners = [&](const auto& points, const ml::triangle_ids& t) {
        std::array<int, 3> ids;
        for (int k = 0; k < 3; ++k) {
            const vec3f& p = points[t[k]];
            ids[k] = places.emplace(std::tuple(p.x, p.y, p.z), static_cast<int>(places.size())).first->second;
        }
        // Sorted, so that a triangle matches whichever corner it starts with and whichever way it
        // faces.
        std::ranges::sort(ids);
        return ids;
    };
    std::set<std::array<int, 3>> hidden;
    for (xPolyData* const inside : insides)
        for (const ml::triangle_ids& t : inside->Triangles()) hidden.insert(corners(inside->Points(), t));
    sheet outside;
    std::vector<int> own(body.points.size(), -1);
    for (const ml::triangle_ids& t : body.triangles) {
        if (hidden.count(corners(body.points, t))) continue;
        ml::triangle_ids& moved = outside.triangles.emplace_back();
        for (int k = 0; k < 3; ++k) {
            int& id = own[t[k]];
            if (id < 0) id = outside.Add({&body.points[t[k]], 1}).front();
            moved[k] = id;
        }
    }
    return outside;
}

Status CloseHoles(sheet& surface, bool taut, Job& job) {
    if (CountBorders(surface) < 2) return {};
    const xPolyDataPtr filled = surface.ToMesh();
    Status done = xMeshLibrary::FillAllHoles(filled.get(), {.taut = taut, .keepLongest = true}, job);
    // Only on success, so after a failure the caller still has the sheet as it was.
    if (done) surface = sheet(filled.get());
    return done;
}

std::vector<vec3f> NormalsOf(const sheet& surface) {
    std::vector<vec3f> normals(surface.points.size());
    for (const auto& [a, b, c] : surface.triangles) {
        // Left unnormalised: its length is twice the triangle's area, so large triangles weigh
        // more than slivers in the sum.
        const vec3f own = cross(surface.points[b] - surface.points[a], surface.points[c] - surface.points[a]);
        for (const long long id : {a, b, c}) normals[id] += own;
    }
    for (vec3f& normal : normals) normal = normalized(normal);
    return normals;
}

ml::rtree::segments ClosedLine(std::span<const vec3f> curve) {
    const int count = static_cast<int>(curve.size());
    std::vector<std::array<int, 2>> ends(count);
    for (int i = 0; i < count; ++i) ends[i] = {i, (i + 1) % count};
    return {curve, ends};
}

std::vector<vec3f> Outwards(std::span<const vec3f> curve) {
    const int n = static_cast<int>(curve.size());
    // Over half a millimetre to each side, whatever the steps of the curve.
    constexpr float Half = 0.5f;
    std::vector<float> way(n + 1);
    for (int i = 0; i < n; ++i) way[i + 1] = way[i] + distance(curve[i], curve[(i + 1) % n]);
    const auto at = [&](float place) {
        // Wraps places beyond either end: on a curve 30 long, -0.2 becomes 29.8.
        place -= std::floor(place / way[n]) * way[n];
        // Rounding can leave `place` at way[n], past which upper_bound finds nothing; the clamp
        // then takes the last segment.
        const int next =
            std::clamp<int>(static_cast<int>(std::upper_bound(way.begin(), way.end(), place) - way.begin()), 1, n);
        const float step = way[next] - way[next - 1], part = step > 0 ? (place - way[next - 1]) / step : 0;
        return curve[next - 1] * (1 - part) + curve[next % n] * part;
    };
    std::vector<vec3f> out(n);
    for (int i = 0; i < n; ++i) {
        vec3f along;
        for (int k = 1; k <= 5; ++k) along += at(way[i] + Half * k / 5.f) - at(way[i] - Half * k / 5.f);
        // A quarter turn clockwise: at (1, 0), going along (0, 1), it gives (1, 0). On a curve
        // that runs clockwise it would point inwards.
        out[i] = normalized(vec3f(along.y, -along.x, 0));
    }
    return out;
}

upright::upright(const vec3f& direction, const vec3d& middle)
    : m_frame(ml::frame::upright(middle, normalized(vec3d(direction)))) {}

// Each step reads and writes its own point only, so the points can be done in any order.
void upright::In(std::span<vec3f> points) const {
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) { points[i] = In(points[i]); });
}

void upright::Out(std::span<vec3f> points) const {
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) { points[i] = Out(points[i]); });
}

}  // namespace crowns
