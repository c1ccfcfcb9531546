/*
 * Times wall thickness on a ball, against bare ray queries in a CGAL tree. Unlike the distances to
 * a standing scan, the search tree is built anew in each pass on both sides, since a thickness is
 * usually asked of a mesh just once changed. Both shoot the same number of rays from each point.
 */
#include <CGAL/AABB_face_graph_triangle_primitive.h>
#include <CGAL/AABB_traits.h>
#include <CGAL/AABB_tree.h>
#include <CGAL/Simple_cartesian.h>
#include <CGAL/Surface_mesh.h>
#include <benchmark/benchmark.h>

#include "VexelCAD/library/fit/WallThickness.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/bench/Threads.h"

namespace {

constexpr int Rays = 10;

/// As large as a crown, with 100,000 points.
const xPolyDataPtr& Crown() {
    // The widest way through is 10, less than the default limit of 15, so that limit doesn't
    // shorten the rays of the one side.
    static const xPolyDataPtr crown = MakeBall(224, 5, {}, 0.3f);
    return crown;
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    xMeshLibrary::ThicknessOptions options;
    options.rays = Rays;
    for (auto _ : state) {
        // A shallow copy shares the points and triangles, so little but the tree and the normals
        // is made again.
        const xPolyDataPtr fresh = MakePolyData();  // without a tree
        fresh->ShallowCopy(Crown().get());
        benchmark::DoNotOptimize(xMeshLibrary::WallThickness(fresh.get(), options));
    }
}

/// The search tree and the same number of rays, without what makes a thickness of them.
void Cgal(benchmark::State& state) {
    using kernel = CGAL::Simple_cartesian<double>;
    using surface = CGAL::Surface_mesh<kernel::Point_3>;
    using tree = CGAL::AABB_tree<CGAL::AABB_traits<kernel, CGAL::AABB_face_graph_triangle_primitive<surface>>>;
    const Threads threads(state);
    surface mesh;
    const auto points = Crown()->Points();
    for (const vec3f& p : points) mesh.add_vertex({p.x, p.y, p.z});
    for (const auto& [a, b, c] : Crown()->Triangles())
        mesh.add_face(surface::Vertex_index(static_cast<unsigned>(a)), surface::Vertex_index(static_cast<unsigned>(b)),
                      surface::Vertex_index(static_cast<unsigned>(c)));
    for (auto _ : state) {
        // Only the tree belongs to the timed part; the CGAL mesh is filled once before the loop.
        tree search(faces(mesh).first, faces(mesh).second, mesh);
        search.build();
        ml::alg::parallel_for(
            static_cast<long>(points.size()),
            [&](long i) {
                // The ball is centred on the origin, so the way inwards needs no normals.
                const vec3f inwards = normalized(-points[i]);
                for (int ray = 0; ray < Rays; ++ray) {
                    // The first ray goes straight in and the last is pushed aside by 0.45. The
                    // push lies in the xy plane rather than across the ray, so this is only
                    // roughly a cone.
                    const vec3f way = inwards + vec3f(std::cos(ray * 2.4f), std::sin(ray * 2.4f), 0) * (0.05f * ray);
                    // Starts 0.01 inside, as WallThickness does, or the ray would meet the
                    // triangles around its own point.
                    const vec3f from = points[i] + inwards * 0.01f;
                    benchmark::DoNotOptimize(search.first_intersection(
                        kernel::Ray_3({from.x, from.y, from.z}, kernel::Vector_3(way.x, way.y, way.z))));
                }
            },
            64);
    }
}

}  // namespace

BENCHMARK(Ours)->Name("thickness at 100,000 points/ours")->Apply(Once);
BENCHMARK(Cgal)->Name("thickness at 100,000 points/CGAL search tree")->Apply(Once);
