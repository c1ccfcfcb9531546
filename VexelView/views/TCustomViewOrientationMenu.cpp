#include "VexelView/views/TCustomViewOrientationMenu.h"

#include <vtkCamera.h>

#include <QApplication>
#include <QHBoxLayout>
#include <QToolButton>
#include <QWidgetAction>

#include "VexelView/views/ViewHost.h"
#include "VexelView/views/xViewWidget3D.h"
#include "foundation/widgets/Icons.h"

using namespace views;

static constexpr int PreviewDelay = 500;  // ms

TCustomViewOrientationMenu::TCustomViewOrientationMenu(xViewWidget3D& view, QWidget* parent)
    : QMenu(tr("Custom"), parent), m_view(view) {
    setObjectName("customOrientations");
    m_preview.setSingleShot(true);
    connect(&m_preview, &QTimer::timeout, this, [this] { Look(m_next); });
    connect(this, &QMenu::aboutToShow, this, [this] {
        m_active = Present();
        Load();
    });
    connect(this, &QMenu::aboutToHide, this, [this] {
        m_preview.stop();
        Look(m_active);
    });
}

void TCustomViewOrientationMenu::Load() {
    clear();
    connect(addAction(tr("Add Current")), &QAction::triggered, this, [this] { m_view.GetCustomViews().Add(m_active); });
    if (m_view.GetCustomViews().All().empty()) return;
    addSeparator();
    for (const auto& [name, orientation] : m_view.GetCustomViews().All()) AddRow(name);
}

void TCustomViewOrientationMenu::AddRow(const QString& name) {
    auto* const row = new QWidget(this);
    row->setObjectName(name);
    row->installEventFilter(this);
    auto* const line = new QHBoxLayout(row);
    line->setContentsMargins(12, 0, 4, 0);
    line->setSpacing(0);
    const auto button = [&](const QString& text, const QString& icon) {
        auto* const added = new QToolButton(row);
        added->setAutoRaise(true);
        added->setToolTip(text);
        if (icon.isEmpty()) {
            added->setText(text);
            added->setMinimumWidth(110);
        } else {
            added->setIcon(ThemedIcon(icon));
        }
        line->addWidget(added, icon.isEmpty() ? 1 : 0);
        return added;
    };
    connect(button(name, {}), &QToolButton::clicked, this, [this, name] {
        m_active = m_view.GetCustomViews().All().at(name);
        while (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
    });
    connect(button(tr("Rename"), "TB_25_a"), &QToolButton::clicked, this, [this, name] {
        while (QWidget* const menu = QApplication::activePopupWidget()) menu->close();
        Rename(name);
    });
    QAction* const action = [&] {
        auto* const widget = new QWidgetAction(this);
        widget->setDefaultWidget(row);
        return widget;
    }();
    connect(button(tr("Delete"), "TB_19_a"), &QToolButton::clicked, this, [this, name, action] {
        m_preview.stop();
        m_view.GetCustomViews().Remove(name);
        removeAction(action);
        action->deleteLater();
    });
    addAction(action);
}

void TCustomViewOrientationMenu::Rename(const QString& name) {
    const auto wanted = m_view.Host().ChooseText(tr("Rename Object"), name);
    if (!wanted || wanted->isEmpty() || m_view.GetCustomViews().Rename(name, *wanted)) return;
    m_view.Host().ReportError(
        tr("An entry with the name '%1' already exists. Please choose a different name.").arg(*wanted));
}

bool TCustomViewOrientationMenu::eventFilter(QObject* row, QEvent* event) {
    const auto& all = m_view.GetCustomViews().All();
    const auto found = all.find(row->objectName());
    if (found != all.end() && event->type() == QEvent::Enter) LookSoon(found->second);
    if (event->type() == QEvent::Leave) LookSoon(m_active);
    return QMenu::eventFilter(row, event);
}

CustomViews::Orientation TCustomViewOrientationMenu::Present() const {
    vtkCamera* const camera = m_view.GetCamera();
    return {VolumeVector::From(camera->GetViewUp()), VolumeVector::From(camera->GetDirectionOfProjection())};
}

void TCustomViewOrientationMenu::LookSoon(const CustomViews::Orientation& orientation) {
    m_next = orientation;
    m_preview.start(PreviewDelay);
}

void TCustomViewOrientationMenu::Look(const CustomViews::Orientation& orientation) {
    m_view.MoveCamera([&](vtkCamera& camera) {
        const VolumePoint focal = VolumePoint::From(camera.GetFocalPoint());
        const double distance = camera.GetDistance();
        camera.SetPosition((focal - orientation.DirectionOfProjection * distance).v);
        camera.SetViewUp(orientation.ViewUp.v);
    });
    m_view.Render(1);
}
