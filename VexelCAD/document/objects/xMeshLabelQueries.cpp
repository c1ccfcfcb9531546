/*
 * Answers nearest-point queries on a label's mesh and splits triangles at given points. The search
 * trees work in the object's frame and in floats, so ToMesh first brings a query there, and
 * results meant for the world go back through m_transform. SplitMeshAndFindClosestPoints builds on
 * the others: it projects with MapPointsToMesh, replaces the mesh, then looks the vertices up
 * again.
 */
#include <vtkTransform.h>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/library/mesh/Points.h"
#include "VexelCAD/library/mesh/TransformPoints.h"

ml::vec3f xMeshLabel::ToMesh(const double* point, bool world) const {
    ml::vec3d query(point);
    if (world) m_inverse->TransformPoint(point, query.data());
    return ml::vec3f(query);
}

long long xMeshLabel::FindClosestPoint(const double* point, bool world) const {
    return m_mesh->point_tree()->closest(ToMesh(point, world)).id;
}

long long xMeshLabel::FindClosestPointWithinRadius(double radius, const double* point, double& distance2) const {
    if (!m_mesh->HasPoints()) return -1;
    // The tree takes the limit squared, so a radius of 2 is passed as 4. It is measured in the
    // object's frame.
    const auto closest = m_mesh->point_tree()->closest(ToMesh(point, true), static_cast<float>(radius * radius));
    distance2 = closest ? closest.distance2 : radius * radius;
    return closest.id;
}

long long xMeshLabel::FindClosestPointOnMesh(const double* point, const Out3& out, bool world) const {
    const auto closest = m_mesh->polygon_tree()->closest(ToMesh(point, world));
    // `out` stays untouched when nothing is found. The visit copies into whichever type of pointer
    // it holds.
    if (closest) std::visit([&](auto* target) { std::copy_n(closest.point.data(), 3, target); }, out);
    return closest.id;
}

long long xMeshLabel::ClosestVertex(const double* point, double* vertex) const {
    const long long id = FindClosestPoint(point, true);
    if (id >= 0 && vertex) m_transform->TransformPoint(ml::vec3d(m_mesh->Points()[id]).data(), vertex);
    return id;
}

long long xMeshLabel::ClosestFaceId(long long vertex) const {
    // Also catches the -1 that FindClosestPoint gives, which ClosestFaceCenter passes on
    // unchecked.
    if (vertex < 0 || vertex >= m_mesh->GetNumberOfPoints() || !m_mesh->HasPolys()) return -1;
    const auto points = m_mesh->Points();
    const auto triangles = m_mesh->Triangles();
    const auto around = m_mesh->point_poly_connectivity();
    long long closest = -1;
    float best = std::numeric_limits<float>::max();
    for (const int triangle : (*around)[static_cast<int>(vertex)]) {
        const auto& [a, b, c] = triangles[triangle];
        // Squared distances are enough for comparing. For corners (0, 0), (3, 0) and (0, 3) the
        // middle is (1, 1), at a squared distance of 2 from the first.
        const float distance = ml::distance2((points[a] + points[b] + points[c]) / 3, points[vertex]);
        if (distance >= best) continue;
        best = distance;
        closest = triangle;
    }
    return closest;
}

long long xMeshLabel::ClosestFaceCenter(const double* point, double* centre) const {
    const long long face = ClosestFaceId(FindClosestPoint(point, true));
    if (face < 0) return -1;
    const auto& [a, b, c] = m_mesh->Triangles()[face];
    const auto points = m_mesh->Points();
    std::copy_n(((points[a] + points[b] + points[c]) / 3).data(), 3, centre);
    return face;
}

void xMeshLabel::MapPointsToMesh(vtkPoints* points, xMeshLibrary::TPointsOfFaces& inside, bool world) const {
    if (!points || !m_mesh->HasPointsPolys()) return;
    const auto tree = m_mesh->polygon_tree();
    for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i) {
        ml::vec3d p;
        points->GetPoint(i, p.data());
        // The points are read as world points whatever `world` says; that only chooses the frame
        // in which they come out.
        const auto closest = tree->closest(ToMesh(p.data(), true));
        p = ml::vec3d(closest.point);
        if (world) m_transform->TransformPoint(p.data(), p.data());
        points->SetPoint(i, p.data());
        // Next to an edge or a corner a new vertex would only make slivers.
        const auto& [a, b, c] = m_mesh->Triangles()[closest.id];
        const auto corners = m_mesh->Points();
        const auto area = [](const ml::vec3f& u, const ml::vec3f& v, const ml::vec3f& w) {
            // This is twice the area, which does no harm since only ratios are compared.
            return ml::length(ml::cross(ml::vec3d(v - u), ml::vec3d(w - u)));
        };
        const double whole = area(corners[a], corners[b], corners[c]);
        constexpr double Beside = 0.001;
        // Each part spans the point and one edge, and shrinks to nothing as the point nears that
        // edge. If `whole` is 4, each part must exceed 0.004. A point that fails is still moved
        // onto the surface, but not listed for splitting.
        if (area(closest.point, corners[b], corners[c]) > Beside * whole &&
            area(corners[a], closest.point, corners[c]) > Beside * whole &&
            area(corners[a], corners[b], closest.point) > Beside * whole)
            inside[closest.id].push_back(static_cast<int>(i));
    }
    points->Modified();
}

std::vector<long long> xMeshLabel::SplitMeshAndFindClosestPoints(vtkPoints* points, bool world) {
    std::vector<long long> ids;
    if (!points || points->GetNumberOfPoints() == 0) return ids;
    vtkNew<vtkPoints> projected;
    // Works on a copy, because the caller's points are needed unmoved, in their own frame, for the
    // final search.
    projected->DeepCopy(points);
    if (!world) xMeshLibrary::TransformPoints(projected, m_transform, false);
    xMeshLibrary::TPointsOfFaces inside;
    // Brings the copy into the object's frame, where the mesh to be split lies.
    MapPointsToMesh(projected, inside, false);
    const auto split = MakePolyData();
    xMeshLibrary::SplitMesh(m_mesh, split.get(), inside, projected);
    // An empty result leaves the label's mesh as it was.
    if (split->HasPointsPolys()) UpdateMesh(split.get(), false);
    // Searched only now, as ids have to refer to the new mesh. A point beside an edge got no
    // vertex of its own and yields the nearest one, so ids can repeat.
    for (vtkIdType i = 0; i < points->GetNumberOfPoints(); ++i)
        ids.push_back(FindClosestPoint(points->GetPoint(i), world));
    return ids;
}
