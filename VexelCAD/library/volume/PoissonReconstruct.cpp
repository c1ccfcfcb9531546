/*
 * Rebuilds a mesh as a new surface: a Poisson surface is made from it, cut off at the old border
 * if asked, pulled back onto the old triangles, and thinned if it has too many. These steps work
 * on `made`, while a search tree over the old mesh tells the middle two where the old surface
 * lies. The output is written last, because it may be the mesh itself and must stay as it was
 * after a failure.
 */
#include "VexelCAD/library/volume/PoissonReconstruct.h"

#include <vtkPointData.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/library/boolean/SelfIntersection.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/remesh/Decimate.h"
#include "VexelCAD/library/volume/xPoissonReconstruction.h"

using ml::vec3f;

namespace xMeshLibrary {
namespace {

double Length(xPolyData* curve) {
    double sum = 0;
    const auto points = curve->Points();
    // The modulo joins the last point to the first, so the curve counts as closed.
    for (std::size_t i = 0; i < points.size(); ++i) sum += distance(points[i], points[(i + 1) % points.size()]);
    return sum;
}

/// The edges of the border that a new surface is to keep.
ml::rtree::segments KeptBorder(xPolyData* mesh) {
    std::vector<xPolyDataPtr> curves;
    BoundaryEdges(mesh, curves);
    if (curves.empty()) return {};
    const auto longest = std::ranges::max_element(curves, {}, [](const xPolyDataPtr& c) { return Length(c.get()); });
    const ml::rtree::points near((*longest)->Points());
    std::vector<vec3f> points;
    std::vector<std::array<int, 2>> ends;
    for (const xPolyDataPtr& curve : curves) {
        constexpr float Apart = 1;  // mm
        const auto own = curve->Points();
        const auto isNear = [&](const vec3f& p) { return bool(near.closest(p, Apart * Apart)); };
        // One point within reach is enough to keep a curve whole. The longest one passes too, as
        // its points are at distance 0 from themselves.
        if (std::ranges::none_of(own, isNear)) continue;
        // Indices run on through all curves: if 10 points are stored already, a curve of 3 adds
        // the edges 10-11, 11-12 and 12-10.
        const int first = static_cast<int>(points.size()), count = static_cast<int>(own.size());
        points.insert(points.end(), own.begin(), own.end());
        for (int i = 0; i < count; ++i) ends.push_back({first + i, first + (i + 1) % count});
    }
    return {points, ends};
}

/// Takes away what lies beyond the border: there the mesh is nearest at the border itself.
Status Clip(xPolyData* surface, const ml::rtree::triangles& mesh, const ml::rtree::segments& border) {
    const auto points = surface->Points();
    std::vector<float> beyond(points.size());
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            constexpr float Same = 1e-3f;  // mm
            // The distance to the border gives the size and the side gives the sign, so the values
            // pass through 0 at the border, where the cut is made.
            const float away = std::sqrt(border.closest(points[i]).distance2);
            beyond[i] = border.closest(mesh.closest(points[i]).point, Same * Same) ? away : -away;
        },
        256);
    return ml::cut::cut<float>(surface, beyond, 0, ml::csg::classification::below, surface, nullptr, false);
}

/// Cubes round what is sharp; the mesh knows better. But nothing slides along the surface to the rims of its holes, and
/// where triangles would pass through each other then, they stay where they were.
void MoveOnto(xPolyData* surface, const ml::rtree::triangles& mesh, Job& job) {
    surface->ComputeNormals(false);
    const auto* const normals = reinterpret_cast<const vec3f*>(surface->GetPointNormalsPointer());
    const auto points = surface->Points();
    const std::vector<vec3f> before(points.begin(), points.end());
    ml::alg::parallel_for(
        static_cast<long>(points.size()),
        [&](long i) {
            constexpr float Rounded = 0.25f;  // mm
            const auto found = mesh.closest(points[i], Rounded * Rounded);
            if (!found) return;
            const vec3f way = found.point - points[i];
            const float upright = std::abs(dot(normalized(way), normals[i]));
            // The weight is 0 up to a cosine of 0.3 between way and normal, and 1 from 0.7 on; 0.5
            // gives 2.5 * 0.5 - 0.75 = 0.5, half the way.
            points[i] += way * std::clamp(2.5f * upright - 0.75f, 0.f, 1.f);
        },
        256);
    const auto triangles = surface->Triangles();
    // Putting points back can make new crossings, hence the new tree and search in each round. It
    // ends, since a round only repeats after at least one more point went back, and none leaves
    // its old place again.
    for (bool back = true; back && !job.IsCancelled();) {
        back = false;
        const ml::rtree::triangles now(points, triangles);
        for (const int crossing : FindCrossingTriangles(points, triangles, now, {}, job))
            for (const long long id : triangles[crossing])
                if (!(points[id] == before[id])) points[id] = before[id], back = true;
    }
    // These normals belong to the places before the move.
    surface->GetPointData()->SetNormals(nullptr);
    surface->PointsModified();
}

/// Cubes half as large as the triangles show all that these do.
int Depth(xPolyData* mesh) {
    ml::box3f box;
    for (const vec3f& p : mesh->Points()) box.add(p);
    const vec3f size = box.max - box.min;
    // A box 100 mm long with edges of 2 mm on average asks for 100 cubes; log2 is 6.6, so the
    // depth is 7. The clamp keeps the depth from 5 to 9, and the least edge length avoids a
    // division by 0.
    const double cubes = 2 * std::max({size.x, size.y, size.z}) / std::max(MeanEdgeLength(mesh, false), 1e-6f);
    return static_cast<int>(std::ceil(std::log2(std::clamp(cubes, 32., 512.))));
}

}  // namespace

Status PoissonReconstruct(xPolyData* mesh, xPolyData* output, const ReconstructOptions& options, Job& job) {
    if (!mesh || !mesh->HasPointsPolys()) return Fail(Failure::Kind::BadInput, "The mesh has no triangles");
    const xPolyDataPtr made = MakePolyData();
    if (const Status done =
            xPoissonReconstruction::PoissonReconstruction(mesh, made.get(), {.depth = Depth(mesh), .scale = 1.2f}, job);
        !done)
        return done;
    const auto tree = mesh->polygon_tree();
    if (options.clipBoundary)
        if (const ml::rtree::segments border = KeptBorder(mesh); !border.empty())
            if (const Status done = Clip(made.get(), *tree, border); !done) return done;
    MoveOnto(made.get(), *tree, job);
    if (job.IsCancelled()) return Cancelled();
    const auto now = static_cast<double>(made->GetNumberOfPolys());
    // With 10000 old triangles and a growth of 1.2, 12000 are allowed; 30000 new ones then give a
    // reduction of 1 - 12000 / 30000 = 0.6.
    const double most = std::min(options.growth * static_cast<double>(mesh->GetNumberOfPolys()), options.most);
    if (now > most) {
        const xPolyDataPtr fewer = MakePolyData();
        if (const auto done = Decimate(made.get(), fewer.get(), static_cast<float>(1 - most / now), 1, true, job);
            !done)
            return tl::unexpected(done.error());
        // Unless this succeeds, the thinned surface is dropped and `made` keeps all its triangles.
        if (SmoothOutSelfIntersections(fewer.get(), job)) made->ShallowCopy(fewer.get());
    }
    if (job.IsCancelled()) return Cancelled();
    output->ShallowCopy(made.get());
    return {};
}

}  // namespace xMeshLibrary
