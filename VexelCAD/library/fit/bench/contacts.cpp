/*
 * Times the distances from a moving ball to a large standing one, with xMeshContacts and with a
 * CGAL tree. Both prepare their search before the timed loop, so only the queries of each step
 * count. Each step shifts the ball by another 0.01 along x, so no two ask for the same places.
 */
#include <CGAL/AABB_face_graph_triangle_primitive.h>
#include <CGAL/AABB_traits.h>
#include <CGAL/AABB_tree.h>
#include <CGAL/Simple_cartesian.h>
#include <CGAL/Surface_mesh.h>
#include <vtkMatrix4x4.h>

#include "VexelCAD/library/fit/PlacedMeshes.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/tests/shapes.h"
#include "testing/bench/Threads.h"

/// One step of a drag: how far each of 20,000 points of a crown is from a scan of 200,000 triangles. The yardstick only
/// finds distances, without a side.
namespace {

const xPolyDataPtr& Crown() {
    // Radius 5 at a height of 35.2 nominally leaves 0.2 to the scan of radius 30, so only the
    // lower side comes within the reach of 1 used below.
    static const xPolyDataPtr crown = MakeBall(100, 5, {0, 0, 35.2f}, 0.3f);
    return crown;
}
const xPolyDataPtr& Scan() {
    static const xPolyDataPtr scan = MakeBall(224, 30, {}, 0.3f);
    return scan;
}

void Ours(benchmark::State& state) {
    const Threads threads(state);
    const xMeshLibrary::xMeshContacts contacts(Scan().get());
    const vtkNew<vtkMatrix4x4> place;
    for (auto _ : state) {
        place->SetElement(0, 3, place->GetElement(0, 3) + 0.01);
        // Points farther than 1 away are given up early here, while the CGAL query has no such
        // limit.
        benchmark::DoNotOptimize(contacts.Measure(Crown().get(), place, 1));
    }
}

void Cgal(benchmark::State& state) {
    using kernel = CGAL::Simple_cartesian<double>;
    using surface = CGAL::Surface_mesh<kernel::Point_3>;
    using tree = CGAL::AABB_tree<CGAL::AABB_traits<kernel, CGAL::AABB_face_graph_triangle_primitive<surface>>>;
    const Threads threads(state);
    surface mesh;
    for (const vec3f& p : Scan()->Points()) mesh.add_vertex({p.x, p.y, p.z});
    for (const auto& [a, b, c] : Scan()->Triangles())
        mesh.add_face(surface::Vertex_index(static_cast<unsigned>(a)), surface::Vertex_index(static_cast<unsigned>(b)),
                      surface::Vertex_index(static_cast<unsigned>(c)));
    tree search(faces(mesh).first, faces(mesh).second, mesh);
    // CGAL would otherwise build its tree at the first query, within the timed loop.
    search.build();
    // Prepares a second structure of points on the surface, which gives each distance query a
    // close first guess.
    search.accelerate_distance_queries();
    const auto points = Crown()->Points();
    double shift = 0;
    for (auto _ : state) {
        shift += 0.01;
        ml::alg::parallel_for(
            static_cast<long>(points.size()),
            [&](long i) {
                const vec3f& p = points[i];
                benchmark::DoNotOptimize(search.squared_distance({p.x + shift, p.y, p.z}));
            },
            64);
    }
}

}  // namespace

BENCHMARK(Ours)->Name("contacts of a dragged crown/ours")->Apply(AtOneAndEight);
BENCHMARK(Cgal)->Name("contacts of a dragged crown/CGAL search tree")->Apply(AtOneAndEight);
