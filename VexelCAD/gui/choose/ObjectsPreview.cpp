#include "VexelCAD/gui/choose/ObjectsPreview.h"

ObjectsPreview::ObjectsPreview(QWidget* parent) : x3DViewWidget(parent, TViewMode::RegistrationResult3D) {
    setObjectName("ObjectsPreview");
    SetViewOrientation(TViewOrientation::Front);
}

ObjectsPreview::~ObjectsPreview() {
    for (const auto& actor : m_actors) RemoveActor(actor);
}

void ObjectsPreview::Show(const std::vector<const xVisualObject*>& objects) {
    for (const auto& actor : m_actors) RemoveActor(actor);
    m_actors.clear();
    for (const xVisualObject* const object : objects)
        if (const auto actor = object->CreatePreviewActor()) {
            actor->SetVisibility(true);
            AddActor(actor, TRenderingLayer::Scene, TActorProperties::Surface, 1, true);
            m_actors.push_back(actor);
        }
    LookAtAll();
}

void ObjectsPreview::LookAtAll() {
    double bounds[6];
    if (ComputeVisiblePropBounds(bounds)) ResetCamera(bounds);
    Refresh();
}

void ObjectsPreview::resizeEvent(QResizeEvent* event) {
    x3DViewWidget::resizeEvent(event);
    LookAtAll();
}
