/*
 * Splits a surface along a loop and decides which piece to keep. The constructor copies the
 * component nearest to the loop into m_work, which CutMeshInsideLoop divides in two; the
 * extraction type then settles the choice by distance to a point, by orientation or by position
 * along an axis. FindOffsetRegion supplies that point for the two searching types. CutMeshOffset
 * moves a band from the border of the rest into the kept piece, so it needs the results of an
 * earlier cut. The loop is shared with the caller, and a searching cut rewrites it.
 */
#include "VexelCAD/library/shells/xCutSelection.h"

#include <vtkFloatArray.h>
#include <vtkPointData.h>
#include <vtkUnsignedCharArray.h>

#include <algorithm>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/ClosestPoints.h"
#include "VexelCAD/library/curves/shape/CurveOffset.h"
#include "VexelCAD/library/cut/ExtractMeshInsideCurve.h"
#include "VexelCAD/library/cut/curve_cutter.h"
#include "VexelCAD/library/cut/deliver.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MergeMeshes.h"
#include "VexelCAD/library/holes/SwapMesh.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/Points.h"

using ml::vec3f;

namespace {

float DistanceTo(xPolyData* mesh, const vec3f& point) {
    float distance = std::numeric_limits<float>::max();
    if (mesh->HasPoints()) xMeshLibrary::FindClosestPoint(mesh->GetPoints(), &point.x, distance);
    return distance;
}

/// Twice the area that the loop encloses, as a vector that it turns about counter-clockwise.
vec3f AreaVector(std::span<const vec3f> loop) {
    vec3f sum;
    // A fan of triangles from the first point. A unit square gives 1 + 1 = 2, twice its area. In a
    // concave loop the surplus parts cancel, and a repeated first point at the end adds a zero
    // term.
    for (std::size_t i = 1; i + 1 < loop.size(); ++i) sum += cross(loop[i] - loop[0], loop[i + 1] - loop[0]);
    return sum;
}

}  // namespace

xCutSelection::xCutSelection(xPolyData* mesh, xPolyData* kept, xPolyData* rest, vtkPoints* loop, TExtractionType type,
                             const xParams& params)
    : m_kept(kept), m_rest(rest), m_loop(loop), m_type(type), m_params(params) {
    // Without input m_work stays an empty mesh, which the methods that measure on it test for. The
    // component is chosen only here, so moving the loop later doesn't choose another.
    if (!mesh || !loop || loop->GetNumberOfPoints() == 0) return;
    const vec3f first(loop->GetPoint(0));
    xMeshLibrary::ExtractClosestMesh(mesh, m_work.get(), &first.x, nullptr, false);
}

std::vector<vec3f> xCutSelection::OpenLoop() const {
    const auto points = ml::vtk::range::points(m_loop);
    std::vector<vec3f> loop(points.begin(), points.end());
    if (loop.size() > 1 && loop.front() == loop.back()) loop.pop_back();
    return loop;
}

void xCutSelection::Transfer(vtkPolyData* piece, xPolyData* target) const {
    const xPolyDataPtr mesh = MakePolyData();
    mesh->ShallowCopy(piece);
    // The middle point is the one halfway through the list, not the centre of the loop. While the
    // closest component is taken, CleanPieces isn't consulted; a piece without polygons is copied
    // as it is, so that the caller can test for it.
    if (m_params.KeepClosestComponent && mesh->HasPolys()) {
        const vec3f middle(m_loop->GetPoint(m_loop->GetNumberOfPoints() / 2));
        xMeshLibrary::ExtractClosestMesh(mesh.get(), target, &middle.x, nullptr, false);
    } else if (m_params.CleanPieces && mesh->HasPolys()) {
        xMeshLibrary::CleanPolys(mesh.get(), target, false);
    } else {
        xMeshLibrary::CopyMesh(mesh.get(), target, false, false);
    }
}

Status xCutSelection::CutMeshInsideLoop(bool swap) {
    if (!m_loop || m_loop->GetNumberOfPoints() < 3)
        return Fail(Failure::Kind::BadInput, "The curve has too few points to enclose anything.");
    std::vector<vec3f> loop = OpenLoop();
    // OpenLoop has dropped a repeated first point, so the loop is closed exactly once, however it
    // came in.
    loop.push_back(loop.front());
    ml::vtk::poly::curve_cutter cutter;
    if (Status cut = cutter.build(m_work.get(), std::span<const vec3f>(loop)); !cut) return cut;
    using ml::csg::classification;
    const xPolyDataPtr first = MakePolyData(), second = MakePolyData();
    Transfer(cutter.take(classification::below, false).mesh, first.get());
    Transfer(cutter.take(classification::above, false).mesh, second.get());
    if (!first->HasPolys() || !second->HasPolys())
        return Fail(Failure::Kind::BadInput, "The curve doesn't divide the surface.");

    const bool search = m_type == ExtractNearestOffsetBorder || m_type == ExtractAlongShrunkAxis;
    // This overwrites m_closestPoint, also one given through SetClosestPoint, so it must run
    // before the distances are compared.
    if (search) FindOffsetRegion();
    if (search || m_type == ExtractClosestToPoint) {
        // `swap` inverts the comparison. With distances 5 and 2 the pieces change places and the
        // nearer one is kept; with `swap` they stay, and the farther one is kept. At equal
        // distances the first piece stays unless `swap` is set.
        if ((DistanceTo(first.get(), m_closestPoint) > DistanceTo(second.get(), m_closestPoint)) != swap)
            xMeshLibrary::SwapMesh(first.get(), second.get(), false);
    } else if (m_type == ExtractInsideLoop) {
        // The first piece lies to the left of the loop, which is its inside when it turns counter-clockwise.
        vec3f up;
        MeanNormalInsideSubregion(&up.x, true);
        if (dot(AreaVector(loop), up) < 0) xMeshLibrary::SwapMesh(first.get(), second.get(), false);
    } else {
        // Only types 2 to 7 get here: 2 and 3 are z, 4 and 5 are x, 6 and 7 are y, and the even
        // ones ask for the maximum. ExtractMinX, 5, gives axis 0 and false.
        const int axis = m_type <= ExtractMinZ ? 2 : m_type <= ExtractMinX ? 0 : 1;
        xMeshLibrary::AssignMinXYZMesh(first.get(), second.get(), axis, m_type % 2 == 0);
    }
    // The results are written only after the last return that reports a failure.
    xMeshLibrary::CopyMesh(first.get(), m_kept, false, false);
    if (m_rest) xMeshLibrary::CopyMesh(second.get(), m_rest, false, false);

    if (search) {
        const xPolyDataPtr border = MakePolyData();
        xMeshLibrary::BoundaryEdges(m_kept, border.get());
        xMeshLibrary::ExtractClosestCurve(border.get(), m_loop, false, 10);
        if (border->HasPoints()) {
            xMeshLibrary::CopyPoints(border->GetPoints(), m_loop);
            xMeshLibrary::CheckPointsOrientation(m_kept, m_loop, false);
        }
    }
    return {};
}

Status xCutSelection::CutMeshOffset(float offset, bool protect) const {
    if (!m_rest || !m_rest->HasPointsPolys() || offset == 0 || !m_loop || m_loop->GetNumberOfPoints() < 3) return {};
    const xPolyDataPtr border = MakePolyData(), band = MakePolyData();
    xMeshLibrary::BoundaryEdges(m_rest, border.get());
    const vec3f first(m_loop->GetPoint(0));
    xMeshLibrary::ExtractClosestCurve(border.get(), &first.x, false);
    if (!border->HasPoints()) return {};

    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(m_rest, border->GetPoints(), ids);
    std::vector<float> distances;
    // Distances reach two mean edges past the offset, so that points just beyond the cut have
    // values too. With edges of 0.5 and an offset of 2 the limit is 3.
    const float limit = 2 * xMeshLibrary::MeanEdgeLength(m_rest, false) + offset;
    xMeshLibrary::ComputeDistanceFieldFromPoints(m_rest, ids, distances, limit);
    using ml::csg::classification;
    if (Status cut = ml::cut::cut(m_rest, std::span<const float>(distances), offset, classification::below, band.get(),
                                  nullptr, false);
        !cut)
        return cut;

    // A copy of its own, because m_kept is about to be overwritten by the merge and the old points
    // are needed again for the mask.
    const xPolyDataPtr before = MakePolyData();
    xMeshLibrary::CleanPolys(m_kept, before.get(), false);
    xMeshLibrary::MergePolys({band.get(), before.get()}, m_kept, false, false);
    if (!protect) return {};
    vtkNew<vtkUnsignedCharArray> mask;
    mask->SetName("OffsetProtectionMask");
    mask->SetNumberOfTuples(m_kept->GetNumberOfPoints());
    mask->Fill(1);
    // The old points are looked up again in the merged mesh, since their ids there needn't be the
    // former ones. Points on the seam belong to the old piece as well and so get 0.
    xMeshLibrary::PointOnMeshIds(m_kept, before->GetPoints(), ids);
    for (const long long id : ids) mask->SetValue(id, 0);
    m_kept->GetPointData()->AddArray(mask);
    return {};
}

void xCutSelection::MeanNormalInsideSubregion(float* normal, bool useBox) const {
    std::fill_n(normal, 3, 0.f);
    if (!m_loop || m_loop->GetNumberOfPoints() < 3 || !m_work->HasPointsPolys()) return;
    std::vector<long long> ids;
    xMeshLibrary::PointOnMeshIds(m_work.get(), m_loop, ids);
    std::vector<float> distances;
    // Four mean edges, but at least 1: edges of 0.1 give 1, edges of 0.5 give 2. Points that
    // aren't reached keep -1, which the tests for >= 0 below rely on.
    const float reach = std::max(4 * xMeshLibrary::MeanEdgeLength(m_work.get(), false), 1.f);
    xMeshLibrary::ComputeDistanceFieldFromPoints(m_work.get(), *m_work->point_poly_connectivity(), ids, distances,
                                                 reach, -1);
    const auto points = m_work->Points();
    ml::box3f box;
    for (std::size_t i = 0; i < points.size(); ++i)
        if (distances[i] >= 0) box.add(points[i]);
    if (m_params.ReferenceDirection) {
        // Along the axis that comes nearest to the direction.
        const vec3f& d = *m_params.ReferenceDirection;
        const int k = std::abs(d.x) >= std::abs(d.y) && std::abs(d.x) >= std::abs(d.z) ? 0
                      : std::abs(d.y) >= std::abs(d.z)                                 ? 1
                                                                                       : 2;
        // The box grows by its own length on the side the direction points to. For (0, 0, -1) and
        // a z range of 2 to 5, the minimum becomes -1. This has an effect only with `useBox`.
        const float size = box.max[k] - box.min[k];
        (d[k] > 0 ? box.max[k] : box.min[k]) += d[k] > 0 ? size : -size;
    }
    const auto inside = [&box](const vec3f& p) { return box.overlaps({p, p}); };
    vec3f sum;
    for (const auto& [a, b, c] : m_work->Triangles()) {
        const vec3f middle = (points[a] + points[b] + points[c]) / 3.f;
        const bool near = distances[a] >= 0 && distances[b] >= 0 && distances[c] >= 0;
        // The cross products aren't normalized, so triangles weigh by their area. The box test
        // looks at the triangle's middle, the other one demands that all three corners were
        // reached.
        if (useBox ? inside(middle) : near) sum += cross(points[b] - points[a], points[c] - points[a]);
    }
    const vec3f mean = normalized(sum);
    std::copy_n(&mean.x, 3, normal);
}

bool xCutSelection::IsCutMeshInsideLoop() const {
    if (!m_loop || m_loop->GetNumberOfPoints() < 3 || !m_work->HasPointsPolys() || !m_kept->HasPointsPolys())
        return false;
    const xPolyDataPtr border = MakePolyData();
    xMeshLibrary::BoundaryEdges(m_kept, border.get());
    xMeshLibrary::ExtractClosestCurve(border.get(), m_loop, false, m_loop->GetNumberOfPoints());
    if (!border->HasPoints()) return false;
    // A border has its surface on the left.
    vec3f up;
    MeanNormalInsideSubregion(&up.x, true);
    // Seen against `up`, a border round the outside of the kept piece turns counter-clockwise and
    // gives a positive product; one round a hole in it turns the other way.
    return dot(AreaVector(border->Points()), up) > 0;
}

void xCutSelection::FindOffsetRegion() {
    vec3f axis = normalized(m_shrunkAxis);
    if (axis == vec3f()) {
        MeanNormalInsideSubregion(&axis.x, true);
        // The mean normal points out of the surface, so the fallback axis is turned to point into
        // it.
        axis = -axis;
    }
    vtkNew<vtkPoints> loop;
    xMeshLibrary::CopyPoints(m_loop, loop);
    // The centre of the loop is the fallback, which stays in place when one of the returns below
    // is taken or no piece has a border.
    xMeshLibrary::PointsCenter(loop, &m_closestPoint.x);
    const xPolyDataPtr curve = MakePolyData(), region = MakePolyData();
    vtkNew<vtkPoints> inner;
    xMeshLibrary::CurveOffsetInAxisPlane(loop, inner, -0.5f, &axis.x, true, 2, 10, 5);
    if (inner->GetNumberOfPoints() < 3) return;
    xMeshLibrary::DuplicateFirstPointIfNotDuplicated(inner);
    curve->SetPoints(inner);
    if (!xMeshLibrary::ExtractMeshInsideCurve(m_work.get(), curve.get(), region.get(), &axis.x, false, 0, false,
                                              0.1f) ||
        !region->HasPolys())
        return;

    const auto flat = [&axis](const vec3f& p) { return p - axis * dot(p, axis); };
    const auto wanted = ml::vtk::range::points(inner.Get());
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(region.get(), pieces, false);
    xPolyData* best = nullptr;
    double bestScore = 0;
    for (const xPolyDataPtr& piece : pieces) {
        const xPolyDataPtr border = MakePolyData();
        xMeshLibrary::BoundaryEdges(piece.get(), border.get());
        if (!border->HasPoints()) continue;
        xMeshLibrary::ExtractLongestCurve(border.get(), false);
        const auto points = border->Points();
        std::vector<vec3f> projected;
        std::ranges::transform(points, std::back_inserter(projected), flat);
        std::vector<std::array<int, 2>> ends;
        // The last segment leads back to the first point: with four points it is {3, 0}.
        for (int i = 0; i < static_cast<int>(points.size()); ++i) ends.push_back({i, (i + 1) % int(points.size())});
        const ml::rtree::segments tree(projected, ends);
        double score = 0;
        for (const vec3f& p : wanted) {
            // The nearest segment is found with heights along the axis left out, and the position
            // on it is then carried over to the real border. With a segment 4 long and a foot 1
            // from its start, `part` is 4 / 16 = 0.25.
            const auto [a, b] = ends[tree.closest(flat(p)).id];
            const vec3f way = projected[b] - projected[a];
            const float part = length2(way) > 0 ? dot(flat(p) - projected[a], way) / length2(way) : 0;
            const vec3f gap = points[a] + (points[b] - points[a]) * std::clamp(part, 0.f, 1.f) - p;
            // The first score is an error, where less is better. The second falls with the angle
            // between the gap and the axis: 1 along it, 0.75 across it, 0.5 against it, so more is
            // better. Each piece is summed over the same points, which makes the totals
            // comparable.
            score += m_type == ExtractNearestOffsetBorder
                         ? length(gap) * length(flat(gap))
                         : 1 - std::atan2(length(cross(gap, axis)), dot(gap, axis)) / (2 * M_PI);
        }
        if (!best || (m_type == ExtractNearestOffsetBorder ? score < bestScore : score > bestScore)) {
            best = piece.get();
            bestScore = score;
        }
    }
    // CutMeshInsideLoop then compares both pieces of the real cut with this point.
    if (best) xMeshLibrary::MaxPointAlongAxis(best->GetPoints(), &axis.x, &m_closestPoint.x, false);
}
