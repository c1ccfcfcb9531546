/*
 * Draws the flying camera as two handles joined by a line, its eye and its focal point, and moves
 * the one that is dragged. Show reads both points from the camera of Space() and Drag writes them
 * back there, so the tool keeps no copy. The Kind of a handle tells Drag which point to move and
 * Hint which text to give.
 */
#include "VexelView/views/xFlyCameraTool.h"

#include <vtkCamera.h>

#include <QCoreApplication>

#include "VexelView/views/ViewDrawing.h"
#include "VexelView/views/xViewWidget3D.h"

using namespace views;

/// On its way from the target as far as the view goes, so that the mouse reaches it.
static DisplayPoint Reachable(const DisplayPoint& place, const DisplayPoint& target, const xViewWidgetBase& view) {
    const double inset = 12 * xViewWidgetParams::sPixelRatio;
    const double limits[] = {view.DisplaySize().width() - inset, view.DisplaySize().height() - inset};
    double part = 1;
    // Finds the largest part of the way that stays within the inset on both axes. With limits of
    // 12 and 788, a target at 400 and a place at 1176 it is 388 / 776 = 0.5, which puts the handle
    // at 788.
    for (int i = 0; i < 2; ++i) {
        const double way = place.v[i] - target.v[i];
        if (std::abs(way) > 1e-6) part = std::min(part, ((way > 0 ? limits[i] : inset) - target.v[i]) / way);
    }
    // A target that is itself out of sight can make the part negative; the clamp below then brings
    // the handle to the border.
    part = std::max(0., part);
    DisplayPoint reached;
    for (int i = 0; i < 2; ++i)
        reached.v[i] = std::clamp(target.v[i] + part * (place.v[i] - target.v[i]), inset, std::max(inset, limits[i]));
    return reached;
}

std::vector<SpaceTool::Handle> xFlyCameraTool::Show(const xViewWidgetBase& view, ViewDrawing& lines) const {
    const QColor blue(0, 179, 230), green(84, 230, 0);
    const DisplayPoint eye = view.WorldToDisplay(VolumePoint::From(Space().GetCamera()->GetPosition())),
                       target = view.WorldToDisplay(VolumePoint::From(Space().GetCamera()->GetFocalPoint()));
    lines.Line(target, eye, green);
    return {{Reachable(eye, target, view), Eye, false, blue}, {Reachable(target, target, view), Target, false, green}};
}

QString xFlyCameraTool::Hint(int kind) const {
    const char* const texts[] = {QT_TRANSLATE_NOOP("TFlyCamera", "Move the Camera"),
                                 QT_TRANSLATE_NOOP("TFlyCamera", "Move Target Point")};
    return QCoreApplication::translate("TFlyCamera", texts[kind]);
}

void xFlyCameraTool::Drag(int kind, const VolumePoint& from, const VolumePoint& to, const xViewWidgetBase&) {
    Space().MoveCamera([&](vtkCamera& camera) {
        VolumePoint eye = VolumePoint::From(camera.GetPosition()), target = VolumePoint::From(camera.GetFocalPoint());
        (kind == Eye ? eye : target) = (kind == Eye ? eye : target) + (to - from);
        const VolumeVector ahead = target - eye;
        if (Length(ahead) < 1) return;  // it can't look at itself
        camera.SetPosition(eye.v);
        camera.SetFocalPoint(target.v);
        VolumeVector up = VolumeVector::From(camera.GetViewUp());
        // Within about 3 degrees of the line of sight, up no longer fixes the roll. The swapped
        // components are never parallel to ahead: for (0, 0, 5) they are (-5, 0, 0).
        if (Length(Cross(Unit(ahead), Unit(up))) < 0.05) up = {{-ahead.v[2], ahead.v[0], ahead.v[1]}};
        camera.SetViewUp(up.v);
        camera.OrthogonalizeViewUp();
    });
}
