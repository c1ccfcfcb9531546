/*
 * Times the triangulation and CGAL's on the same input, first with points alone, then with a
 * closed outline around half of them. The input is made before the timed loop, and so is the
 * conversion to CGAL's points. The triangle counters show whether both did comparable work.
 */
#include "VexelCAD/library/plane/triangulate.h"

#include <CGAL/Constrained_Delaunay_triangulation_2.h>
#include <CGAL/Delaunay_triangulation_2.h>
#include <CGAL/Exact_predicates_inexact_constructions_kernel.h>
#include <benchmark/benchmark.h>

#include <random>

/// Points in the plane, one core.
namespace {

using kernel = CGAL::Exact_predicates_inexact_constructions_kernel;

// The seed is fixed, so both sides of a comparison and repeated runs get the same points.
std::vector<ml::plane::point> Points(long count) {
    std::mt19937 random(1);
    std::uniform_real_distribution<double> place(0, 1);
    std::vector<ml::plane::point> points(count);
    for (auto& p : points) p = {place(random), place(random)};
    return points;
}

/// The first points become a star-shaped outline around the others.
std::vector<ml::plane::segment> Loop(std::vector<ml::plane::point>& points, int sides) {
    std::vector<ml::plane::segment> loop(sides);
    for (int i = 0; i < sides; ++i) {
        // The radius goes from 0.8 to 1.2 around the middle of the unit square, whose corners are
        // about 0.71 away, so the other points stay inside. The outline runs anticlockwise.
        const double angle = 2 * M_PI * i / sides, r = 1 + 0.2 * std::sin(5 * angle);
        points[i] = {0.5 + r * std::cos(angle), 0.5 + r * std::sin(angle)};
        loop[i] = {i, (i + 1) % sides};
    }
    return loop;
}

void Ours(benchmark::State& state) {
    const auto points = Points(state.range(0));
    // Lives through all iterations, so later runs reuse the memory that the first one has claimed.
    ml::plane::triangulation t;
    for (auto _ : state) t.run(points);
    state.counters["triangles"] = static_cast<double>(t.triangles().size());
}
BENCHMARK(Ours)->Name("triangulated points/ours")->Arg(10)->Arg(100000)->Unit(benchmark::kMicrosecond);

void Cgal(benchmark::State& state) {
    std::vector<kernel::Point_2> points;
    for (const auto& [x, y] : Points(state.range(0))) points.emplace_back(x, y);
    std::size_t faces = 0;
    for (auto _ : state) {
        // Built anew in each iteration, so allocating and freeing its memory are timed too.
        const CGAL::Delaunay_triangulation_2<kernel> t(points.begin(), points.end());
        faces = t.number_of_faces();
    }
    state.counters["triangles"] = static_cast<double>(faces);
}
BENCHMARK(Cgal)->Name("triangulated points/CGAL")->Arg(10)->Arg(100000)->Unit(benchmark::kMicrosecond);

void OursOutline(benchmark::State& state) {
    auto points = Points(state.range(0));
    // Half of the points form the outline: with 20 points, 10 are on it and 10 inside.
    const auto loop = Loop(points, static_cast<int>(state.range(0)) / 2);
    ml::plane::triangulation t;
    // The time includes finding out which triangles lie inside.
    for (auto _ : state) t.run(points, loop, {.what = ml::plane::keep::inside});
    state.counters["triangles"] = static_cast<double>(t.triangles().size());
}
BENCHMARK(OursOutline)->Name("outline with points inside/ours")->Arg(20)->Arg(20000)->Unit(benchmark::kMicrosecond);

void CgalOutline(benchmark::State& state) {
    auto given = Points(state.range(0));
    const auto loop = Loop(given, static_cast<int>(state.range(0)) / 2);
    std::vector<kernel::Point_2> points;
    for (const auto& [x, y] : given) points.emplace_back(x, y);
    std::vector<std::pair<std::size_t, std::size_t>> sides;
    for (const auto& [a, b] : loop) sides.emplace_back(a, b);
    std::size_t faces = 0;
    for (auto _ : state) {
        CGAL::Constrained_Delaunay_triangulation_2<kernel> t;
        t.insert_constraints(points.begin(), points.end(), sides.begin(), sides.end());
        faces = t.number_of_faces();
    }
    // CGAL fills the convex hull, so the dents of the outline count here, while the counter of
    // OursOutline leaves them out.
    state.counters["triangles, outside too"] = static_cast<double>(faces);
}
BENCHMARK(CgalOutline)->Name("outline with points inside/CGAL")->Arg(20)->Arg(20000)->Unit(benchmark::kMicrosecond);

}  // namespace
