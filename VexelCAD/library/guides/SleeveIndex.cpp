/*
 * Builds closed meshes from stacked rings of points in a sleeve's own axes, then moves them to
 * where the sleeve is. Star prisms and round bodies get their triangles from the same routine,
 * which needs rings that run counter-clockwise and are ordered by rising height, or the faces turn
 * inwards. For the slots, a column is laid around each sleeve first; each star is then cut to its
 * own column and freed of the others.
 */
#include "VexelCAD/library/guides/SleeveIndex.h"

#include <vtkNew.h>
#include <vtkPoints.h>

#include <cmath>

#include "VexelCAD/library/boolean/Boolean.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3d;

namespace {

constexpr double Beyond = 50;  ///< how far shapes reach into the open
constexpr double Above = 3;    ///< how far slots do, which can be seen there

/// Closed rings of as many points each, one above the other, with lids that meet the axis.
xPolyDataPtr Rings(const std::vector<std::vector<vec3d>>& rings) {
    const auto side = static_cast<long long>(rings.front().size()),
               last = side * (static_cast<long long>(rings.size()) - 1);
    vtkNew<vtkPoints> points;
    for (const auto& ring : rings)
        for (const vec3d& p : ring) points->InsertNextPoint(p.data());
    // The axis points follow the points of the rings, so a ring's point is still found at i plus a
    // multiple of side. Each takes its height from the first point of its ring, so the end rings
    // have to be flat.
    const long long low = points->InsertNextPoint(0, 0, rings.front()[0].z);
    const long long high = points->InsertNextPoint(0, 0, rings.back()[0].z);
    std::vector<ml::triangle_ids> triangles;
    for (long long i = 0; i < side; ++i) {
        const long long k = (i + 1) % side;
        triangles.push_back({k, i, low});
        triangles.push_back({last + i, last + k, high});
        for (long long ring = 0; ring < last; ring += side) {
            triangles.push_back({ring + i, ring + k, ring + side + k});
            triangles.push_back({ring + i, ring + side + k, ring + side + i});
        }
    }
    xPolyDataPtr mesh = MakePolyData();
    mesh->SetPoints(points);
    mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
    return mesh;
}

void Place(xPolyData* mesh, const GuideSleeve& sleeve) {
    const auto [z, x, y] = SleeveAxes(sleeve);
    for (ml::vec3f& p : mesh->Points()) p = ml::vec3f(sleeve.Origin + x * p.x + y * p.y + z * p.z);
    // The coordinates were written in place, so the mesh has to be told.
    mesh->PointsModified();
}

}  // namespace

xPolyDataPtr MakeStar(double low, double high, double reach, double width, int arms) {
    if (arms < 3) return MakePolyData();
    // The corner is where two neighbouring arms meet: four arms of width 1 put it 0.5 / sin 45° =
    // 0.71 from the axis.
    const double step = 2 * M_PI / arms, corner = width / (2 * std::sin(step / 2));
    if (corner >= reach) return MakePolyData();
    // The corner already lies width / (2 tan(step / 2)) along an arm, 0.5 for four arms of width
    // 1, so that the arm ends exactly at the reach.
    const double way = reach - width / (2 * std::tan(step / 2));
    const auto towards = [](double angle) { return vec3d(std::cos(angle), std::sin(angle), 0); };
    std::vector<std::vector<vec3d>> rings(2);
    for (int i = 0; i < arms; ++i) {
        // Half a step past y lies the notch after the first arm; the points before and after it
        // end the arms on its two sides.
        const double angle = (i + 0.5) * step + M_PI / 2;
        const vec3d inner = towards(angle) * corner;
        for (const vec3d& p :
             {inner + towards(angle - step / 2) * way, inner, inner + towards(angle + step / 2) * way}) {
            rings[0].emplace_back(p.x, p.y, low);
            rings[1].emplace_back(p.x, p.y, high);
        }
    }
    return Rings(rings);
}

xPolyDataPtr MakeSleeveSpace(const GuideSleeve& sleeve, const std::vector<std::pair<double, double>>& profile) {
    constexpr int Sides = 360;
    std::vector<std::vector<vec3d>> rings;
    for (const auto& [height, wider] : profile) {
        const double radius = sleeve.Diameter / 2 + wider;
        auto& ring = rings.emplace_back();
        for (int i = 0; i < Sides; ++i) {
            const double angle = 2 * M_PI * i / Sides;
            ring.emplace_back(radius * std::cos(angle), radius * std::sin(angle), height);
        }
    }
    xPolyDataPtr space = Rings(rings);
    Place(space.get(), sleeve);
    return space;
}

Result<std::vector<xPolyDataPtr>> MakeSleeveIndexes(const std::vector<SleeveIndex>& indexes, Job& job) {
    std::vector<xPolyDataPtr> columns, stars;
    for (const SleeveIndex& index : indexes)
        columns.push_back(
            MakeSleeveSpace(index.Sleeve, {{-Beyond, 0}, {0, 0}, {Beyond, Beyond * std::tan(index.Angle)}}));
    for (std::size_t i = 0; i < indexes.size(); ++i) {
        const SleeveIndex& index = indexes[i];
        // The 0.2 lets the star stick out of its column, which then shapes the ends of the slots:
        // diameter 6, depth 1 and angle 0 give 3.2 against a radius of 3.
        const double reach = index.Sleeve.Diameter / 2 + index.Depth * std::tan(index.Angle) + 0.2;
        xPolyData* const star = stars.emplace_back(MakeStar(-Above, index.Depth, reach, index.Width, index.Arms)).get();
        // An empty star stays in the list, so that the results match the indexes one to one.
        if (!star->HasPolys()) continue;
        Place(star, index.Sleeve);
        for (std::size_t k = 0; k < columns.size(); ++k) {
            if (job.IsCancelled()) return Cancelled();
            if (Status cut = xMeshLibrary::Combine(star, columns[k].get(),
                                                   k == i ? BooleanIntersection : BooleanDifference, job);
                !cut)
                return tl::unexpected(cut.error());
        }
    }
    return stars;
}
