#include "VexelCAD/tools/handles/xTransformAllObjectsWidget.h"

#include <vtkBoundingBox.h>
#include <vtkCubeSource.h>

#include "VexelCAD/document/objects/xVisualObjectUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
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

xTransformAllObjectsWidget::xTransformAllObjectsWidget(std::vector<xVisualObject*> objects)
    : m_objects(std::move(objects)),
      m_box(GetLabel(), TCADObjectType::Model, -1, MakeBoxAround(m_objects).get(), false, RenderInView),
      m_handles(&m_box) {
    for (const xVisualObject* const object : m_objects) m_ids.push_back(object->GetId());
    m_box.SetPickable(false, false);
    m_handles.SetOriginTranslationOptions(7);
    m_parts.Add(m_handles);
    m_params.SetResetRotationVisible(false);
    Bind(m_params.ResetPivot, [this] { m_handles.ResetPivot(); });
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
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xTransformAllObjectsWidget::~xTransformAllObjectsWidget() {
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
    if (const auto& history = xDocument::GetUndoManager()) history->Remove(static_cast<xUndo*>(&m_box), false);
}

bool xTransformAllObjectsWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Escape) return false;
    Finish();
    return true;
}

void xTransformAllObjectsWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    const auto gone = std::ranges::find(m_ids, id);
    if (event != TVisualObjectEvent::Removed || gone == m_ids.end()) return;
    m_objects.clear();
    Finish();
}
