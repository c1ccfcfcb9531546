/*
 * Lays a plane beside a group of teeth along a given midline, and hands the plane back as a
 * midline once it is to be applied. SetTeeth sets the transform that GetMidline later reads, so
 * turns made in between are included.
 */
#include "VexelCAD/tools/teeth/xTeethLibraryPlacementWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/holes/MergeMeshes.h"

using ml::vec3d;

void xTeethLibraryPlacementWidget::SetTeeth(const std::vector<xPolyData*>& teeth, const teeth::Midline& plane) {
    const xPolyDataPtr side = MakePolyData();
    xMeshLibrary::MergePolys(teeth, side.get(), true, false);
    ShowImageOf(*side);
    vec3d middle = plane.place;
    for (xPolyData* const tooth : teeth) {
        // Beside the teeth, not where the midline was measured.
        const vec3d way = vec3d(tooth->GetPointsCenter()) - plane.place;
        // Adds up the mean of the centres, flattened into the plane. With the place at 0, normal
        // (1, 0, 0) and centres (30, 10, 0) and (20, 20, 0), the middle is (0, 15, 0).
        middle += (way - plane.normal * dot(way, plane.normal)) / static_cast<double>(teeth.size());
    }
    // The cross product vanishes for parallel vectors, so a normal close to z is paired with y
    // instead.
    const vec3d x = normalized(cross(std::abs(plane.normal.z) < .9 ? vec3d(0, 0, 1) : vec3d(0, 1, 0), plane.normal));
    const auto matrix = teeth::ToothPose{x, cross(plane.normal, x), plane.normal, middle}.Matrix();
    vtkNew<vtkTransform> place;
    place->SetMatrix(matrix.data());
    GetPlane().SetTransform(place);
    UpdatePreview();
    xDocument::GetDocumentState()->SceneRefresh();
}

teeth::Midline xTeethLibraryPlacementWidget::GetMidline() {
    const auto pose = teeth::ToothPose::FromMatrix(GetPlane().GetTransform()->GetMatrix()->GetData());
    // Its normal leads to the left, however the plane was turned.
    const vec3d normal = normalized(pose.z);
    return {pose.origin, normal.x < 0 ? -normal : normal};
}

void xTeethLibraryPlacementWidget::Mirror() {
    // Callback and plane are copied into the call, so it doesn't need the widget when it runs.
    if (OnPlaced) dispatch([placed = OnPlaced, plane = GetMidline()] { placed(plane); });
}
