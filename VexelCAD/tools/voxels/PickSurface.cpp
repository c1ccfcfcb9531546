/*
 * Finds the place under the mouse on the selected, visible and unlocked objects of a 3D view.
 * PickSurface keeps the hit nearest to the viewer, gives it up if IsCovered finds a mesh in front
 * of it, and has GetSurfaceNormal supply the direction of the surface there.
 */
#include "VexelCAD/tools/voxels/PickSurface.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

// Takes a point in the world. The result is a zero vector for an object that is neither a volume
// nor a mesh label, and for an empty mesh.
vec3d GetSurfaceNormal(const xVisualObject& object, const vec3d& point) {
    if (const auto* const volume = dynamic_cast<const xVolumeLabel*>(&object)) return volume->VoxelGradient(point);
    vec3d normal;
    const auto* const label = dynamic_cast<const xMeshLabel*>(&object);
    if (!label || !label->GetMesh()->HasPointsPolys()) return normal;
    xPolyData& mesh = *label->GetMesh();
    const auto points = mesh.Points();
    vec3d local;
    label->GetInverseTransform()->TransformPoint(point.data(), local.data());
    const long long vertex = label->FindClosestPoint(point.data(), true);
    const float* const normals = mesh.GetPointNormalsPointer();
    // A flat wall has its points at its edges, where the light goes round the corner.
    constexpr double Near = 0.5;
    vec3d own;
    // A point 0.3 from a vertex gets that vertex's normal, and one 2 away gets the normal of the
    // face it lies on.
    if (normals && vertex >= 0 && distance(vec3d(points[vertex]), local) < Near) {
        own = vec3d(normals + 3 * vertex);
    } else if (const auto face = mesh.polygon_tree()->closest(ml::vec3f(local))) {
        const auto& [a, b, c] = mesh.Triangles()[face.id];
        // The order of the corners decides which way this points.
        own = normalized(cross(vec3d(points[b] - points[a]), vec3d(points[c] - points[a])));
    }
    label->GetTransform()->TransformNormal(own.data(), normal.data());
    return normal;
}

bool IsCovered(int x, int y, xViewWidget* view, const vec3d& point) {
    xPicker others(false);
    // Volumes aren't among these, so they don't cover anything here.
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (dynamic_cast<xMeshLabel*>(object.get())) others.Add(object.get());
    constexpr double Beside = 0.01;
    // The dot product is how far the picked mesh lies in front of the point along the view. The
    // object that was hit may be picked again itself, at a difference near 0, which Beside lets
    // pass.
    return others.Pick(x, y, view) >= 0 &&
           dot(point - others.PickedPoint(), vec3d(view->GetCamera()->GetDirectionOfProjection())) > Beside;
}

std::optional<SurfacePlace> PickSurface(int x, int y, xViewWidget* view) {
    if (!view->IsViewMode3D()) return {};
    const vec3d direction(view->GetCamera()->GetDirectionOfProjection());
    // Set back against the view direction, so that distances from here rank the hits from front to
    // back.
    const vec3d start = view->DisplayToWorld(x, y) - direction * (2 * view->GetCamera()->GetDistance());
    const xDocument& document = *xDocument::GetInstance();
    std::optional<SurfacePlace> nearest;
    for (const auto& object : document.GetVisualObjects()) {
        if (!document.GetSelection().Contains(object.get()) || object->GetLocked() || !object->GetVisibility())
            continue;
        vec3d point;
        // A volume is hit by a ray through its voxels, a mesh by picking its actor alone.
        if (const auto* const volume = dynamic_cast<xVolumeLabel*>(object.get())) {
            const auto hit = volume->FirstHit(start, direction);
            if (!hit) continue;
            point = *hit;
        } else if (!view->Pick(x, y, {object->GetActor()}, point)) {
            continue;
        }
        if (!nearest || distance(point, start) < distance(nearest->point, start)) nearest = {object.get(), point, {}};
    }
    // A covered hit ends the search; no object farther back is tried.
    if (nearest && IsCovered(x, y, view, nearest->point)) return {};
    if (nearest) nearest->normal = GetSurfaceNormal(*nearest->object, nearest->point);
    return nearest;
}
