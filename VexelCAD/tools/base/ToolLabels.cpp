#include "VexelCAD/tools/base/ToolLabels.h"

#include <vtkAutoInit.h>
#include <vtkTextProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/views/xViewWidget.h"

VTK_MODULE_INIT(vtkRenderingFreeType);

namespace {
constexpr int fontSize = 15;
}

std::pair<double, double> ToolLabels::SizeOf(const QString& text, const xViewWidget& view) {
    constexpr double letterWidth = 0.65;
    const double size = fontSize * view.GetPixelRatio();
    return {letterWidth * size * static_cast<double>(text.size()), size};
}

ToolLabels::~ToolLabels() {
    if (xScene* const scene = xDocumentContext::Get().scene)
        for (const auto& actor : m_actors) scene->RemoveActor(actor);
}

void ToolLabels::Show(const std::vector<Label>& labels) {
    while (m_actors.size() < labels.size()) {
        const auto actor = m_actors.emplace_back(vtkSmartPointer<vtkBillboardTextActor3D>::New());
        actor->PickableOff();
        vtkTextProperty& look = *actor->GetTextProperty();
        look.BoldOn();
        look.ShadowOn();
        for (xView* const view : m_views) OnViewWidgetEvent(view, TViewEvent::Repaint);
    }
    for (std::size_t i = 0; i < m_actors.size(); ++i) {
        vtkBillboardTextActor3D& actor = *m_actors[i];
        actor.SetVisibility(i < labels.size());
        if (i >= labels.size()) continue;
        const Label& label = labels[i];
        actor.SetInput(label.text.toUtf8().constData());
        actor.SetPosition(label.place.x, label.place.y, label.place.z);
        const ml::vec3d aside = label.centred ? ml::vec3d() : Beside;
        actor.SetDisplayOffset(static_cast<int>(aside.x), static_cast<int>(aside.y));
        label.centred ? actor.GetTextProperty()->SetJustificationToCentered()
                      : actor.GetTextProperty()->SetJustificationToLeft();
        label.centred ? actor.GetTextProperty()->SetVerticalJustificationToCentered()
                      : actor.GetTextProperty()->SetVerticalJustificationToBottom();
        actor.GetTextProperty()->SetColor(label.color.red, label.color.green, label.color.blue);
    }
}

void ToolLabels::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (view->GetViewMode() != TViewMode::View3D) return;
    std::erase(m_views, view);
    if (event != TViewEvent::Closed) m_views.push_back(view);
    const auto* const widget = dynamic_cast<const xViewWidget*>(view);
    for (const auto& actor : m_actors) {
        if (widget) actor->GetTextProperty()->SetFontSize(static_cast<int>(fontSize * widget->GetPixelRatio()));
        if (event == TViewEvent::Repaint)
            view->AddActor(actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, false);
        if (event == TViewEvent::Closed) view->RemoveActor(actor);
    }
}
