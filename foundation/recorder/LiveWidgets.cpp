/*
 * Small questions about live widgets, for finding and comparing the targets of a replay: their
 * texts, their kind of window and points on them.
 */
#include "foundation/recorder/LiveWidgets.h"

#include <QAbstractButton>
#include <QAbstractScrollArea>
#include <QAbstractSlider>
#include <QAbstractSpinBox>
#include <QAction>
#include <QMenu>

namespace replay {

QList<QWidget*> WithDescendants(QWidget* widget) {
    if (!widget) return {};
    // findChildren leaves out the widget itself, so it is put in front.
    return QList<QWidget*>{widget} + widget->findChildren<QWidget*>();
}

QString ButtonText(const QWidget* widget) {
    const auto* const button = qobject_cast<const QAbstractButton*>(widget);
    // Removes the mnemonic marks, so "&Save" reads "Save".
    return button ? button->text().remove('&').trimmed() : QString();
}

QString ActionText(const QAction* action) {
    return action->text().remove('&').trimmed();
}

bool IsPopupWindow(const QWidget* widget) {
    return widget && (widget->windowFlags().testFlag(Qt::Popup) || qobject_cast<const QMenu*>(widget));
}

bool IsModal(const QWidget* widget) {
    return widget && widget->windowModality() != Qt::NonModal;
}

QPoint ExpectedPoint(const QPointF& fractions, const QWidget* widget) {
    if (widget->size().isEmpty()) return {};
    // Fractions 0.5 and 0.25 of a 200 x 100 widget give the point 100, 25.
    return {qRound(widget->width() * fractions.x()), qRound(widget->height() * fractions.y())};
}

QPoint Centre(const QWidget* widget, const QWidget* above) {
    // Pixels count from 0, so a width of 101 has its middle at 50. `above` must be an ancestor of
    // the widget.
    return widget->mapTo(above, QPoint((widget->width() - 1) / 2, (widget->height() - 1) / 2));
}

bool HasWheelValueControlAncestor(QWidget* widget) {
    return FindAncestorWidget<QAbstractSlider>(widget) || FindAncestorWidget<QAbstractSpinBox>(widget);
}

bool ScrollAreaContainsGlobalPoint(const QAbstractScrollArea* area, const QPoint& global) {
    const QWidget* const viewport = area->viewport();
    // The viewport excludes the scroll bars, so a point on them isn't inside.
    return viewport && viewport->rect().contains(viewport->mapFromGlobal(global));
}

}  // namespace replay
