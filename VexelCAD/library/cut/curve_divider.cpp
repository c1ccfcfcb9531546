/*
 * Splits the triangles that the curves cross, and repeats the whole pass until no two lines cross
 * inside a triangle. Each round of divide() tidies the curves, numbers their new points, collects
 * what each triangle gets from them and splits the triangles in parallel. A crossing found there
 * goes back to divide(), which takes the loop out of the curve and starts over. The rounds share
 * the curves and the target's points, pieces and walls, which are written anew each time.
 */
#include "VexelCAD/library/cut/curve_divider.h"

#include <algorithm>
#include <mutex>

#include "VexelCAD/library/cut/split_triangle.h"
#include "VexelCAD/library/ml/per_thread.h"
#include "VexelCAD/library/ml/ranges.h"

namespace ml::vtk::poly {
namespace {

using csg::mixed_less;
using csg::mixed_point;
using csg::surface_curve;
using csg::surface_point;

/// The corners, points and lines of one triangle, in the splitter's numbers.
class local_triangle {
public:
    // Numbers 0 to 2 are the corners, so `places` holds only the points after them and is three
    // shorter than `ids`.
    void start(const triangle_ids& corners) {
        m_corners = corners;
        ids.assign(corners.begin(), corners.end());
        places.clear();
        lines.clear();
    }
    // Returns the local number of an id and adds it if it isn't listed yet. With corners 7, 9 and
    // 4, id 9 gives 1 and the first new id gives 3. `fresh` is read only for a new id, so a corner
    // may come with null.
    int add(int id, const mixed_point* fresh) {
        const auto found = std::find(ids.begin(), ids.end(), id);
        if (found != ids.end()) return static_cast<int>(found - ids.begin());
        ids.push_back(id);
        places.push_back(place(*fresh));
        return static_cast<int>(ids.size()) - 1;
    }
    // Corner 0 is the origin of the triangle's coordinates; corners 1 and 2 are the far ends of
    // edges 0 and 1.
    csg::triangle_place at(int point) const {
        return point >= 3 ? places[point - 3] : point == 0 ? csg::triangle_place{0, 0} : csg::on_edge(point - 1, 1);
    }

    std::vector<long long> ids;
    std::vector<csg::triangle_place> places;
    std::vector<std::array<int, 2>> lines;

private:
    csg::triangle_place place(const mixed_point& p) const {
        // When a equals c the point lies on the edge from a to b, with u counted from a. Otherwise
        // u and v already are coordinates in the triangle.
        if (p.a != p.c) return {p.u, p.v};
        const auto corner = [&](int id) {
            return static_cast<int>(std::find(m_corners.begin(), m_corners.end(), id) - m_corners.begin());
        };
        const int a = corner(p.a), b = corner(p.b);
        // The edge may run against this triangle's corner order, and then the fraction is counted
        // from the other end. With corners 7, 9 and 4, a point from a = 4 to b = 9 at 0.25 lies at
        // 0.75 on edge 1.
        return b == (a + 1) % 3 ? csg::on_edge(a, p.u) : csg::on_edge(b, 1 - p.u);
    }
    triangle_ids m_corners{};
};

}  // namespace

// Gives each new place one number, so that curves which meet there share the point. Has to run
// again whenever the curves' points change, because id_of() searches this list.
void curve_divider::number_points() {
    auto& fresh = m_target.m_surface.fresh;
    fresh.clear();
    for (const surface_curve& curve : m_curves)
        for (const surface_point& p : curve.points)
            if (!p.on_point()) fresh.push_back(p.at);
    std::sort(fresh.begin(), fresh.end(), mixed_less);
    const auto same = [](const mixed_point& x, const mixed_point& y) { return !mixed_less(x, y) && !mixed_less(y, x); };
    fresh.erase(std::unique(fresh.begin(), fresh.end(), same), fresh.end());
}

// Mesh points keep their ids and the new ones follow: with 100 mesh points, the third new one gets
// 102. The point must be in the list, since the search result isn't compared with it.
int curve_divider::id_of(const surface_point& p) const {
    if (p.on_point()) return p.at.a;
    const auto& fresh = m_target.m_surface.fresh;
    const auto found = std::lower_bound(fresh.begin(), fresh.end(), p.at, mixed_less);
    return static_cast<int>(m_ground.points.size() + (found - fresh.begin()));
}

std::vector<curve_divider::task> curve_divider::collect() const {
    std::vector<task> tasks;
    std::vector<int> here, there;
    for (int c = 0; c < static_cast<int>(m_curves.size()); ++c) {
        const auto& points = m_curves[c].points;
        const int count = static_cast<int>(points.size());
        for (int i = 0; i < count; ++i) {
            const surface_point &p = points[i], &q = points[(i + 1) % count];
            m_ground.polygons(p, here);
            const int id = id_of(p);
            // A point on an edge is also entered alone, because the curve may only touch the
            // triangle across the edge. That triangle has to be split there too, or the two would
            // no longer share their corners.
            if (!p.on_point())
                for (const int polygon : here) tasks.push_back({polygon, id, -1, {c, i}});
            // The last point of an open curve has no stretch after it; q has wrapped round to the
            // first point here.
            if (i + 1 == count && !m_curves[c].closed) continue;
            m_ground.polygons(q, there);
            for (const int polygon : here)  // a line along an edge belongs to all triangles there
                if (std::find(there.begin(), there.end(), polygon) != there.end())
                    tasks.push_back({polygon, id, id_of(q), {c, i}});
        }
    }
    // split() needs the tasks of one triangle next to each other.
    std::sort(tasks.begin(), tasks.end(), [](const task& x, const task& y) {
        return std::tie(x.polygon, x.first, x.second) < std::tie(y.polygon, y.first, y.second);
    });
    return tasks;
}

std::vector<curve_divider::crossing> curve_divider::split(const std::vector<task>& tasks) {
    std::vector<int> starts;
    for (int i = 0; i < static_cast<int>(tasks.size()); ++i)
        if (i == 0 || tasks[i].polygon != tasks[i - 1].polygon) starts.push_back(i);
    // Closes the last run: the tasks of run i go from starts[i] up to starts[i + 1], and without
    // tasks there is no run.
    starts.push_back(static_cast<int>(tasks.size()));

    struct tools {
        csg::triangle_splitter splitter;
        local_triangle triangle;
        std::vector<segment> from;
    };
    struct part {
        csg::split_surface::piece piece;
        std::array<wall, 3> walls;
    };
    // Each thread keeps its splitter and vectors for the next triangle, so start() and clear()
    // have to empty them first.
    thread::per_thread<tools> mine;
    std::mutex mutex;
    std::vector<crossing> crossings;
    const int old = static_cast<int>(m_ground.points.size());
    const auto& fresh = m_target.m_surface.fresh;
    const auto parts = alg::parallel_collect<part>(
        static_cast<long>(starts.size()) - 1,
        [&](long i, std::vector<part>& out) {
            auto& [splitter, triangle, from] = mine.local();
            const int polygon = tasks[starts[i]].polygon;
            triangle.start(m_ground.triangles[polygon]);
            from.clear();
            const auto add = [&](int id) { return triangle.add(id, id < old ? nullptr : &fresh[id - old]); };
            for (int k = starts[i]; k < starts[i + 1]; ++k) {
                const int a = add(tasks[k].first);
                if (tasks[k].second < 0) continue;
                triangle.lines.push_back({a, add(tasks[k].second)});
                // Grows in step with triangle.lines, so that the two line numbers of a crossing
                // lead back to stretches of the curves.
                from.push_back(tasks[k].from);
            }
            const auto outcome = splitter.run(triangle.places, triangle.lines);
            if (outcome != csg::triangle_splitter::outcome::ok) {
                const auto [a, b] = splitter.crossing();
                const std::lock_guard lock(mutex);
                // Any other failure than a crossing is passed on as curve -1, which divide()
                // reports as a damaged mesh.
                crossings.push_back(outcome == csg::triangle_splitter::outcome::crossed ? crossing{from[a], from[b]}
                                                                                        : crossing{{-1, 0}, {-1, 0}});
                return;
            }
            const auto pieces = splitter.triangles();
            for (int t = 0; t < static_cast<int>(pieces.size()); ++t) {
                part made{{{}, polygon, csg::classification::none}, {}};
                for (int side = 0; side < 3; ++side) {
                    const int p = pieces[t][side], q = pieces[t][(side + 1) % 3];
                    made.piece.corners[side] = triangle.ids[splitter.used_for(p)];
                    const int line = splitter.line_on(t, side);
                    if (line < 0) continue;
                    const auto a = triangle.at(p), b = triangle.at(q), c = triangle.at(triangle.lines[line][0]),
                               d = triangle.at(triangle.lines[line][1]);
                    // The sign of the dot product tells whether the side runs with the curve or
                    // against it. A side from (0, 0) to (0.5, 0) on a line from (1, 0) to (0, 0)
                    // gives -0.5, thus `against`. As both are parallel, the skew of the triangle's
                    // coordinates doesn't change the sign.
                    const bool along = (b.u - a.u) * (d.u - c.u) + (b.v - a.v) * (d.v - c.v) > 0;
                    made.walls[side] = along ? wall::along : wall::against;
                }
                out.push_back(made);
            }
        },
        16);
    // Pieces and walls are filled together, since one index serves both. After a crossing they
    // lack the triangles that failed, and the next round replaces them.
    m_target.m_surface.pieces.clear();
    m_target.m_walls.clear();
    for (const part& p : parts) {
        m_target.m_surface.pieces.push_back(p.piece);
        m_target.m_walls.push_back(p.walls);
    }
    return crossings;
}

Status curve_divider::divide() {
    const auto crossed = [] { return Fail(Failure::Kind::NoResult, "The curve crosses itself."); };
    for (;;) {
        straighten();
        divide_stretches();
        number_points();
        for (surface_curve& curve : m_curves) {
            if (!leave_out_repetitions(curve)) return crossed();
            // A closed curve needs three points to enclose something, an open one two for a single
            // stretch.
            if (curve.points.size() < (curve.closed ? 3 : 2))
                return Fail(Failure::Kind::BadInput, "The curve is too small for the mesh, or lies off it.");
        }
        // Leaving out loops may have removed points, which must not stay in the list as corners
        // that no piece uses. Ids from the first numbering don't hold after this.
        number_points();
        const std::vector<crossing> crossings = split(collect());
        if (crossings.empty()) return {};
        // Only the first crossing is dealt with: taking out its loop shifts the indices that the
        // others refer to. Those that remain turn up again in the next round.
        const auto& [a, b] = crossings.front();
        if (a.curve < 0) return Fail(Failure::Kind::BadInput, "The mesh is damaged where the curve runs.");
        if (a.curve != b.curve) return Fail(Failure::Kind::BadInput, "The curves cross each other.");
        if (!leave_out_loop(m_curves[a.curve], std::min(a.index, b.index), std::max(a.index, b.index), false))
            return crossed();
    }
}

}  // namespace ml::vtk::poly
