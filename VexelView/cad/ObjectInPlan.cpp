/*
 * Takes the object's mesh in world coordinates, moves it into the plan by the object's own link
 * and colours it from its texture; a failed export is passed on.
 */
#include "VexelView/cad/ObjectInPlan.h"

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/drawing/TextureColors.h"
#include "VexelCAD/document/objects/xVisualObject.h"

Result<xPolyDataPtr> ObjectInPlan(const xVisualObject& object) {
    return object.GetMeshForExport(xVisualObject::TExportToFileTransform::World).map([&](xPolyDataPtr mesh) {
        studyframe::Move(*mesh, studyframe::ToPlan(PlanLink::TransformOf(object)));
        TextureColors::TakeFromTexture(*mesh, object.GetTextureImage());
        return mesh;
    });
}
