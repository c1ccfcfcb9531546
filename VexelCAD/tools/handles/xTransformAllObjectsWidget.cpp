#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"

#include <vtkBoundingBox.h>
#include <vtkCubeSource.h>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xUndoManager.h"

static xPolyDataPtr MakeBoxAround(const std::vector<xVisualObject*>& objects) {
    vtkBoundingBox all;
    for (const xVisualObject* const object : objects) {
        double bounds[6];
        object->GetBounds(bounds);
        all.AddBounds(bounds);
    }
    double bounds[6];
    all.GetBounds(bounds);
    vtkNew<vtkCubeSource> cube;
    cube->SetBounds(bounds);
    cube->Update();
    xPolyDataPtr box = MakePolyData();
    (void)box->Adopt(cube->GetOutput());
    return box;
}

BoxAroundObjects::BoxAroundObjects(const std::vector<xVisualObject*>& objects)
    : m_box(QString(), TCADObjectType::Model, -1, MakeBoxAround(objects).get(), false, RenderInView) {
    m_box.SetPickable(false, false);
}

xTransformAllObjectsWidget::xTransformAllObjectsWidget(const std::vector<xVisualObject*>& objects, bool undo)
    : BoxAroundObjects(objects), xTransformSelectionWidget(&m_box, objects, undo) {
    m_handles.SetScaleOptions(0);
    m_params.SetResetRotationVisible(false);
    std::vector<vtkActor*> actors;
    for (xVisualObject* const object : m_objects) actors.push_back(object->GetActor());
    m_handles.SetExternalMeshPickingProps(std::move(actors));
    SetHint(QObject::tr("Rings turn and cones move the objects. Click a handle to enter a value."));
    // Into the step that the handles have just made.
    m_handles.OnTransformStart = [this] {
        xUndoManager& history = *xDocument::GetUndoManager();
        if (!history.Merge()) return;
        for (xVisualObject* const object : m_objects)
            history.Add(object, std::make_unique<xVisualObjectTransformUndo>(object));
        history.Pop();
    };
    m_handles.OnTransformChanged = [this](vtkTransform* delta) {
        for (xVisualObject* const object : m_objects) {
            vtkNew<vtkTransform> placed;
            placed->PostMultiply();
            placed->SetMatrix(object->GetTransform()->GetMatrix());
            placed->Concatenate(delta);
            object->SetMatrix(placed->GetMatrix());
        }
    };
}

xTransformAllObjectsWidget::~xTransformAllObjectsWidget() {
    if (const auto& history = xDocument::GetUndoManager()) history->Remove(static_cast<xUndo*>(&m_box), false);
}
