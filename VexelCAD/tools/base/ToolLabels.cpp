/*
 * Shows texts at world places through a pool of billboard actors, which grows with the labels and
 * hides what is left over. OnViewWidgetEvent adds the actors to views of the current mode, removes
 * them from closing ones and fits the font to the pixel ratio. IsAt works out the text's rectangle
 * by estimate, without asking an actor.
 */
#include "VexelCAD/tools/base/ToolLabels.h"

#include <vtkAutoInit.h>
#include <vtkTextProperty.h>

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/views/xViewWidget.h"

VTK_MODULE_INIT(vtkRenderingFreeType);

namespace {
constexpr int fontSize = 15, beside = 12;  // the latter from a place to the text's lower left corner
}

bool ToolLabels::IsAt(const Label& label, int x, int y, const xViewWidget& view, double around) {
    // The average width of a letter as a part of the font's height. At pixel ratio 1 a text of 4
    // letters is 15 high and 39 wide; with its place at x = 100 it reaches from 112 to 151, or
    // centred from 80.5 to 119.5.
    constexpr double letterWidth = 0.65;
    const double height = fontSize * view.GetPixelRatio(), width = letterWidth * height * label.text.size();
    const ml::vec3d place = view.WorldToDisplay(label.place);
    const double left = place.x + (label.centred ? -width / 2 : beside),
                 low = place.y + (label.centred ? -height / 2 : beside);
    return x >= left - around && x <= left + width + around && y >= low - around && y <= low + height + around;
}

ToolLabels::~ToolLabels() {
    Leave();
}

void ToolLabels::Leave() const {
    if (xScene* const scene = xDocumentContext::Get().scene)
        for (const auto& actor : m_actors) scene->RemoveActor(actor);
}

void ToolLabels::SetViewMode(TViewMode mode) {
    if (std::exchange(m_mode, mode) == mode) return;
    Leave();
    // OnViewWidgetEvent ignores views of another mode even when they close, so their pointers
    // would stay here after the views are gone.
    m_views.clear();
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
    // Goes over the actors, not the labels: with 5 actors and 3 labels, numbers 3 and 4 are hidden
    // and kept for later.
    for (std::size_t i = 0; i < m_actors.size(); ++i) {
        vtkBillboardTextActor3D& actor = *m_actors[i];
        actor.SetVisibility(i < labels.size());
        if (i >= labels.size()) continue;
        const Label& label = labels[i];
        actor.SetInput(label.text.toUtf8().constData());
        actor.SetPosition(label.place.x, label.place.y, label.place.z);
        // IsAt counts on the same offset and justification, so change them together.
        const int aside = label.centred ? 0 : beside;
        actor.SetDisplayOffset(aside, aside);
        label.centred ? actor.GetTextProperty()->SetJustificationToCentered()
                      : actor.GetTextProperty()->SetJustificationToLeft();
        label.centred ? actor.GetTextProperty()->SetVerticalJustificationToCentered()
                      : actor.GetTextProperty()->SetVerticalJustificationToBottom();
        actor.GetTextProperty()->SetColor(label.color.red, label.color.green, label.color.blue);
    }
}

void ToolLabels::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (view->GetViewMode() != m_mode) return;
    // Taken out first, so that a view is listed once however often it repaints, and a closed one
    // not at all.
    std::erase(m_views, view);
    if (event != TViewEvent::Closed) m_views.push_back(view);
    const auto* const widget = dynamic_cast<const xViewWidget*>(view);
    for (const auto& actor : m_actors) {
        // Set again at each event, so the size follows a view whose ratio changes: 15 becomes 30
        // at ratio 2.
        if (widget) actor->GetTextProperty()->SetFontSize(static_cast<int>(fontSize * widget->GetPixelRatio()));
        if (event == TViewEvent::Repaint)
            view->AddActor(actor, TRenderingLayer::Overlay, TActorProperties::Unchanged, 1, false);
        if (event == TViewEvent::Closed) view->RemoveActor(actor);
    }
}
