#include "VexelView/cad/DirectionHead.h"

#include <QEvent>
#include <QMenu>

#include "VexelCAD/views/xViewWidget.h"
#include "VexelView/views/TCubeIndicator.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/ScreenScale.h"

namespace {

class Head : public TCubeIndicator {
public:
    explicit Head(xViewWidget& view) : TCubeIndicator(&view), m_view(view), m_menu(new QMenu(this)) {
        const std::pair<QString, TViewOrientation> directions[] = {
            {tr("Top"), TViewOrientation::Top},     {tr("Bottom"), TViewOrientation::Bottom},
            {tr("Left"), TViewOrientation::Left},   {tr("Right"), TViewOrientation::Right},
            {tr("Front"), TViewOrientation::Front}, {tr("Back"), TViewOrientation::Back}};
        for (const auto& [text, direction] : directions)
            m_menu->addAction(text, this, [this, direction = direction] { m_view.SetViewOrientation(direction); });
        m_menu->addSeparator();
        QAction* const grid = m_menu->addAction(tr("Grid"));
        grid->setCheckable(true);
        grid->setChecked(x3DViewWidget::GetGridSpacing() > 0);
        QObject::connect(grid, &QAction::toggled, this, [this](bool on) {
            x3DViewWidget::SetGridSpacing(on ? ReadFloatSetting("Grid", "Spacing", 5) : 0);
            m_view.update();
        });
        EnableOrientationMenu(m_menu);
        setFixedSize(adjustSz({54, 54}));
        view.installEventFilter(this);
        view.RegisterLambda(this, [this](xCameraInterface*) { Follow(); });
        Place();
        Follow();
        show();
    }

private:
    void Place() { move(2, parentWidget()->height() - height() - 2); }
    void Follow() {
        xCameraInterface& camera = *m_view.GetCamera();
        SetCubeOrientation(VolumeVector::From(camera.GetDirectionOfProjection()),
                           VolumeVector::From(camera.GetViewUp()));
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() == QEvent::Resize) Place();
        return false;
    }

    xViewWidget& m_view;
    QMenu* m_menu;
};

}  // namespace

void AddDirectionHead(xViewWidget& view) {
    new Head(view);
}
