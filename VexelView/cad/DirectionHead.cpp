/*
 * Puts a small cube at the lower left of a CAD view and keeps it turned like that view's camera.
 * Camera changes reach Follow through a registered callback, and resizing reaches Place through an
 * event filter. In 3D the cube also has a menu, whose choices go the other way and turn the
 * camera.
 */
#include "VexelView/cad/DirectionHead.h"

#include <QEvent>
#include <QMenu>
#include <algorithm>
#include <cmath>

#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/views/TCubeIndicator.h"
#include "VexelView/views/TCustomViewOrientationMenu.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

class Head : public TCubeIndicator {
public:
    Head(xViewWidget& view, TMainForm& form) : TCubeIndicator(&view), m_view(view), m_menu(new QMenu(this)) {
        const std::pair<QString, TViewOrientation> directions[] = {
            {tr("Top"), TViewOrientation::Top},     {tr("Bottom"), TViewOrientation::Bottom},
            {tr("Left"), TViewOrientation::Left},   {tr("Right"), TViewOrientation::Right},
            {tr("Front"), TViewOrientation::Front}, {tr("Back"), TViewOrientation::Back}};
        for (const auto& [text, direction] : directions)
            m_menu->addAction(text, this,
                              [this, direction = direction] { m_view.SetViewOrientation(direction, true); });
        // On slices the menu is filled but not enabled, so the cube only shows the direction
        // there.
        if (view.IsViewMode3D()) {
            xViewWidget3D& plan = *form.LayoutManager->Get3DWindow()->Widget3D();
            // The named directions belong to the plan's 3D view, but these two functions make the
            // menu read and turn the camera of this view.
            const TurnedView turned{[this] {
                                        xCameraInterface& camera = *m_view.GetCamera();
                                        return CustomViews::Orientation{
                                            VolumeVector::From(camera.GetViewUp()),
                                            VolumeVector::From(camera.GetDirectionOfProjection())};
                                    },
                                    [this](const CustomViews::Orientation& wanted) { Look(wanted); }};
            m_menu->addMenu(new TCustomViewOrientationMenu(plan.GetCustomViews(), plan.Host(), turned, m_menu));
            EnableOrientationMenu(m_menu);
        }
        setFixedSize(adjustSz({54, 54}));
        view.installEventFilter(this);
        view.RegisterLambda(this, [this](xCameraInterface*) { Follow(); });
        // Neither a resize nor a camera change has been reported yet, so both are done once by
        // hand.
        Place();
        Follow();
    }

private:
    void Place() { move(2, parentWidget()->height() - height() - 2); }
    // Turns the camera about its focal point and keeps the distance, provided that the direction
    // has length 1. With the focal point at 0, 0, 0, direction 0, 0, -1 and distance 100, the
    // camera goes to 0, 0, 100.
    void Look(const CustomViews::Orientation& wanted) {
        m_view.MoveCamera([&](xCameraInterface& camera) {
            const VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
            const VolumePoint at = focal - wanted.DirectionOfProjection * camera.GetDistance();
            camera.SetPosition(at.v[0], at.v[1], at.v[2]);
            camera.SetViewUp(wanted.ViewUp.v[0], wanted.ViewUp.v[1], wanted.ViewUp.v[2]);
        });
        m_view.Refresh();
    }
    void Follow() {
        xCameraInterface& camera = *m_view.GetCamera();
        SetCubeOrientation(VolumeVector::From(camera.GetDirectionOfProjection()),
                           VolumeVector::From(camera.GetViewUp()));
        // The letters at a slice's edges tell enough unless it lies aslant.
        const double* const ahead = camera.GetDirectionOfProjection();
        // For a direction of length 1, a part above 0.9999 means less than about 0.8 degrees off
        // an axis, whichever way it points.
        const bool straight = std::any_of(ahead, ahead + 3, [](double part) { return std::abs(part) > 0.9999; });
        setVisible(m_view.IsViewMode3D() || !straight);
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Resize) Place();
        // The event is only watched; returning true would keep the resize from the view itself.
        return false;
    }

    xViewWidget& m_view;
    QMenu* m_menu;
};

}  // namespace

void AddDirectionHead(xViewWidget& view, TMainForm& form) {
    // The view is the parent and deletes the head, so no pointer is kept.
    new Head(view, form);
}
