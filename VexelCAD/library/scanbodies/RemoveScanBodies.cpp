/*
 * Cuts the standing scan bodies out of a scan and closes the places that they leave. Each body
 * becomes a room with a signed distance, and every point of the scan gets the least distance to
 * all rooms, along whose zero line the mesh is cut. The same rooms then tell which rims the cut
 * has made, so that only those are filled. The distances are used once more at the end, to keep
 * the values of points within a body from getting onto the new surface.
 */
#include "VexelCAD/library/scanbodies/RemoveScanBodies.h"

#include <vtkPointData.h>
#include <vtkPoints.h>

#include "VexelCAD/library/curves/shape/Polygon2D.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/holes/FillAllHoles.h"
#include "VexelCAD/library/holes/RemoveComponents.h"
#include "VexelCAD/library/ml/parallel.h"
#include "VexelCAD/library/ml/polygon.h"
#include "VexelCAD/library/ml/topology.h"

using ml::vec3d;
using ml::vec3f;

namespace {

/// The room that a scan body takes up, seen along its axis, with what lies under its head.
class room {
public:
    room(const StandingScanBody& body, double clear) : m_back(body.pose.Inverse()), m_clear(clear) {
        vtkNew<vtkPoints> shadow, outline;
        for (const vec3f& p : body.mesh->Points()) {
            shadow->InsertNextPoint(p.x, p.y, 0);
            m_top = std::max<double>(m_top, p.z);
        }
        // The hull of the shadow is convex, so hollows in the sides of a body belong to its room,
        // too.
        xMeshLibrary::GrahamScanConvexHull2D(shadow, outline);
        for (vtkIdType i = 0; i < outline->GetNumberOfPoints(); ++i) m_outline.emplace_back(outline->GetPoint(i));
    }
    /// Below 0 within.
    double From(const vec3f& place) const {
        constexpr double Deep = 4;  // under the platform there is no gum
        const vec3d p = m_back(vec3d(place));
        // Fewer than three points enclose nothing, so each place then counts as outside and, with
        // `clear` above 0, nothing is cut.
        if (m_outline.size() < 3) return m_clear;
        // The greatest of the three decides, so a place is within only if it is so by all of them.
        // With `clear` 0.3, a place 1 mm inside the outline and 2 mm under the top gets -1.3.
        // `clear` widens the sides and the top, but not the bottom.
        return std::max({-ml::geom::room_inside(m_outline, p) - m_clear, p.z - m_top - m_clear, -Deep - p.z});
    }

private:
    teeth::ToothPose m_back;
    std::vector<vec3d> m_outline;
    double m_top = 0;
    const double m_clear;
};

float FromAll(const std::vector<room>& rooms, const vec3f& place) {
    // Without any room, this value stays and keeps the whole scan.
    double least = 1e3;
    for (const room& one : rooms) least = std::min(least, one.From(place));
    return static_cast<float>(least);
}

/// Only points of rims that were cut around scan bodies are free.
std::vector<unsigned char> HoldOtherHoles(xPolyData& open, const std::vector<room>& rooms) {
    constexpr float AtCut = 0.05f, Far = 4;  // a rim that leads farther away is the end of the scan
    const auto points = open.Points();
    std::vector<unsigned char> held(points.size(), 1);
    const auto rims = ml::topology::compute_boundary_paths(open.Triangles(), *open.point_poly_connectivity());
    for (int i = 0; i < rims.size(); ++i) {
        float nearest = Far, farthest = 0;
        for (const int id : rims[i]) {
            const float way = std::abs(FromAll(rooms, points[id]));
            nearest = std::min(nearest, way), farthest = std::max(farthest, way);
        }
        // A rim with ways from 0 to 1.5 was cut and becomes free. One from 0 to 9 runs on along
        // the scan's end and stays held, as does one that comes no nearer than 2.
        if (nearest < AtCut && farthest < Far)
            for (const int id : rims[i]) held[id] = 0;
    }
    return held;
}

/// Each point gets the values of the nearest one of the scan that `ways` doesn't lead into a scan body.
void TakeValues(xPolyData& scan, const std::vector<float>& ways, xPolyData& gum) {
    vtkPointData *const from = scan.GetPointData(), *const to = gum.GetPointData();
    if (from->GetNumberOfArrays() == 0) return;
    std::vector<vec3f> left;
    std::vector<vtkIdType> ids;
    const auto points = scan.Points();
    for (std::size_t i = 0; i < points.size(); ++i)
        if (ways[i] > 0) left.push_back(points[i]), ids.push_back(static_cast<vtkIdType>(i));
    // The tree numbers only the points that were left, so `ids` has to lead from its answers back
    // to the scan's points.
    const ml::rtree::points tree(left);
    const auto own = gum.Points();
    std::vector<int> nearest(own.size());
    ml::alg::parallel_for(static_cast<long>(own.size()), [&](long i) { nearest[i] = tree.closest(own[i]).id; });
    to->Initialize();
    to->CopyNormalsOff();  // the new surface has its own
    to->CopyAllocate(from, gum.GetNumberOfPoints());
    for (std::size_t i = 0; i < own.size(); ++i) to->CopyData(from, ids[nearest[i]], static_cast<vtkIdType>(i));
}

}  // namespace

Result<xPolyDataPtr> RemoveScanBodies(xPolyData* scan, const std::vector<StandingScanBody>& bodies, Job& job,
                                      double clear) {
    std::vector<room> rooms;
    for (const StandingScanBody& body : bodies) rooms.emplace_back(body, clear);
    const auto points = scan->Points();
    std::vector<float> ways(points.size());
    ml::alg::parallel_for(static_cast<long>(points.size()), [&](long i) { ways[i] = FromAll(rooms, points[i]); });
    xPolyDataPtr gum = MakePolyData();
    Status done = ml::cut::cut<float>(scan, ways, 0, ml::csg::classification::above, gum.get(), nullptr, false);
    if (!done) return tl::unexpected(done.error());
    constexpr int Crumbs = 200;  // triangles
    xMeshLibrary::RemoveSpecks(gum.get(), Crumbs);
    if (!gum->HasPointsPolys()) return Fail(Failure::Kind::NoResult, "Nothing is left of the scan.");
    std::vector<unsigned char> held = HoldOtherHoles(*gum, rooms);
    done = xMeshLibrary::FillHoles(gum.get(), held, job);
    if (!done) return tl::unexpected(done.error());
    TakeValues(*scan, ways, *gum);
    return gum;
}
