/*
 * Shows an occlusor at the mouse while that is over one of the given models, and reports the place
 * on a click. Begin joins the bodies into one mesh, after which moves shift only its actor, and a
 * click reads the place back from that actor.
 */
#include "VexelCAD/tools/models/xAddOcclusorWidget.h"

#include <vtkAppendPolyData.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/tools/base/Tubes.h"
#include "VexelCAD/views/xViewWidget.h"

xAddOcclusorWidget::xAddOcclusorWidget() : xWidget(false) {
    m_actors.Add(m_body, xColor(0.58f, 0.56f, 0.49f));
    m_parts.Add(m_actors);
    SetHint(QObject::tr("Click where the occlusor goes."));
}

std::unique_ptr<xObject> xAddOcclusorWidget::Parameters() {
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty("Adding", true);
    return parameters;
}

void xAddOcclusorWidget::Begin(std::vector<xMeshLabel*> models, const std::vector<std::shared_ptr<xPolyData>>& bodies) {
    m_models = std::move(models);
    vtkNew<vtkAppendPolyData> all;
    for (const auto& body : bodies) all->AddInputData(body.get());
    shapes::Join(m_body, all);
    m_actors.SetVisibility(false);  // until the mouse is over a model
}

bool xAddOcclusorWidget::OnMouseMove(int x, int y, int, int, TModifierKeys, xViewWidget* view) {
    // Only the models can be hit, so the occlusor under the mouse doesn't get in its own way.
    std::vector<vtkActor*> among;
    for (xMeshLabel* const model : m_models) among.push_back(model->GetActor());
    ml::vec3d place;
    if (!view->IsViewMode3D() || !view->Pick(x, y, among, place)) return false;
    m_actors.Get(0)->SetPosition(place.data());
    m_actors.SetVisibility(true);
    xDocument::GetDocumentState()->SceneRefresh();
    return true;
}

bool xAddOcclusorWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // The click goes through the move first, so the place is that of the click even if no move
    // came before. A click beside the models places nothing.
    if (!OnMouseMove(x, y, x, y, keys, view)) return false;
    if (Placed) Placed(ml::vec3d(m_actors.Get(0)->GetPosition()));
    return true;
}
