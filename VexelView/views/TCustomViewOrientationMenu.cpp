/*
 * Lists the saved orientations, anew each time the menu opens, and turns the view while the mouse
 * rests on a row. m_active is what the view returns to when the menu hides: opening sets it to the
 * present orientation, and a click on a name replaces it, so closing the menu applies the choice.
 * The rows report the mouse through eventFilter, which sets m_next and restarts the preview timer.
 */
#include "VexelView/views/TCustomViewOrientationMenu.h"

#include <QApplication>
#include <QHBoxLayout>
#include <QToolButton>
#include <QWidgetAction>

#include "VexelView/views/ViewHost.h"
#include "foundation/widgets/Icons.h"

static constexpr int PreviewDelay = 500;  // ms

TCustomViewOrientationMenu::TCustomViewOrientationMenu(CustomViews& known, ViewHost& host, TurnedView view,
                                                       QWidget* parent)
    : QMenu(tr("Custom"), parent), m_known(known), m_host(host), m_view(std::move(view)) {
    setObjectName("customOrientations");
    m_preview.setSingleShot(true);
    connect(&m_preview, &QTimer::timeout, this, [this] { m_view.look(m_next); });
    connect(this, &QMenu::aboutToShow, this, [this] {
        m_active = m_view.present();
        Load();
    });
    connect(this, &QMenu::aboutToHide, this, [this] {
        // A preview still pending would otherwise turn the view after the menu has gone.
        m_preview.stop();
        m_view.look(m_active);
    });
}

void TCustomViewOrientationMenu::Load() {
    clear();
    // Saves the orientation from when the menu opened, not one that is being previewed.
    connect(addAction(tr("Add Current")), &QAction::triggered, this, [this] { m_known.Add(m_active); });
    if (m_known.All().empty()) return;
    addSeparator();
    for (const auto& [name, orientation] : m_known.All()) AddRow(name);
}

void TCustomViewOrientationMenu::AddRow(const QString& name) {
    auto* const row = new QWidget(this);
    // The object name is the key by which eventFilter finds the row's orientation.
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
        // Must be set before the menus close, since hiding turns the view to m_active. The loop
        // closes the parent menus too.
        m_active = m_known.All().at(name);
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
        // m_next is a copy, so a pending preview would still turn to the deleted orientation.
        m_preview.stop();
        m_known.Remove(name);
        removeAction(action);
        // The action owns the row and thus the button whose click is being handled, so it may only
        // be deleted later.
        action->deleteLater();
    });
    addAction(action);
}

void TCustomViewOrientationMenu::Rename(const QString& name) {
    const auto wanted = m_host.ChooseText(tr("Rename Object"), name);
    if (!wanted || wanted->isEmpty() || m_known.Rename(name, *wanted)) return;
    m_host.ReportError(tr("An entry with the name '%1' already exists. Please choose a different name.").arg(*wanted));
}

bool TCustomViewOrientationMenu::eventFilter(QObject* row, QEvent* event) {
    const auto& all = m_known.All();
    const auto found = all.find(row->objectName());
    if (found != all.end() && event->type() == QEvent::Enter) LookSoon(found->second);
    // Going back waits as long as a preview does. Entering the next row within 500 ms replaces it,
    // so the view goes straight from one preview to the other.
    if (event->type() == QEvent::Leave) LookSoon(m_active);
    return QMenu::eventFilter(row, event);
}

void TCustomViewOrientationMenu::LookSoon(const CustomViews::Orientation& orientation) {
    m_next = orientation;
    m_preview.start(PreviewDelay);
}
