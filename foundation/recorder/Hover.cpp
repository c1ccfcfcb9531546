/*
 * Imitates the enter and leave events that a moving pointer would cause. MoveHover first collects
 * the widgets concerned, then notifies them through guarded pointers, since a handler may delete
 * some of them.
 */
#include "foundation/recorder/Hover.h"

#include <QApplication>
#include <QHoverEvent>
#include <QPointer>

#include "foundation/recorder/LiveWidgets.h"

namespace {

void Notify(QWidget* widget, bool enters, const QPoint& global) {
    const QPointer<QWidget> alive = widget;
    const QPoint local = widget->mapFromGlobal(global), window = widget->window()->mapFromGlobal(global);
    if (enters) {
        QEnterEvent event(local, window, global);
        QApplication::sendEvent(widget, &event);
    } else {
        QEvent event(QEvent::Leave);
        QApplication::sendEvent(widget, &event);
    }
    // Hover events go just to widgets that ask for them, and the first event may have deleted this
    // one.
    if (!alive || !widget->testAttribute(Qt::WA_Hover)) return;
    QHoverEvent hover(enters ? QEvent::HoverEnter : QEvent::HoverLeave, local, local);
    QApplication::sendEvent(widget, &hover);
}

}  // namespace

void replay::MoveHover(QWidget* widget, const QPoint& global) {
    QList<QPointer<QWidget>> left, entered;
    // Parents are listed before their children, so prepending makes inner widgets leave first.
    for (QWidget* const other : WithDescendants(widget->window()))
        if (other->underMouse() && other != widget && !other->isAncestorOf(widget)) left.prepend(other);
    // Climbs from the inside out; prepending lets outer widgets enter first.
    for (QWidget* above = widget; above; above = above->isWindow() ? nullptr : above->parentWidget())
        if (!above->underMouse()) entered.prepend(above);
    for (const auto& other : left)
        if (other) Notify(other, false, global);
    for (const auto& other : entered)
        if (other) Notify(other, true, global);
}
