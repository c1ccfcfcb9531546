/*
 * Holds a single 3D view and steers its camera. When the cross-section moves, SetWidgetOrigin lets
 * the camera follow it if a thin slab is shown, and refreshes the scout planes. The orientation
 * menu is built on first use, hung on the cube indicator and acts on the same camera.
 * CreatePresenterWindow must have made the view before the menu is asked for.
 */
#include "VexelView/views/TPresenterWindow3D.h"

#include <vtkCamera.h>

#include <QMenu>

#include "VexelView/views/TCubeIndicator.h"
#include "VexelView/views/TCustomViewOrientationMenu.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidget3D.h"
#include "VexelView/views/xVolumeVTK.h"

bool TPresenterWindow3D::CreatePresenterWindow(TImageType type, TRawData* volume) {
    if (!m_views.empty() || !Is3DLike(type)) return false;
    m_views.push_back(new xViewWidget3D(this, type, volume, Host()));
    SetColor(Qt::white);
    // Only the true 3D type gets a zapper and a visible object toolbar; other 3D-like types keep
    // theirs hidden.
    CreateToolbars(type == TImageType::View3D);
    if (ObjectToolbar()) ObjectToolbar()->setVisible(type == TImageType::View3D);
    LayOut();
    return true;
}

xViewWidget3D* TPresenterWindow3D::Widget3D() const {
    // The cast holds because CreatePresenterWindow puts only an xViewWidget3D into the list.
    // Without a view the result is null.
    return static_cast<xViewWidget3D*>(MainWidget());
}

bool TPresenterWindow3D::HasSliceToChoose() const {
    return Host().IsCPRLayout();
}

void TPresenterWindow3D::SetWidgetOrigin(const VolumePoint&) {
    // The point passed in isn't used: the slab reads its place from the cross-section window,
    // which therefore has to be moved before this call.
    PutSlabOnSection();
    UpdateScout();
}

void TPresenterWindow3D::PutSlabOnSection() {
    xViewWidget3D* const view = Widget3D();
    // The camera follows only with a thin slab in the panoramic layout and, below, with a parallel
    // projection, so a fly-through is never pulled away.
    if (!view || !view->GetViewVolume() || !view->GetViewVolume()->HasThinSlab() || !Host().IsCPRLayout()) return;
    const IxPresenterWindow* const window = Host().FindPresenterWindow(TImageType::CrossSection, false);
    if (!window || !view->GetCamera()->GetParallelProjection()) return;
    const IxPlannerView* const section = window->GetMainWidgetVTK();
    view->MoveCamera([section](vtkCamera& camera) {
        // Read before the focal point changes, because VTK derives the distance from focal point
        // and position.
        const double distance = camera.GetDistance();
        const VolumePoint centre = section->GetWidgetOrigin();
        camera.SetFocalPoint(centre.v);
        // The camera stands on the normal and looks back at the section: centre (0,0,0), normal
        // (0,1,0) and distance 500 put it at (0,500,0).
        camera.SetPosition((centre + section->GetWidgetNormal() * distance).v);
        camera.SetViewUp((-section->GetWidgetViewUp()).v);
    });
}

void TPresenterWindow3D::UpdateScout() {
    xViewWidget3D* const view = Widget3D();
    // Setting the present mode again places the planes anew; mode 0 means that none are shown.
    if (view && view->GetScoutMode() != 0) view->ShowScoutPlanes(view->GetScoutMode());
}

void TPresenterWindow3D::DrawWidget(int) {
    if (MainWidget()) MainWidget()->Render(1);
}

QMenu* TPresenterWindow3D::OrientationMenu() {
    // Built once and then reused; the window owns it as its Qt parent.
    if (m_menu) return m_menu;
    m_menu = new QMenu(this);
    const auto add = [this](const QString& text, auto look) {
        connect(m_menu->addAction(text), &QAction::triggered, this, [this, look] { look(*Widget3D()); });
    };
    add(tr("Top"), [](xViewWidget3D& view) { view.SetAxialView(-1); });
    add(tr("Bottom"), [](xViewWidget3D& view) { view.SetAxialView(1); });
    add(tr("Left"), [](xViewWidget3D& view) { view.SetSagittalView(-1); });
    add(tr("Right"), [](xViewWidget3D& view) { view.SetSagittalView(1); });
    add(tr("Front"), [](xViewWidget3D& view) { view.SetCoronalView(1, 1); });
    add(tr("Back"), [](xViewWidget3D& view) { view.SetCoronalView(-1, 1); });
    // Two callbacks for the submenu of custom views: the first reads the camera's orientation, the
    // second applies a stored one.
    const TurnedView turned{[this] {
                                vtkCamera* const camera = Widget3D()->GetCamera();
                                return CustomViews::Orientation{VolumeVector::From(camera->GetViewUp()),
                                                                VolumeVector::From(camera->GetDirectionOfProjection())};
                            },
                            [this](const CustomViews::Orientation& orientation) {
                                Widget3D()->MoveCamera([&](vtkCamera& camera) {
                                    const VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
                                    const double distance = camera.GetDistance();
                                    // Keeps focal point and distance, so only the direction
                                    // changes: focal point (0,0,0), direction (0,1,0) and distance
                                    // 400 give (0,-400,0).
                                    camera.SetPosition((focal - orientation.DirectionOfProjection * distance).v);
                                    camera.SetViewUp(orientation.ViewUp.v);
                                });
                                Widget3D()->Render(1);
                            }};
    m_menu->addMenu(new TCustomViewOrientationMenu(Widget3D()->GetCustomViews(), Host(), turned, m_menu));
    // The switches below need a volume to act on. As the menu is kept, this is decided on the
    // first call.
    if (!Widget3D()->GetViewVolume()) return m_menu;
    m_menu->addSeparator();
    const auto addSwitch = [this](const QString& text, auto isOn, auto turn) {
        QAction* const action = m_menu->addAction(text);
        action->setCheckable(true);
        // The state can also change outside the menu, so the check marks are refreshed each time
        // it opens. setChecked doesn't emit triggered, so refreshing switches nothing.
        connect(m_menu, &QMenu::aboutToShow, action, [=, this] { action->setChecked(isOn(*Widget3D())); });
        connect(action, &QAction::triggered, this, [this, turn](bool on) { turn(*Widget3D(), on); });
    };
    addSwitch(
        tr("Fly Through"), [](xViewWidget3D& view) { return !view.GetCamera()->GetParallelProjection(); },
        [](xViewWidget3D& view, bool on) { view.SetPerspectiveProjection(on); });
    addSwitch(
        tr("Thin Slab"), [](xViewWidget3D& view) { return view.GetViewVolume()->HasThinSlab(); },
        [this](xViewWidget3D& view, bool on) {
            // Must come first, as PutSlabOnSection returns at once while there is no thin slab.
            view.SetThinSlab(on);
            PutSlabOnSection();
        });
    return m_menu;
}

void TPresenterWindow3D::SetCubeIndicatorPosition() {
    TPresenterWindow::SetCubeIndicatorPosition();
    TCubeIndicator* const cube = MainWidget() ? MainWidget()->CubeIndicator() : nullptr;
    // Asked for only when there is a cube, and so a view, which the menu needs. Repeated calls
    // hand over the same menu.
    if (cube) cube->EnableOrientationMenu(OrientationMenu());
}
