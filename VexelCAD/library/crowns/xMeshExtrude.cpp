/*
 * Extends a mesh at its open borders by rings of new points joined with triangles. Extrude picks
 * the borders once, then for each one orders its points, finds their numbers in the mesh, has
 * FarRing place the opposite ring and AddWall build the strip between. Border, ids and far ring
 * are matched by index alone, so they must keep the same order and length. AddWall rebuilds the
 * mesh each time but keeps the old points first, so their numbers stay valid.
 */
#include "VexelCAD/library/crowns/xMeshExtrude.h"

#include "VexelCAD/library/curves/meshes/ExtractCurves.h"
#include "VexelCAD/library/curves/points/ResamplePolyLine.h"
#include "VexelCAD/library/curves/shape/CheckPointsOrientation.h"
#include "VexelCAD/library/curves/shape/xPolyLineOffset.h"
#include "VexelCAD/library/deform/SmoothMesh.h"
#include "VexelCAD/library/deform/SmoothPoints.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/mesh/CopyMesh.h"
#include "VexelCAD/library/mesh/MeshMeasures.h"
#include "VexelCAD/library/mesh/PointOnMesh.h"
#include "VexelCAD/library/mesh/poly_copy.h"

using ml::vec3f;

namespace {

std::span<vec3f> Span(vtkPoints* points) {
    return ml::vtk::range::points(points);
}

/// Turns `v` as `from` turns into `to`, both of unit length.
vec3f TurnLike(const vec3f& v, const vec3f& from, const vec3f& to) {
    // Rodrigues' rotation formula. For unit vectors the length of the cross product is the sine of
    // the angle. Turning x to y gives the axis z, sine 1 and cosine 0, so a `v` of x becomes y.
    const vec3f axis = cross(from, to);
    const float sine = length(axis), cosine = dot(from, to);
    // Parallel or opposite vectors define no axis, and `v` comes back unchanged.
    if (sine == 0) return v;
    const vec3f a = axis / sine;
    return v * cosine + cross(a, v) * sine + a * (dot(a, v) * (1 - cosine));
}

void Align(const std::vector<vtkPoints*>& curves, const vec3f& direction) {
    xMeshLibrary::CheckPointsOrientationAndShift(curves, nullptr, direction.data(), nullptr, false, true, false, true);
}

}  // namespace

xMeshExtrude::xMeshExtrude(xPolyData* mesh, const float* direction, float height, TExtrusionMode mode,
                           TBoundarySelectionMode selection, int resolution)
    : m_mesh(mesh),
      m_direction(direction),
      m_height(height),
      m_mode(mode),
      m_selection(selection),
      m_resolution(std::max(resolution, 1)) {}

void xMeshExtrude::SetClosestPoint(const float* point) {
    m_closest = vec3f(point);
    // Goes through the setter to drop a given boundary, which Boundaries would otherwise still
    // prefer.
    SetBoundarySelectionMode(ClosestBoundary);
}

void xMeshExtrude::SetBoundary(xPolyData* boundary) {
    m_selection = GivenBoundary;
    m_boundary = boundary;
}

void xMeshExtrude::SetBoundarySelectionMode(TBoundarySelectionMode mode) {
    m_selection = mode;
    if (mode != GivenBoundary) m_boundary = nullptr;
}

// The pointer decides, not the mode: GivenBoundary without a boundary set takes all borders of the
// mesh. The closest, shortest and longest modes narrow the lines in place.
xPolyDataPtr xMeshExtrude::Boundaries() const {
    xPolyDataPtr lines = MakePolyData();
    if (m_boundary)
        xMeshLibrary::CopyMesh(m_boundary, lines.get(), true, false);
    else
        xMeshLibrary::BoundaryEdges(m_mesh, lines.get());
    if (!lines->HasPointsLines()) return lines;
    if (m_selection == ClosestBoundary) xMeshLibrary::ExtractClosestCurve(lines.get(), m_closest.data(), false);
    if (m_selection == ShortestBoundary || m_selection == LongestBoundary)
        xMeshLibrary::ExtractLongestCurve(lines.get(), m_selection == ShortestBoundary);
    return lines;
}

void xMeshExtrude::Extrude(bool cap) {
    if (!m_mesh || !m_mesh->HasPointsPolys()) return;
    // Collected before the first wall is added, so that the edges of new walls aren't extruded in
    // turn.
    const xPolyDataPtr lines = Boundaries();
    if (!lines->HasPointsLines()) return;
    const vec3f given = m_direction;
    // Flipped for this call only and restored at the end; otherwise a second call would flip it
    // back.
    if (m_flip) m_direction = -m_direction;
    for (int i = 0; i < lines->GetNumberOfLines(); ++i) {
        const xPolyDataPtr curve = MakePolyData();
        xMeshLibrary::ExtractCurve(lines.get(), i, curve.get());
        vtkPoints* const border = curve->GetPoints();
        if (curve->GetNumberOfPoints() < 3) continue;
        Align({border}, m_direction);
        // Needed for each curve, because AddWall empties the mesh and FarRing reads the point
        // normals.
        m_mesh->ComputeNormals(false);
        xMeshLibrary::SmoothMesh(m_mesh, false, true, false, 5, 2);
        std::vector<long long> ids;
        xMeshLibrary::PointOnMeshIds(m_mesh, border, ids);
        // A border without a far ring is passed over, and the others still get their walls.
        if (const std::vector<vec3f> far = FarRing(border, ids); !far.empty()) AddWall(Span(border), far, ids, cap);
    }
    m_direction = given;
}

std::vector<vec3f> xMeshExtrude::FarRing(vtkPoints* border, const std::vector<long long>& ids) const {
    const int count = static_cast<int>(border->GetNumberOfPoints());
    if (m_mode == AlongDirection) {
        std::vector<vec3f> far(Span(border).begin(), Span(border).end());
        // The direction isn't normalized here: with a length of 2 and a height of 3 the ring moves
        // by 6.
        for (vec3f& p : far) p -= m_direction * m_height;
        return far;
    }
    vec3f center;
    xMeshLibrary::PointsCenter(border, center.data());
    vtkNew<vtkPoints> offset;
    xPolyLineOffset(border, -m_height, m_direction.data(), 3 * count).Update(offset);
    if (offset->GetNumberOfPoints() < 3) return {};
    Align({border, offset}, m_direction);
    // Gives the offset as many points as the border, so that point j of one faces point j of the
    // other. The loops below index both by j, hence the check of the count.
    xMeshLibrary::PointsClosedEquallyResampled(border, offset, true, m_direction.data(), center.data());
    if (offset->GetNumberOfPoints() != count) return {};

    std::vector<vec3f> normals(count);
    const auto* const all = reinterpret_cast<const vec3f*>(m_mesh->GetPointNormalsPointer());
    for (int j = 0; j < count; ++j) normals[j] = all[ids[j]];
    xMeshLibrary::SmoothPoints(normals[0].data(), count, 3, 5, false, false);
    const vec3f axis = normalized(m_direction);
    const std::span<const vec3f> near = Span(border);
    const std::span<vec3f> far = Span(offset);
    for (int j = 0; j < count; ++j) {
        const vec3f around = normalized(cross(normalized(near[j] - center), axis));
        // The reversed normal without its share along the ring. Where an upright cylinder has the
        // normal x, this is -x, and the turn from z to -x takes a sideways offset of -x to -z,
        // down the wall.
        const vec3f tangent = normalized(around * dot(around, normals[j]) - normals[j]);
        // Without a tangent the point keeps its plain offset.
        if (length(tangent) > 0) far[j] = near[j] + TurnLike(far[j] - near[j], axis, tangent);
    }
    xMeshLibrary::SmoothPoints(offset, 3, 5, false);
    return {far.begin(), far.end()};
}

void xMeshExtrude::AddWall(std::span<const vec3f> border, std::span<const vec3f> far, const std::vector<long long>& ids,
                           bool cap) {
    const long long first = m_mesh->GetNumberOfPoints(), count = static_cast<long long>(border.size());
    std::vector<vec3f> points(m_mesh->Points().begin(), m_mesh->Points().end());
    // Stored column by column, from layer 1 on, as layer 0 is the border itself. With two layers,
    // k = 1 lies halfway and k = 2 on the far ring.
    for (long long j = 0; j < count; ++j)
        for (int k = 1; k <= m_resolution; ++k)
            points.push_back(border[j] + (far[j] - border[j]) * (static_cast<float>(k) / m_resolution));
    if (cap) {
        // Over the middle, as low as the lowest point of the far ring.
        vec3f center;
        for (const vec3f& p : border) center += p / static_cast<float>(count);
        const vec3f axis = normalized(m_direction);
        // Starting at 0 keeps the lid's middle from rising above the border's center, even if the
        // whole far ring does.
        float lowest = 0;
        for (const vec3f& p : far) lowest = std::min(lowest, dot(p - center, axis));
        points.push_back(center + axis * lowest);
    }

    std::vector<ml::triangle_ids> triangles(m_mesh->Triangles().begin(), m_mesh->Triangles().end());
    // With `first` 100 and two layers, point 3 has the numbers 106 and 107. The lid's middle
    // follows after all columns.
    const auto at = [&](long long j, int layer) { return layer == 0 ? ids[j] : first + m_resolution * j + layer - 1; };
    for (long long j = 0; j < count; ++j) {
        // The predecessor of point 0 is the last point, which closes the ring.
        const long long before = j == 0 ? count - 1 : j - 1;
        for (int k = 1; k <= m_resolution; ++k) {
            // The two triangles run through their shared diagonal in opposite directions, so they
            // face the same way.
            triangles.push_back({at(j, k - 1), at(before, k), at(before, k - 1)});
            triangles.push_back({at(j, k - 1), at(j, k), at(before, k)});
        }
        if (cap) triangles.push_back({at(before, m_resolution), at(j, m_resolution), first + m_resolution * count});
    }

    vtkNew<vtkPoints> all;
    all->SetNumberOfPoints(static_cast<vtkIdType>(points.size()));
    std::copy(points.begin(), points.end(), Span(all).begin());
    // Empties the mesh, so its points and triangles have to be copied before this.
    m_mesh->InitializeMesh();
    m_mesh->SetPoints(all);
    m_mesh->SetPolys(ml::vtk::memory::make_polys(triangles));
}
