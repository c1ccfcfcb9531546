#include "VexelView/views/TPresenterWindow3D.h"

#include <QMenu>

#include "VexelView/views/TCubeIndicator.h"
#include "VexelView/views/TCustomViewOrientationMenu.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidget3D.h"

bool TPresenterWindow3D::CreatePresenterWindow(TImageType type, TRawData* volume) {
    if (!m_views.empty() || !Is3DLike(type)) return false;
    m_views.push_back(new xViewWidget3D(this, type, volume, Host()));
    SetColor(Qt::white);
    CreateToolbars(false);
    if (ObjectToolbar()) ObjectToolbar()->setVisible(type == TImageType::View3D);
    LayOut();
    return true;
}

xViewWidget3D* TPresenterWindow3D::Widget3D() const {
    return static_cast<xViewWidget3D*>(MainWidget());
}

void TPresenterWindow3D::UpdateScout() {
    xViewWidget3D* const view = Widget3D();
    if (view && view->GetScoutMode() != 0) view->ShowScoutPlanes(view->GetScoutMode());
}

void TPresenterWindow3D::DrawWidget(int) {
    if (MainWidget()) MainWidget()->Render(1);
}

QMenu* TPresenterWindow3D::OrientationMenu() {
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
    m_menu->addMenu(new TCustomViewOrientationMenu(*Widget3D(), m_menu));
    return m_menu;
}

void TPresenterWindow3D::SetCubeIndicatorPosition() {
    TPresenterWindow::SetCubeIndicatorPosition();
    TCubeIndicator* const cube = MainWidget() ? MainWidget()->CubeIndicator() : nullptr;
    if (cube) cube->EnableOrientationMenu(OrientationMenu());
}
