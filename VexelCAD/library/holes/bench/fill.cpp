/*
 * Measures hole filling against CGAL in speed and quality on three inputs: one large round hole, a
 * ball with many bites, and a cast. Each benchmark fills inside the timed loop and judges the last
 * result after it, through counters that show beside the times. Input meshes are built once and
 * shared, so a filler that changes its mesh gets a new one in each round, with the clock paused.
 */
#include <CGAL/Polygon_mesh_processing/border.h>
#include <CGAL/Polygon_mesh_processing/triangulate_hole.h>
#include <CGAL/Simple_cartesian.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>

#include <cmath>

#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/remesh/crossings.h"
#include "testing/bench/Cast.h"
#include "testing/bench/Threads.h"

/// The cap missing from a ball of 10 mm, whose rim has 800 edges. The filled surface should be the ball's again.
namespace {

using ml::vec3f, ml::triangle_ids;
constexpr int Around = 800;
constexpr double Radius = 10;

struct Ball {
    std::vector<vec3f> points;
    std::vector<triangle_ids> triangles;
};

/// A band of rows around the opening; `height` is the rim's distance from the equator, as an angle.
const Ball& Opened() {
    // Built at the first call and shared by both benchmarks of this hole.
    static const Ball ball = [] {
        Ball b;
        constexpr int Rows = 8;
        // The step between rows, as an angle, is as long as an edge of the rim: 2 * pi * cos(0.6)
        // / 800 is about 0.0065, or 0.065 mm on the ball.
        const double height = 0.6, step = 2 * M_PI * std::cos(height) / Around;
        for (int i = 0; i < Rows; ++i)
            for (int k = 0; k < Around; ++k) {
                // Each row is turned by half an edge against the one above, so a point sits below
                // the middle of an edge and the triangles come out even.
                const double up = height - i * step, at = 2 * M_PI * (k + i * 0.5) / Around;
                b.points.emplace_back(static_cast<float>(Radius * std::cos(up) * std::cos(at)),
                                      static_cast<float>(Radius * std::cos(up) * std::sin(at)),
                                      static_cast<float>(Radius * std::sin(up)));
            }
        for (long long i = 0; i + 1 < Rows; ++i)
            for (long long k = 0; k < Around; ++k) {
                // The remainder joins the last point of a row to its first. Point c lies below and
                // between a and b1, so both triangles face outwards.
                const long long a = i * Around + k, b1 = i * Around + (k + 1) % Around, c = a + Around, d = b1 + Around;
                b.triangles.push_back({a, c, b1});
                b.triangles.push_back({b1, c, d});
            }
        return b;
    }();
    return ball;
}

/// How far new points are from the ball, and the smallest angle.
void Judge(benchmark::State& state, const std::vector<ml::vec3d>& points,
           const std::vector<std::array<int, 3>>& triangles) {
    // Only corners of the new triangles are measured. Rim points among them lie on the ball up to
    // rounding, so the largest error comes from added points.
    double off = 0, sharpest = 180;
    for (const auto& t : triangles)
        for (int k = 0; k < 3; ++k) {
            const ml::vec3d a = points[t[k]], u = normalized(points[t[(k + 1) % 3]] - a),
                            v = normalized(points[t[(k + 2) % 3]] - a);
            off = std::max(off, std::abs(length(a) - Radius));
            // Rounding can push the product of two unit vectors just past 1, where acos would give
            // NaN; hence the clamp.
            sharpest = std::min(sharpest, std::acos(std::clamp(dot(u, v), -1., 1.)) * 180 / M_PI);
        }
    // Lengths are in millimetres: a point 0.002 off the ball shows as 2.
    state.counters["error um"] = 1000 * off;
    state.counters["smallest angle"] = sharpest;
    state.counters["triangles"] = static_cast<double>(triangles.size());
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    const Ball& ball = Opened();
    // Filling doesn't change the ball here, so this table is built once and stays out of the
    // measured time.
    const ml::topology::point_poly_connectivity around(ball.triangles, static_cast<int>(ball.points.size()));
    const ml::holes::surface s{ball.points, ball.triangles, around, {}};
    ml::holes::filling result;
    for (auto _ : state) {
        // Finding the rims is timed here, whereas the CGAL run looks for its rim with the clock
        // paused.
        const auto rims = ml::holes::find_rims(s);
        int top = 0;
        // The band is open at both ends and has two rims. The upper one is row 0 with the ids 0 to
        // 799; the lower one starts at 5600.
        for (int i = 0; i < rims.size(); ++i)
            if (rims[i][0] < Around) top = i;
        result = ml::holes::fill_rim(s, rims[top], {.density = 1.15}).value();
    }
    // The triangles count the ball's points first and the new ones after them, so the points are
    // joined in that order.
    std::vector<ml::vec3d> points;
    for (const vec3f& p : ball.points) points.emplace_back(p);
    for (const vec3f& p : result.points) points.emplace_back(p);
    Judge(state, points, result.triangles);
}
BENCHMARK(Ours)->Name("hole of 800 edges/ours")->Apply(AtOneAndEight);

void Cgal(benchmark::State& state) {
    using kernel = CGAL::Simple_cartesian<double>;
    using surface = CGAL::Surface_mesh<kernel::Point_3>;
    const Ball& ball = Opened();
    std::vector<ml::vec3d> points;
    std::vector<std::array<int, 3>> triangles;
    // Filling adds to the mesh, so each round needs a new one. Building it and reading it back are
    // kept out of the time.
    for (auto _ : state) {
        state.PauseTiming();
        surface mesh;
        std::vector<surface::Vertex_index> ids;
        for (const vec3f& p : ball.points) ids.push_back(mesh.add_vertex({p.x, p.y, p.z}));
        for (const auto& [a, b, c] : ball.triangles) mesh.add_face(ids[a], ids[b], ids[c]);
        // One halfedge names the whole hole, so whichever one on the upper rim is found last will
        // do. Vertices were added in the ball's order, which lets the test for ids below 800 work
        // here too.
        surface::Halfedge_index rim;
        for (const auto h : mesh.halfedges())
            if (mesh.is_border(h) && mesh.target(h).idx() < Around) rim = h;
        std::vector<surface::Face_index> faces;
        std::vector<surface::Vertex_index> added;
        state.ResumeTiming();
        CGAL::Polygon_mesh_processing::triangulate_refine_and_fair_hole(mesh, rim, std::back_inserter(faces),
                                                                        std::back_inserter(added));
        state.PauseTiming();
        // Emptied in each round, so that only the last filling is judged.
        points.clear();
        triangles.clear();
        for (const auto v : mesh.vertices())
            points.emplace_back(mesh.point(v).x(), mesh.point(v).y(), mesh.point(v).z());
        // Only faces made by the filling are taken, as in the other run. Their vertex numbers
        // serve as places in the list of points, which needs numbering without gaps.
        for (const auto f : faces) {
            std::array<int, 3> t;
            int k = 0;
            for (const auto v : mesh.vertices_around_face(mesh.halfedge(f))) t[k++] = static_cast<int>(v.idx());
            triangles.push_back(t);
        }
        state.ResumeTiming();
    }
    Judge(state, points, triangles);
}
BENCHMARK(Cgal)->Name("hole of 800 edges/CGAL")->Apply(Once);

/// A ball with pieces bitten out, as a scan has them. The error is the missing or added volume.
xPolyData& Bitten() {
    static const xPolyDataPtr mesh = [] {
        const xPolyDataPtr ball = MakeBall(130, Radius);
        const std::vector<vec3f> bites = RandomPoints(40, 1);
        std::vector<triangle_ids> kept;
        // A bite is centred on the ball's surface in the direction of a random point, and its
        // radius is at least 0.2: b.x = -0.5 gives 0.7. Only a triangle's first corner is tested,
        // which leaves the rims jagged. Bites may overlap.
        for (const auto& t : ball->Triangles())
            if (std::ranges::none_of(bites, [&](const vec3f& b) {
                    return distance(normalized(b) * float(Radius), ball->Points()[t[0]]) < 0.2f + std::abs(b.x);
                }))
                kept.push_back(t);
        xPolyDataPtr bitten = MakeMesh({ball->Points().begin(), ball->Points().end()}, kept);
        // The corners inside the bites have lost their triangles and would otherwise stay as loose
        // points.
        xMeshLibrary::RemoveUnusedPoints(bitten.get());
        return bitten;
    }();
    return *mesh;
}
void JudgeVolume(benchmark::State& state, xPolyData& mesh) {
    // The yardstick is the same ball before the bites, not the exact sphere, so the ball's own
    // flat triangles don't count as error. A volume of 0.98 of the whole gives 20.
    static const double whole = MakeBall(130, Radius)->ComputeVolume();
    state.counters["error permille"] = 1000 * std::abs(mesh.ComputeVolume() / whole - 1);
    state.counters["triangles"] = static_cast<double>(mesh.GetNumberOfPolys());
}

using CgalSurface = CGAL::Surface_mesh<CGAL::Simple_cartesian<double>::Point_3>;

CgalSurface ForCgal(xPolyData& from) {
    CgalSurface mesh;
    for (const vec3f& p : from.Points()) mesh.add_vertex({p.x, p.y, p.z});
    // Vertices get their numbers in the order they are added, so an id of our mesh is also the
    // number of the vertex there.
    const auto id = [](long long i) { return CgalSurface::Vertex_index(static_cast<unsigned>(i)); };
    for (const auto& [a, b, c] : from.Triangles()) mesh.add_face(id(a), id(b), id(c));
    return mesh;
}

xPolyDataPtr FromCgal(const CgalSurface& mesh) {
    std::vector<vec3f> points;
    std::vector<triangle_ids> triangles;
    for (const auto v : mesh.vertices())
        points.push_back(vec3f(ml::vec3d(mesh.point(v).x(), mesh.point(v).y(), mesh.point(v).z())));
    for (const auto f : mesh.faces()) {
        // From one halfedge of the face, its two ends and the end of the next give the corners in
        // the face's own order, which keeps the facing.
        const auto h = mesh.halfedge(f);
        triangles.push_back({mesh.source(h), mesh.target(h), mesh.target(mesh.next(h))});
    }
    return MakeMesh(points, triangles);
}

/// Both get a mesh of their own kind that they have never seen.
xPolyDataPtr FillOurs(benchmark::State& state, xPolyData& open) {
    const Threads threads(state);
    xPolyDataPtr mesh;
    for (auto _ : state) {
        state.PauseTiming();
        // Filling works in place, so each round starts from the open mesh again; the shared one
        // stays open for other runs.
        mesh = Fresh(&open);
        state.ResumeTiming();
        if (!xMeshLibrary::FillAllHoles(mesh.get())) state.SkipWithError("failed");
    }
    return mesh;
}
xPolyDataPtr FillCgal(benchmark::State& state, xPolyData& open) {
    CgalSurface mesh;
    for (auto _ : state) {
        state.PauseTiming();
        mesh = ForCgal(open);
        state.ResumeTiming();
        // The rims are collected before the first is filled, so the mesh isn't searched while it
        // changes. This search is part of the measured time.
        std::vector<CgalSurface::Halfedge_index> rims;
        CGAL::Polygon_mesh_processing::extract_boundary_cycles(mesh, std::back_inserter(rims));
        for (const auto rim : rims) {
            std::vector<CgalSurface::Face_index> faces;
            std::vector<CgalSurface::Vertex_index> added;
            CGAL::Polygon_mesh_processing::triangulate_refine_and_fair_hole(mesh, rim, std::back_inserter(faces),
                                                                            std::back_inserter(added));
        }
    }
    // Turned back into our kind of mesh after the loop, so that both results go through the same
    // judge and the conversion costs no measured time.
    return FromCgal(mesh);
}

void ManyOurs(benchmark::State& state) {
    JudgeVolume(state, *FillOurs(state, Bitten()));
}
BENCHMARK(ManyOurs)->Name("holes of a ball/ours")->Apply(AtOneAndEight);
void ManyCgal(benchmark::State& state) {
    JudgeVolume(state, *FillCgal(state, Bitten()));
}
BENCHMARK(ManyCgal)->Name("holes of a ball/CGAL")->Apply(AtOneAndEight);

/// How many triangles more pass through each other than before.
void JudgeCrossings(benchmark::State& state, xPolyData& mesh) {
    const auto count = [](xPolyData& m) {
        return static_cast<double>(ml::csg::find_crossings(m.Points(), m.Triangles()).size());
    };
    // The cast may have crossings of its own, so these are taken off: 12 before and 15 after give
    // 3. Counting happens after the timed loop.
    state.counters["error crossings"] = count(mesh) - count(*Cast());
    state.counters["triangles"] = static_cast<double>(mesh.GetNumberOfPolys());
}
void CastOurs(benchmark::State& state) {
    JudgeCrossings(state, *FillOurs(state, *Cast()));
}
BENCHMARK(CastOurs)->Name("holes of a cast/ours")->Apply(AtOneAndEight);
void CastCgal(benchmark::State& state) {
    JudgeCrossings(state, *FillCgal(state, *Cast()));
}
BENCHMARK(CastCgal)->Name("holes of a cast/CGAL")->Apply(AtOneAndEight);

}  // namespace
