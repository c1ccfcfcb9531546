/*
 * Gives handles to each selected, visible and unlocked object of the given plane's type. The
 * constructor first makes sure that such an object is selected, and
 * UpdateTransformWidgetVisibilities then matches the handles to the document, as it does again on
 * later events.
 */
#include "VexelCAD/tools/handles/xTransformReferencePlanesWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"

xTransformReferencePlanesWidget::xTransformReferencePlanesWidget(xMeshLabel* plane) : m_type(plane->GetType()) {
    SetHint(
        QObject::tr("Rings turn and cones move what is selected among the objects. Click a handle to enter a value."));
    xSelection selection = m_document->GetSelection();
    if (std::ranges::none_of(selection.GetEntries(), [&](const xVisualObject* one) {
            return m_document->GetMeshLabelById(one->GetId()) && one->GetType() == m_type;
        })) {
        // Added to a copy of the selection, so what was selected before stays so.
        selection.Add(plane);
        m_document->SetSelection(selection, nullptr, false);
    }
    // Called directly, because the selection was set before this tool registered for events.
    UpdateTransformWidgetVisibilities();
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
}

xTransformReferencePlanesWidget::~xTransformReferencePlanesWidget() {
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

void xTransformReferencePlanesWidget::UpdateTransformWidgetVisibilities() {
    std::map<int, xMeshLabelTransformWidget*> before;
    // Handles still wanted move back from `before`, and what is left there is removed. With
    // handles for 3 and 5, and 5 and 8 now wanted, 5 keeps its own, 8 gets new ones and 3 loses
    // them, so handles in use survive an update.
    before.swap(m_handles);
    bool added = false;
    for (const auto& object : m_document->GetVisualObjects()) {
        if (object->GetType() != m_type || !object->GetVisibility() || object->GetLocked() ||
            !m_document->GetSelection().Contains(object.get()))
            continue;
        const auto known = before.find(object->GetId());
        added |= known == before.end();
        m_handles[object->GetId()] = known == before.end()
                                         ? m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(object.get()))
                                         : known->second;
        if (known != before.end()) before.erase(known);
    }
    for (const auto& [id, handles] : before) m_parts.Remove(handles);
    if (added) xDocument::GetDocumentState()->SceneRepaint();
}

bool xTransformReferencePlanesWidget::OnKeyPress(int key, bool autoRepeat, TModifierKeys keys, xViewWidget* view) {
    if (key != Qt::Key_Escape) return xWidget::OnKeyPress(key, autoRepeat, keys, view);
    Finish();
    return true;
}
