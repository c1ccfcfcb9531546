/*
 * Times five mesh kernels against their counterparts in CGAL and VTK: building a search tree,
 * closest points, rays, welding and neighbour tables. The scan, the query points, the CGAL
 * triangles and the soup are made on first use and kept in static variables, so rivals work on the
 * same data. Welding also checks its result and marks the run as failed if the number of points is
 * wrong.
 */
#include <CGAL/AABB_traits.h>
#include <CGAL/AABB_tree.h>
#include <CGAL/AABB_triangle_primitive.h>
#include <CGAL/Simple_cartesian.h>
#include <benchmark/benchmark.h>
#include <vtkStaticCellLocator.h>
#include <vtkStaticCleanPolyData.h>

#include "VexelCAD/library/mesh/clean_polys.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/bench/Threads.h"

/// On a surface of 500,000 triangles that waves like a scan. The argument is the number of threads.
namespace {

xPolyData& Scan() {
    static const xPolyDataPtr mesh = MakeBall(354, 30, {}, 1.5f);
    return *mesh;
}

/// Points near the surface, as when one scan is compared with another.
const std::vector<vec3f>& Queries() {
    static const std::vector<vec3f> queries = [] {
        std::vector<vec3f> points = RandomPoints(1000000, 1);
        // The point keeps its direction and gets a new distance from the centre, taken from its
        // old x: 0.25 gives 29.5, and -0.5 gives 30.
        for (vec3f& p : points) p = normalized(p) * (29 + 2 * std::abs(p.x));
        return points;
    }();
    return queries;
}

using kernel = CGAL::Simple_cartesian<double>;
using triangle_list = std::vector<kernel::Triangle_3>;
using cgal_tree =
    CGAL::AABB_tree<CGAL::AABB_traits<kernel, CGAL::AABB_triangle_primitive<kernel, triangle_list::const_iterator>>>;

// The tree's primitives hold iterators into this list, so it has to outlive the trees and must not
// change once one is built.
const triangle_list& CgalTriangles() {
    static const triangle_list triangles = [] {
        triangle_list list;
        const auto point = [](const vec3f& p) { return kernel::Point_3(p.x, p.y, p.z); };
        for (const auto& [a, b, c] : Scan().Triangles())
            list.emplace_back(point(Scan().Points()[a]), point(Scan().Points()[b]), point(Scan().Points()[c]));
        return list;
    }();
    return triangles;
}
std::unique_ptr<cgal_tree> MakeCgalTree() {
    auto tree = std::make_unique<cgal_tree>(CgalTriangles().begin(), CgalTriangles().end());
    // CGAL would otherwise put off the building until the first query. Asked for here, its cost
    // falls into the building benchmark and not into the queries.
    tree->build();
    tree->accelerate_distance_queries();
    return tree;
}

vtkSmartPointer<vtkStaticCellLocator> MakeLocator() {
    const auto locator = vtkSmartPointer<vtkStaticCellLocator>::New();
    locator->SetDataSet(&Scan());
    // Built at once, so that the threads that query the locator later find it finished.
    locator->BuildLocator();
    return locator;
}

void BuildTree(benchmark::State& state) {
    const Threads threads(state);
    // DoNotOptimize keeps the compiler from dropping a result that nobody reads. The tree is a
    // temporary, so freeing it is timed too.
    for (auto _ : state) benchmark::DoNotOptimize(ml::rtree::triangles(Scan().Points(), Scan().Triangles()));
}
void BuildTreeCgal(benchmark::State& state) {
    const Threads threads(state);
    for (auto _ : state) benchmark::DoNotOptimize(MakeCgalTree());
}
void BuildTreeVtk(benchmark::State& state) {
    const Threads threads(state);
    for (auto _ : state) benchmark::DoNotOptimize(MakeLocator());
}

void ClosestPoints(benchmark::State& state) {
    const Threads threads(state);
    // Fetched before the loop, so that only the queries are timed. Each query writes to its own
    // place in `distances`, so the threads need no lock.
    const auto tree = Scan().polygon_tree();
    std::vector<float> distances(Queries().size());
    for (auto _ : state)
        ml::alg::parallel_for(
            static_cast<long>(distances.size()), [&](long i) { distances[i] = tree->closest(Queries()[i]).distance2; },
            256);
}
void ClosestPointsCgal(benchmark::State& state) {
    const Threads threads(state);
    // The library calls this function several times, to find the number of iterations and for each
    // number of threads. Being static, the tree is built only once.
    static const auto tree = MakeCgalTree();
    std::vector<double> distances(Queries().size());
    for (auto _ : state)
        ml::alg::parallel_for(
            static_cast<long>(distances.size()),
            [&](long i) {
                const vec3f& q = Queries()[i];
                distances[i] = tree->squared_distance({q.x, q.y, q.z});
            },
            256);
}
void ClosestPointsVtk(benchmark::State& state) {
    const Threads threads(state);
    static const auto locator = MakeLocator();
    std::vector<double> distances(Queries().size());
    for (auto _ : state)
        ml::alg::parallel_blocks(static_cast<long>(distances.size()), 256, [&](long begin, long end) {
            // FindClosestPoint uses the cell as working memory, so threads can't share one.
            // Working in blocks makes one cell serve up to 256 points instead of making one for
            // each point.
            vtkNew<vtkGenericCell> cell;
            for (long i = begin; i < end; ++i) {
                double q[3] = {Queries()[i].x, Queries()[i].y, Queries()[i].z}, near[3];
                vtkIdType id;
                int part;
                // The last argument receives the squared distance, so all three rivals compute the
                // same quantity.
                locator->FindClosestPoint(q, near, cell, id, part, distances[i]);
            }
        });
}

void Rays(benchmark::State& state) {
    const Threads threads(state);
    const auto tree = Scan().polygon_tree();
    std::vector<double> places(Queries().size());
    for (auto _ : state)
        ml::alg::parallel_for(
            static_cast<long>(places.size()),
            [&](long i) {
                places[i] = tree->first_hit({{1, 2, 3}, ml::vec3d(Queries()[i])}).t;
            },
            256);
}
void RaysCgal(benchmark::State& state) {
    const Threads threads(state);
    static const auto tree = MakeCgalTree();
    // Gives only the number of rays. Neighbouring elements of a vector<bool> share a byte, so
    // parallel tasks must not write to them; the hits go to DoNotOptimize instead.
    std::vector<bool> places(Queries().size());
    for (auto _ : state)
        ml::alg::parallel_for(
            static_cast<long>(places.size()),
            [&](long i) {
                const vec3f& q = Queries()[i];
                // The query point serves as the ray's direction, not as its target: the ray starts
                // at (1, 2, 3) and runs along q.
                benchmark::DoNotOptimize(tree->first_intersected_primitive(
                    kernel::Ray_3(kernel::Point_3(1, 2, 3), kernel::Vector_3(q.x, q.y, q.z))));
            },
            256);
}

// The scan with its triangles taken apart: each has three points of its own, so a corner shared by
// six triangles is there six times, with exactly the same coordinates.
vtkPolyData* Soup() {
    static const xPolyDataPtr soup = [] {
        std::vector<vec3f> points;
        std::vector<ml::triangle_ids> triangles;
        for (const auto& ids : Scan().Triangles()) {
            // Read before the corners are added: the third triangle finds six points and gets 6, 7
            // and 8.
            const long long first = static_cast<long long>(points.size());
            for (const long long id : ids) points.push_back(Scan().Points()[id]);
            triangles.push_back({first, first + 1, first + 2});
        }
        return MakeMesh(points, triangles);
    }();
    return soup.get();
}
void Weld(benchmark::State& state) {
    const Threads threads(state);
    const xPolyDataPtr output = MakePolyData();
    // Makes the soup before the clock starts; the loop then only gets the pointer.
    Soup();
    for (auto _ : state) ml::vtk::poly::merge_points(Soup(), output.get(), false);
    // Welding has to undo the soup exactly, so the scan's own number of points is the right
    // answer.
    if (output->GetNumberOfPoints() != Scan().GetNumberOfPoints()) state.SkipWithError("wrong number of points");
}
void WeldVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<vtkStaticCleanPolyData> filter;
    filter->SetInputData(Soup());
    // An absolute tolerance of 0 joins only points with equal coordinates, which is all the soup
    // needs.
    filter->ToleranceIsAbsoluteOn();
    filter->SetAbsoluteTolerance(0);
    for (auto _ : state) {
        // Without this the filter would count as up to date after the first round, and Update()
        // would do nothing.
        filter->Modified();
        filter->Update();
    }
    if (filter->GetOutput()->GetNumberOfPoints() != Scan().GetNumberOfPoints())
        state.SkipWithError("wrong number of points");
}

void Tables(benchmark::State& state) {
    const Threads threads(state);
    for (auto _ : state)
        benchmark::DoNotOptimize(
            ml::topology::point_poly_connectivity(Scan().Triangles(), static_cast<int>(Scan().GetNumberOfPoints())));
}
void TablesVtk(benchmark::State& state) {
    const Threads threads(state);
    vtkNew<vtkPolyData> mesh;
    // The links go into a copy that shares the scan's points and polygons. Its cells are built
    // before the loop, so that only the links are timed.
    mesh->vtkPolyData::ShallowCopy(&Scan());
    mesh->BuildCells();
    for (auto _ : state) mesh->BuildLinks();
}

// Rivals share the part of the name before the slash, so a filter such as "rays/" runs one
// comparison. Each case is registered with the thread counts that AtOneAndEight sets.
#define CASE(function, name) BENCHMARK(function)->Name(name)->Apply(AtOneAndEight)
CASE(BuildTree, "search tree/ours");
CASE(BuildTreeCgal, "search tree/CGAL");
CASE(BuildTreeVtk, "search tree/vtkStaticCellLocator");
CASE(ClosestPoints, "closest points/ours");
CASE(ClosestPointsCgal, "closest points/CGAL");
CASE(ClosestPointsVtk, "closest points/vtkStaticCellLocator");
CASE(Rays, "rays/ours");
CASE(RaysCgal, "rays/CGAL");
CASE(Weld, "weld/ours");
CASE(WeldVtk, "weld/vtkStaticCleanPolyData");
CASE(Tables, "neighbour tables/ours");
CASE(TablesVtk, "neighbour tables/BuildLinks");

}  // namespace
