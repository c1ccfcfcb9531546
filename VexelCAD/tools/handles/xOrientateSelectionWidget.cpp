/*
 * Keeps an orientation ring for each unlocked mesh among the given objects or the selection, and
 * builds the whole set anew in LoadWidgets when objects, selection or locks change.
 */
#include "VexelCAD/tools/handles/xOrientateSelectionWidget.h"

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/handles/xMeshLabelOrientateWidget.h"

xOrientateSelectionWidget::xOrientateSelectionWidget(std::vector<int> objects) : m_objects(std::move(objects)) {
    SetHint(QObject::tr("Drag the ring: the object's own axes turn, its surface stays."));
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    LoadWidgets();
}

xOrientateSelectionWidget::~xOrientateSelectionWidget() {
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

void xOrientateSelectionWidget::LoadWidgets() {
    // The old pointers serve as keys for removing the parts.
    for (const void* const ring : m_rings) m_parts.Remove(ring);
    m_rings.clear();
    std::vector<xVisualObject*> objects;
    for (const int id : m_objects)
        if (xVisualObject* const object = m_document->GetVisualObjectById(id)) objects.push_back(object);
    // Asks whether ids were given, not whether they were found: if all given objects are gone,
    // there are no rings, and the selection is not used instead.
    if (m_objects.empty()) objects = m_document->GetSelection().GetEntries();
    for (xVisualObject* const object : objects)
        if (auto* const label = dynamic_cast<xMeshLabel*>(object);
            label && !label->GetLocked() && m_document->GetVisualObjectIndex(label) >= 0)
            m_rings.push_back(m_parts.Own(std::make_unique<xMeshLabelOrientateWidget>(label)));
    xDocument::GetDocumentState()->SceneRepaint();
}
