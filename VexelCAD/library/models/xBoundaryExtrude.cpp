/*
 * Builds a wall of triangles from a surface's border along an axis to a bottom ring, and can close
 * that bottom with a flat mesh. Initialize makes 2n points, the border and then a copy of it, and
 * Update later moves only the copy, so the two rings coincide until Update has run. Axis, Origin
 * and the bottom plane carry over between calls, and the two queries about a plane overwrite the
 * stored one too.
 */
#include "VexelCAD/library/models/xBoundaryExtrude.h"

#include <vtkPoints.h>

#include <algorithm>
#include <cmath>
#include <limits>

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/CheckPointsOrientation.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/holes/MeshFigures.h"
#include "VexelCAD/library/holes/TriangulateOnPlaneContour.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CleanMesh.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3d;
using ml::vec3f;

xBoundaryExtrude::xBoundaryExtrude(xPolyData* mesh, float height, const float* axis, const float* origin,
                                   float heightExtension)
    : Height(height), HeightExtension(heightExtension) {
    xMeshLibrary::CleanPolys(mesh, Mesh.get(), false);
    xMeshLibrary::ExtractBiggestMesh(Mesh.get(), Mesh.get(), nullptr, false);
    xMeshLibrary::BoundaryEdges(Mesh.get(), BoundaryEdges.get());
    xMeshLibrary::ExtractLongestCurve(BoundaryEdges.get(), false);
    if (BoundaryEdges->HasPoints()) xMeshLibrary::RemoveLastPointIfDuplicated(BoundaryEdges->GetPoints());
    // If only one of axis and origin is given, it is ignored and the fitted plane supplies both.
    if (axis && origin) {
        Axis = normalized(vec3f(axis));
        Origin = vec3f(origin);
    } else if (BoundaryEdges->HasPoints()) {
        xMeshLibrary::FitPlane(BoundaryEdges->GetPoints(), Axis.data(), Origin.data());
        vec3f facing;
        Mesh->ComputePolyNormals();
        xMeshLibrary::MeshMeanNormal(Mesh.get(), facing.data(), false);
        if (dot(facing, Axis) > 0) Axis = -Axis;
    }
    Initialize();
}

// Axis and Origin are declared before the bottom plane's members, so they are ready when those are
// initialised from them.
xBoundaryExtrude::xBoundaryExtrude(vtkPoints* points, float height, const float* axis, const float* origin,
                                   float heightExtension)
    : Origin(origin),
      Axis(normalized(vec3f(axis))),
      BottomPlaneOrigin(Origin),
      BottomPlaneNormal(Axis),
      Height(height),
      HeightExtension(heightExtension) {
    vtkNew<vtkPoints> ring;
    xMeshLibrary::CopyPoints(points, ring);
    BoundaryEdges->SetPoints(ring);
    Initialize();
}

void xBoundaryExtrude::Initialize() {
    if (!BoundaryEdges->HasPoints()) return;
    vtkPoints* const border = BoundaryEdges->GetPoints();
    // The surface lies on the right, so that the band's triangles agree with its own.
    if (Mesh->HasPointsPolys())
        xMeshLibrary::CheckPointsOrientation(Mesh.get(), border, false);
    else
        xMeshLibrary::CheckPointsOrientationAndShift({border}, nullptr, Axis.data(), nullptr, true, false, true, true);
    // Read after the orientation check, so both rings take over its order. Point i of the border
    // and point n + i of the bottom belong together, which Update relies on.
    const auto ring = BoundaryEdges->Points();
    const long long n = static_cast<long long>(ring.size());
    vtkNew<vtkPoints> both;
    both->SetNumberOfPoints(2 * n);
    ExtrudeMesh->SetPoints(both);
    std::ranges::copy(ring, ExtrudeMesh->Points().begin());
    std::ranges::copy(ring, ExtrudeMesh->Points().begin() + n);
    std::vector<ml::triangle_ids> band;
    for (long long i = 0; i < n; ++i) {
        // The last point joins up with the first: with n = 4 and i = 3 the triangles are (3, 0, 4)
        // and (3, 4, 7).
        const long long next = (i + 1) % n;
        band.push_back({i, next, n + next});
        band.push_back({i, n + next, n + i});
    }
    ExtrudeMesh->SetPolys(ml::vtk::memory::make_polys(band));
}

void xBoundaryExtrude::SetPlane(const float* normal, const float* origin) {
    if (normal) BottomPlaneNormal = vec3f(normal);
    if (origin) BottomPlaneOrigin = vec3f(origin);
}

void xBoundaryExtrude::Update(float height, const float* axis, const float* origin, const float* planeNormal,
                              const float* planeOrigin) {
    Height = height;
    HeightCorrection = 0;
    if (axis) Axis = normalized(vec3f(axis));
    if (origin) Origin = vec3f(origin);
    SetPlane(planeNormal, planeOrigin);
    // Height, axis and plane are stored by now, so they change even when the bottom stays.
    if (!BoundaryEdges->HasPoints()) return;

    const auto ring = BoundaryEdges->Points();
    const auto bottom = ExtrudeMesh->Points().subspan(ring.size());
    const vec3d a(Axis);
    vec3d normal(a), on;
    if (planeNormal || planeOrigin) {
        normal = vec3d(BottomPlaneNormal);
        on = vec3d(BottomPlaneOrigin);
        if (std::abs(dot(normal, a)) < 1e-6) return;
    } else {
        // With the farthest border point 3 beyond Origin, height 10 and no extension, the depth is
        // 13. Origin then moves to the bottom, so a repeated Update finds that point at -10 and
        // gets depth 0: the bottom stays in place.
        double farthest = std::numeric_limits<double>::lowest();
        for (const vec3f& p : ring) farthest = std::max(farthest, dot(vec3d(p - Origin), a));
        const double depth = farthest + Height + HeightExtension;
        on = vec3d(Origin) + a * depth;
        Origin = vec3f(on);
        HeightCorrection = static_cast<float>(depth);
    }
    // Each point slides along the axis until it meets the plane, which may be slanted. With a =
    // (0, 0, 1), normal (0, 1, 1), on = (0, 0, 10) and p = (0, 2, 1) the step is 7, and the point
    // lands at (0, 2, 8). The normal's length cancels out.
    for (std::size_t i = 0; i < ring.size(); ++i) {
        const vec3d p(ring[i]);
        bottom[i] = vec3f(p + a * (dot(normal, on - p) / dot(normal, a)));
    }
    ExtrudeMesh->PointsModified();
}

float xBoundaryExtrude::CalculateExtrudeHeight(const float* planeNormal, const float* planeOrigin) {
    SetPlane(planeNormal, planeOrigin);
    // Distances count without their sign, so border points beyond the plane give positive heights
    // too. A plane along the axis leaves this starting value, as a missing border does.
    float least = std::sqrt(std::numeric_limits<float>::max());
    const float slope = dot(BottomPlaneNormal, Axis);
    if (BoundaryEdges->HasPoints() && slope != 0)
        for (const vec3f& p : BoundaryEdges->Points())
            least = std::min(least, std::abs(dot(BottomPlaneNormal, BottomPlaneOrigin - p) / slope));
    return least;
}

bool xBoundaryExtrude::IsExtrudeDirNeg(const float* planeNormal, const float* planeOrigin) {
    // The plane stays stored afterwards. A border point that lies exactly on it doesn't count as
    // being on its positive side.
    SetPlane(planeNormal, planeOrigin);
    return BoundaryEdges->HasPoints() && std::ranges::any_of(BoundaryEdges->Points(), [&](const vec3f& p) {
               return dot(p - BottomPlaneOrigin, BottomPlaneNormal) > 0;
           });
}

void xBoundaryExtrude::GetBottomPoints(vtkPoints* out) const {
    // Polygons exist only where there was a border, so this test also keeps front() below from
    // reading an empty range.
    if (!out || !ExtrudeMesh->HasPointsPolys()) return;
    const auto bottom = ExtrudeMesh->Points().subspan(BoundaryEdges->Points().size());
    xMeshLibrary::CopyPoints(bottom.front().data(), 3 * bottom.size(), out);
}

void xBoundaryExtrude::Triangulate(xPolyData* extrudeOut, xPolyData* bottomOut, const float* normal) const {
    if (!ExtrudeMesh->HasPointsPolys()) return;
    vtkNew<vtkPoints> ring;
    GetBottomPoints(ring);
    const vec3f across = normal ? vec3f(normal) : Axis;
    const xPolyDataPtr bottom = MakePolyData();
    xMeshLibrary::TriangulateOnPlaneContour(ring, {}, bottom.get(), false, across.data(), Origin.data());
    xMeshLibrary::CopyMesh(ExtrudeMesh.get(), extrudeOut, false, false);
    if (bottom->HasPolys()) xMeshLibrary::CopyMesh(bottom.get(), bottomOut, false, false);
}
