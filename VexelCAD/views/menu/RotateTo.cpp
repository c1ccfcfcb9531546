/*
 * Fits a plane through the points of the object as it lies in the world, and swings the camera
 * around its present focus until it looks along the plane's normal.
 */
#include "VexelCAD/views/menu/RotateTo.h"

#include <algorithm>

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/library/curves/points/PrincipalAxes.h"
#include "VexelCAD/library/mesh/xPolyData.h"
#include "VexelCAD/views/xViewWidget.h"

void RotateTo(const xVisualObject& plane, bool flipped) {
    auto* const view = dynamic_cast<xViewWidget*>(xDocument::GetViewLayout()->GetView(TViewMode::View3D));
    const xPolyDataPtr there = MakePolyData();
    plane.GetTransformedMesh(there.get());
    // Fewer than three points span no plane.
    if (!view || there->GetNumberOfPoints() < 3) return;
    ml::vec3f normal, origin;
    xMeshLibrary::FitPlane(there->GetPoints(), normal.data(), origin.data());
    // The view looks against the fitted normal, or along it when flipped.
    const ml::vec3d onto = normalized(ml::vec3d(normal)) * (flipped ? 1 : -1);
    TCameraParams camera = view->GetCameraParams();
    const ml::vec3d position(camera.position), before(camera.direction), up(camera.viewUp);
    // This point and the distance stay as they are, so the camera only turns around it.
    const ml::vec3d focus = position + before * camera.distance;
    // What was above stays there, unless it is what the view looks along now.
    const auto across = [&](const ml::vec3d& v) { return v - onto * dot(v, onto); };
    // Example: looking along (0, 1, 0) with (0, 0, 1) above and turning to (0, 0, -1), nothing of
    // the old upward direction is left across the view, so (0, 1, 0) becomes the new one.
    const ml::vec3d above = length(across(up)) > 0.01 ? across(up) : across(before);
    std::copy_n((focus - onto * camera.distance).data(), 3, camera.position);
    std::copy_n(onto.data(), 3, camera.direction);
    std::copy_n(normalized(above).data(), 3, camera.viewUp);
    view->UpdateCamera(camera, true, true);
}
