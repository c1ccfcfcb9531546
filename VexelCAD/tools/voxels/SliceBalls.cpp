/*
 * Draws balls as circles, with names, in the slice views that it gets to know through their
 * events. The first repaint of a slice registers a lambda there, which cuts the balls anew when
 * the view calls it. Show does the same for all known slices, and closing a view takes it out of
 * the set.
 */
#include "VexelCAD/tools/voxels/SliceBalls.h"

#include <vtkPlane.h>

#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;

SliceBalls::~SliceBalls() {
    // The lambdas hold this object, so none may stay behind in a view. Closed views have left the
    // set already.
    for (xView* const slice : m_slices) slice->UnregisterLambda(this);
}

void SliceBalls::Show(std::vector<Ball> balls) {
    m_balls = std::move(balls);
    for (xView* const slice : m_slices) ShowIn(slice);
}

void SliceBalls::ShowIn(xView* slice) {
    const auto* const widget = dynamic_cast<const xViewWidget*>(slice);
    SliceLines::Lines others, chosen;
    std::vector<ToolLabels::Label> names;
    for (const Ball& ball : m_balls) {
        // A view widget may show the world moved, so the place goes into its own coordinates
        // before the cut.
        const vec3d place = widget ? widget->FromWorld(ball.place) : ball.place;
        auto circles = CutBall(*slice, place, m_radius);
        if (circles.empty()) continue;
        if (!ball.name.isEmpty())
            names.push_back({ball.name, place + SliceFront(*slice) * 2, ball.chosen ? m_chosen : m_color});
        for (auto& circle : circles) (ball.chosen ? chosen : others).push_back(std::move(circle));
    }
    m_circles.Show(slice, others, m_color);
    m_chosenCircles.Show(slice, chosen, m_chosen);
    m_names[slice->GetViewMode()].Show(names);
}

void SliceBalls::OnViewWidgetEvent(xView* view, TViewEvent event) {
    if (view->IsViewMode3D() || !view->GetPlane()) return;
    m_circles.OnViewWidgetEvent(view, event);
    m_chosenCircles.OnViewWidgetEvent(view, event);
    ToolLabels& names = m_names[view->GetViewMode()];
    names.SetViewMode(view->GetViewMode());
    names.OnViewWidgetEvent(view, event);
    if (event == TViewEvent::Closed && m_slices.erase(view)) view->UnregisterLambda(this);
    // Goes on only for the first repaint of a view; insert tells whether the view is new, so the
    // lambda is registered once.
    if (event != TViewEvent::Repaint || !m_slices.insert(view).second) return;
    view->RegisterLambda(this, [this, view](vtkPlane*) { ShowIn(view); });
    ShowIn(view);
}
