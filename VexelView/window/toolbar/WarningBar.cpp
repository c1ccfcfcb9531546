/*
 * Floats a message over the lower edge of its parent, outside any layout, and so has to find its
 * own place. ShowWarning sets the text, shows or hides the bar and calls Place. The event filter
 * calls Place again when the parent or the mouse legend changes while the bar is visible.
 */
#include "VexelView/window/toolbar/WarningBar.h"

#include <QEvent>
#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

#include "VexelView/window/toolbar/THintWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"

WarningBar::WarningBar(QWidget* parent) : QFrame(parent), label(Named(new QLabel, "warningText")) {
    setObjectName("warningBar");
    setStyleSheet(
        "#warningBar { background-color: rgba(64, 46, 16, 92%); border: 1px solid rgb(214, 158, 66); "
        "border-radius: 4px; }"
        // It looks alike in every theme, so its text does too.
        "#warningBar QLabel { color: rgb(250, 236, 212); background: transparent; }"
        "#warningBar QToolButton { background: transparent; border: none; }");
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(12, 8, 8, 8);
    row->setSpacing(10);
    auto* const icon = new QLabel;
    icon->setPixmap(IconPixmap("alert-triangle", adjustSz({20, 20}), QColor(240, 190, 90)));
    row->addWidget(icon, 0, Qt::AlignTop);
    label->setWordWrap(true);
    row->addWidget(label, 1);
    auto* const close = Named(new QToolButton, "closeWarning");
    close->setIcon(IconPixmap("TB_17", adjustSz({16, 16}), QColor(250, 236, 212)));
    close->setToolTip(tr("Close"));
    // Closing only hides the bar; the next text that isn't empty brings it back.
    connect(close, &QToolButton::clicked, this, &QWidget::hide);
    row->addWidget(close, 0, Qt::AlignTop);
    // A child outside a layout isn't told when its parent is resized, so it listens in. The parent
    // must therefore not be null.
    parent->installEventFilter(this);
    hide();
}

void WarningBar::ShowWarning(const QString& text) {
    label->setText(text);
    setVisible(!text.isEmpty());
    Place();
}

void WarningBar::Place() {
    // If the scale leaves 560 as it is, a parent 500 wide gives 460, and one 1000 wide gives 560.
    const int width = std::min(parentWidget()->width() - 40, adjustWidth(560));
    // The label wraps, so the height follows from the width and must be asked for after it.
    setFixedSize(width, heightForWidth(width));
    move((parentWidget()->width() - width) / 2, parentWidget()->height() - height() - adjustHeight(16));
    // The mouse legend keeps its corner.
    if (auto* const legend = parentWidget()->findChild<THintWidget*>()) {
        // Installing the same filter again doesn't double it, so each call may repeat this.
        legend->installEventFilter(this);
        const QRect taken(legend->mapTo(parentWidget(), QPoint()), legend->size());
        if (legend->isVisible() && taken.intersects(geometry())) move(x(), taken.top() - height() - adjustHeight(8));
    }
    raise();
}

bool WarningBar::eventFilter(QObject* watched, QEvent* event) {
    const QEvent::Type type = event->type();
    // The parent's moves don't matter, as the bar moves along with it; the legend's do.
    const bool legend = watched != parentWidget() && (type == QEvent::Move || type == QEvent::Show);
    if ((type == QEvent::Resize || legend) && isVisible()) Place();
    return QFrame::eventFilter(watched, event);
}
