#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"

xTransformSelectionWidget::xTransformSelectionWidget(xVisualObject* object) : m_id(object->GetId()), m_handles(object) {
    m_handles.SetOriginTranslationOptions(7);
    m_handles.SetScaleOptions(15);
    m_parts.Add(m_handles);
    Bind(m_params.ResetPivot, [this] { m_handles.ResetPivot(); });
    Bind(m_params.ResetRotation, [this] { m_handles.ResetRotation(); });
    SetHint(
        QObject::tr("Rings turn, cones move, and balls scale the object; with Shift along one axis. Click a handle "
                    "to enter a value."));
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xTransformSelectionWidget::~xTransformSelectionWidget() {
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

/// The handles may reach out of a view that the object fills.
void xTransformSelectionWidget::OnStarted() {
    const auto& views = xDocument::GetViewLayout();
    xView* const view = views ? views->GetView(TViewMode::View3D) : nullptr;
    if (!view) return;
    const auto [center, reach] = m_handles.GetExtent();
    if (view->GetCamera()->GetParallelScale() >= reach) return;
    const double bounds[]{center.x - reach, center.x + reach, center.y - reach,
                          center.y + reach, center.z - reach, center.z + reach};
    xDocument::GetDocumentState()->SceneReset(bounds, view);
}

bool xTransformSelectionWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Escape) return false;
    Finish();
    return true;
}

void xTransformSelectionWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event == TVisualObjectEvent::Removed && id == m_id) Finish();
}
