#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentState.h"

xTransformSelectionWidget::xTransformSelectionWidget(xVisualObject* handled, std::vector<xVisualObject*> objects)
    : m_objects(std::move(objects)), m_handles(handled) {
    for (const xVisualObject* const object : m_objects) m_ids.push_back(object->GetId());
    m_handles.SetOriginTranslationOptions(7);
    m_handles.SetScaleOptions(15);
    m_parts.Add(m_handles);
    m_params.ReOrientateWidget.ChangedCallback = [this](bool on, bool) { m_handles.SetReOrientate(on); };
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

bool xTransformSelectionWidget::OnKeyPress(int key, bool, TModifierKeys, xViewWidget*) {
    if (key != Qt::Key_Escape) return false;
    Finish();
    return true;
}

void xTransformSelectionWidget::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent event, int id) {
    if (event != TVisualObjectEvent::Removed || std::ranges::find(m_ids, id) == m_ids.end()) return;
    m_objects.clear();
    m_handles.SetExternalMeshPickingProps({});
    Finish();
}
