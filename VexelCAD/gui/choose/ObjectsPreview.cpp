/*
 * Fills a 3D view of its own with actors and frames the camera on them from the front. Show turns
 * objects into preview actors and passes them to ShowActors, which swaps them for those before. A
 * resize frames them again.
 */
#include "VexelCAD/gui/choose/ObjectsPreview.h"

ObjectsPreview::ObjectsPreview(QWidget* parent) : x3DViewWidget(parent, TViewMode::RegistrationResult3D) {
    setObjectName("ObjectsPreview");
    SetViewOrientation(TViewOrientation::Front);
}

ObjectsPreview::~ObjectsPreview() {
    for (const auto& actor : m_actors) RemoveActor(actor);
}

void ObjectsPreview::Show(const std::vector<const xVisualObject*>& objects) {
    // An object that yields no actor is skipped, and an empty list clears the view.
    std::vector<vtkSmartPointer<vtkActor>> actors;
    for (const xVisualObject* const object : objects)
        if (const auto actor = object->CreatePreviewActor()) {
            actor->SetVisibility(true);
            actors.emplace_back(actor);
        }
    ShowActors(actors);
}

void ObjectsPreview::ShowActors(const std::vector<vtkSmartPointer<vtkActor>>& actors) {
    for (const auto& actor : m_actors) RemoveActor(actor);
    m_actors = actors;
    for (const auto& actor : m_actors) AddActor(actor, TRenderingLayer::Scene, TActorProperties::Surface, 1, true);
    LookAtAll();
}

void ObjectsPreview::LookAtAll() {
    double bounds[6];
    // Without bounds to frame, the camera stays where it was.
    if (ComputeVisiblePropBounds(bounds)) ResetCamera(bounds);
    Refresh();
}

void ObjectsPreview::resizeEvent(QResizeEvent* event) {
    x3DViewWidget::resizeEvent(event);
    LookAtAll();
}
