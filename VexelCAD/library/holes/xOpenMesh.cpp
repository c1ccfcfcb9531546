/*
 * Keeps a working copy of a mesh, finds the rims of its holes and closes those that a caller picks
 * by index, size, place or mask. Collecting stores each rim as a list of point ids. The picking
 * methods measure these rims on the mesh as it is now, turn what matches into a list of indices
 * and hand that to Fill, which computes the patches and rewrites the mesh. The methods are const
 * although they change the mesh, because it is held through a pointer. A list has to be collected
 * before a hole can be picked from it.
 */
#include "VexelCAD/library/holes/xOpenMesh.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <functional>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/PointStatistics.h"
#include "VexelCAD/library/holes/fill_rim.h"
#include "VexelCAD/library/holes/write_mesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/remesh/CollapseBoundaryEdges.h"
#include "VexelCAD/library/remesh/Decimater.h"
#include "VexelCAD/library/remesh/IsotropicRemesher.h"

using namespace ml::holes;
using ml::vec3f;

namespace {

template <class Fits>
std::vector<int> first_that(int count, Fits&& fits) {
    // The lowest index that fits comes back alone. Without a match the list is empty, which Fill
    // takes as nothing to do and reports as success.
    for (int i = 0; i < count; ++i)
        if (fits(i)) return {i};
    return {};
}

}  // namespace

xOpenMesh::xOpenMesh(xPolyData* source) : m_mesh(MakePolyData()) {
    if (source) xMeshLibrary::CopyMesh(source, m_mesh.get(), false, false);
}

void xOpenMesh::GetPolyData(xPolyData* target) const {
    if (target) xMeshLibrary::CopyMesh(m_mesh.get(), target, false, false);
}

xOpenMesh::rims xOpenMesh::Collect() const {
    const auto around = m_mesh->point_poly_connectivity();
    return find_rims({m_mesh->Points(), m_mesh->Triangles(), *around, {}});
}

// Reads the current points through the stored ids. The centroid is the plain mean of the rim's
// points, so a densely divided stretch pulls it closer. A unit square with four points gives 4
// edges, a perimeter of 4, a diagonal of about 1.41 and a centroid in its middle.
xOpenMesh::HoleInfo xOpenMesh::Measure(std::span<const int> rim) const {
    const auto points = m_mesh->Points();
    HoleInfo info;
    info.edgeCount = rim.size();
    ml::box3f box;
    for (std::size_t i = 0; i < rim.size(); ++i) {
        const vec3f p = points[rim[i]];
        // The modulo pairs the last point with the first, which adds the edge that closes the rim.
        info.perimeter += distance(p, points[rim[(i + 1) % rim.size()]]);
        info.centroid += p / static_cast<float>(rim.size());
        box.add(p);
    }
    info.diagonal = length(box.max - box.min);
    return info;
}

// Patches are all computed against the same unchanged surface and merged in one go at the end. An
// error or a cancelled job therefore returns before the mesh is touched.
Status xOpenMesh::Fill(const rims& from, const std::vector<int>& holes, const recipe& how,
                       std::vector<std::array<int, 3>>* triangles, Job& job) const {
    if (holes.empty()) return {};
    const auto around = m_mesh->point_poly_connectivity();
    const surface s{m_mesh->Points(), m_mesh->Triangles(), *around, {}};
    std::vector<filling> fillings;
    for (const int hole : holes) {
        // An edge on an open rim has one triangle, and a second one once the hole is closed.
        // Testing the rim's first edge is enough to skip holes that were filled since the list was
        // collected, so the list can be used for several calls.
        if (s.triangles_at(from[hole][0], from[hole][1]) != 1) continue;  // filled meanwhile
        auto one = fill_rim(s, from[hole],
                            {.how = shape::taut,
                             .refine = how.refine,
                             .weights = how.byArea ? weigh::angle_and_area : weigh::angle_first,
                             .area_scale = how.areaScale},
                            job);
        if (!one) return tl::unexpected(one.error());
        if (triangles) triangles->insert(triangles->end(), one->triangles.begin(), one->triangles.end());
        fillings.push_back(std::move(*one));
    }
    const merged all = merge(s, fillings);
    write_mesh(all.points, all.triangles, m_mesh.get());
    return {};
}

Status xOpenMesh::FillAllHoles(bool keepLargest, Job& job) const {
    int largest = -1;
    // Size means perimeter here. The comparison is strict, so the first of equals is spared:
    // perimeters 12, 30 and 30 give index 1, and holes 0 and 2 are filled. Without keepLargest the
    // index stays -1, which excludes no hole.
    for (int i = 0; keepLargest && i < m_holes.size(); ++i)
        if (largest < 0 || GetHoleInfo(i).perimeter > GetHoleInfo(largest).perimeter) largest = i;
    std::vector<int> holes;
    for (int i = 0; i < m_holes.size(); ++i)
        if (i != largest) holes.push_back(i);
    return Fill(m_holes, holes, {}, nullptr, job);
}

Status xOpenMesh::FillHole(int index, Job& job) const {
    // A bad index is an error, unlike a search by figures that finds no hole, which succeeds and
    // does nothing.
    if (index < 0 || index >= m_holes.size()) return Fail(Failure::Kind::BadInput, "Cannot fill hole. Index invalid.");
    return Fill(m_holes, {index}, {}, nullptr, job);
}

Status xOpenMesh::FillHole(int edgeCount, float perimeter, int countTolerance, float perimeterTolerance,
                           Job& job) const {
    const auto fits = [&](int i) {
        const HoleInfo hole = GetHoleInfo(i);
        // Both comparisons are strict, so a tolerance of 0 matches nothing and a count tolerance
        // of 1 demands the exact count. With 40 edges and a tolerance of 2, rims of 39 to 41 fit.
        // The cast keeps the difference signed, as 38 - 40 has to give -2.
        return std::abs(static_cast<long>(hole.edgeCount) - edgeCount) < countTolerance &&
               std::abs(hole.perimeter - perimeter) < perimeterTolerance;
    };
    return Fill(m_holes, first_that(m_holes.size(), fits), {}, nullptr, job);
}

Status xOpenMesh::FillHole(vtkPoints* loop, int countTolerance, float perimeterTolerance, Job& job) const {
    if (!loop || loop->GetNumberOfPoints() == 0) return {};
    // The number of points serves as the number of edges, since a closed loop has as many of one
    // as of the other.
    return FillHole(static_cast<int>(loop->GetNumberOfPoints()), xMeshLibrary::LoopLength(loop, true), countTolerance,
                    perimeterTolerance, job);
}

Status xOpenMesh::FillHoles(xPolyData* curves, int countTolerance, float perimeterTolerance, Job& job) const {
    std::vector<xPolyDataPtr> loops;
    if (curves) xMeshLibrary::ExtractCurves(curves, loops);
    // Each loop is filled and written before the next is looked up, so those ahead of a failure
    // stay filled. Loops that match no hole are passed over, and a second loop that matches the
    // same hole changes nothing.
    for (const xPolyDataPtr& loop : loops)
        if (const Status done = FillHole(loop->GetPoints(), countTolerance, perimeterTolerance, job); !done)
            return done;
    return {};
}

Status xOpenMesh::FillHole(const float* center, float distanceTolerance, Job& job) const {
    // List order decides, not nearness: with a tolerance of 5, a hole 4 away wins over a later one
    // that is 1 away. A filled hole stays in the list and can still be the match, and then nothing
    // happens.
    const auto fits = [&](int i) { return distance(GetHoleInfo(i).centroid, vec3f(center)) < distanceTolerance; };
    return Fill(m_holes, first_that(m_holes.size(), fits), {}, nullptr, job);
}

Status xOpenMesh::XFillHole(int edgeCount, int countTolerance, const float* center, float distanceTolerance, bool fair,
                            std::vector<std::array<int, 3>>* triangles, Job& job) const {
    const auto fits = [&](int i) {
        const HoleInfo hole = Measure(m_xHoles[i]);
        return distance(hole.centroid, vec3f(center)) < distanceTolerance &&
               std::abs(static_cast<long>(hole.edgeCount) - edgeCount) < countTolerance;
    };
    // The caller's fair flag becomes the recipe's refine. Unlike the plain fillings, these weigh
    // area as well as angle, with the scale that was set before.
    return Fill(m_xHoles, first_that(m_xHoles.size(), fits), {fair, true, m_areaScale}, triangles, job);
}

Status xOpenMesh::XFillAllHolesProtection(const std::vector<unsigned char>& protection, Job& job) const {
    std::vector<int> holes;
    // The rim's first point decides for the whole hole. A point beyond the end of the mask counts
    // as unprotected, so an empty mask fills every hole in the list. The recipe leaves the area
    // scale at 1.
    for (int i = 0; i < m_xHoles.size(); ++i)
        if (const std::size_t first = m_xHoles[i][0]; first >= protection.size() || protection[first] == 0)
            holes.push_back(i);
    return Fill(m_xHoles, holes, {true, true}, nullptr, job);
}

Status xOpenMesh::CollapseShortBoundaryEdges(double maxLength) const {
    const xPolyDataPtr border = MakePolyData();
    xMeshLibrary::BoundaryEdges(m_mesh.get(), border.get());
    return xMeshLibrary::CollapseBoundaryEdges(m_mesh.get(), border.get(), static_cast<float>(maxLength), true);
}

Status xOpenMesh::CollapseShortBoundaryEdges(double maxLength, std::vector<unsigned char>& protection) const {
    // The mesh is passed as source and as target, here and in the remeshing calls below, so the
    // result takes the place of the working copy.
    return ml::vtk::poly::collapse_short_boundary_edges(m_mesh.get(), m_mesh.get(), protection,
                                                        static_cast<float>(maxLength));
}

Status xOpenMesh::IsotropicRemesh(double targetLength, std::vector<unsigned char>& protection, bool splitCollapseOnly,
                                  bool projectToSurface, int iterations, bool smooth, Job& job) const {
    return xOpenMeshLibrary::IsotropicRemesher(m_mesh.get(), targetLength, protection, m_mesh.get(), splitCollapseOnly,
                                               projectToSurface, iterations, smooth, job);
}

Status xOpenMesh::EqualizeValence(double length, std::vector<unsigned char>& protection, bool unused,
                                  bool projectToSurface, int iterations, bool smooth, Job& job) const {
    return xOpenMeshLibrary::EqualizeValences(m_mesh.get(), length, protection, m_mesh.get(), unused, projectToSurface,
                                              iterations, smooth, job);
}

Status xOpenMesh::Decimate(double ratio, std::vector<unsigned char>& protection, bool toFaceCount,
                           double maxAspectRatio, double maxEdgeLength, Job& job) const {
    return xOpenMeshLibrary::Decimater(m_mesh.get(), m_mesh.get(), ratio, protection, toFaceCount, maxAspectRatio,
                                       maxEdgeLength, job);
}
