#include "VexelCAD/tools/voxels/PickSurface.h"

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/tools/base/xPicker.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

vec3d GetSurfaceNormal(const xVisualObject& object, const vec3d& point) {
    if (const auto* const volume = dynamic_cast<const xVolumeLabel*>(&object)) return volume->VoxelGradient(point);
    vec3d normal;
    const auto* const mesh = dynamic_cast<const xMeshLabel*>(&object);
    const float* const normals = mesh ? mesh->GetMesh()->GetPointNormalsPointer() : nullptr;
    const long long vertex = normals ? mesh->FindClosestPoint(point.data(), true) : -1;
    if (vertex >= 0) mesh->GetTransform()->TransformNormal(vec3d(normals + 3 * vertex).data(), normal.data());
    return normal;
}

bool IsCovered(int x, int y, xViewWidget* view, const vec3d& point) {
    xPicker others(false);
    for (const auto& object : xDocument::GetInstance()->GetVisualObjects())
        if (dynamic_cast<xMeshLabel*>(object.get())) others.Add(object.get());
    constexpr double Beside = 0.01;
    return others.Pick(x, y, view) >= 0 &&
           dot(point - others.PickedPoint(), vec3d(view->GetCamera()->GetDirectionOfProjection())) > Beside;
}

std::optional<SurfacePlace> PickSurface(int x, int y, xViewWidget* view) {
    if (!view->IsViewMode3D()) return {};
    const vec3d direction(view->GetCamera()->GetDirectionOfProjection());
    const vec3d start = view->DisplayToWorld(x, y) - direction * (2 * view->GetCamera()->GetDistance());
    const xDocument& document = *xDocument::GetInstance();
    std::optional<SurfacePlace> nearest;
    for (const auto& object : document.GetVisualObjects()) {
        if (!document.GetSelection().Contains(object.get()) || object->GetLocked() || !object->GetVisibility())
            continue;
        vec3d point;
        if (const auto* const volume = dynamic_cast<xVolumeLabel*>(object.get())) {
            const auto hit = volume->FirstHit(start, direction);
            if (!hit) continue;
            point = *hit;
        } else if (!view->Pick(x, y, {object->GetActor()}, point)) {
            continue;
        }
        if (!nearest || distance(point, start) < distance(nearest->point, start)) nearest = {object.get(), point, {}};
    }
    if (nearest && IsCovered(x, y, view, nearest->point)) return {};
    if (nearest) nearest->normal = GetSurfaceNormal(*nearest->object, nearest->point);
    return nearest;
}
