/*
 * Watches the mouse events of a handle and moves the panel with them, in the coordinates of the
 * panel's parent, which must exist. A press notes the grip, moves beyond Qt's drag distance shift
 * the panel, and the release ends the drag.
 */
#include "foundation/widgets/PanelDrag.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMouseEvent>

PanelDrag::PanelDrag(QWidget& panel, QWidget& handle) : QObject(&panel), m_panel(panel) {
    handle.installEventFilter(this);
}

void PanelDrag::MoveTo(QPoint place) {
    const QSize room = m_panel.parentWidget()->size() - m_panel.size();
    // A panel 200 wide in a view 800 wide gets an x from 0 to 600; one wider than the view stays
    // at 0.
    m_panel.move(std::clamp(place.x(), 0, std::max(room.width(), 0)),
                 std::clamp(place.y(), 0, std::max(room.height(), 0)));
}

void PanelDrag::Place(QPoint usual) {
    // Once dragged, the panel keeps its position and is merely clamped again, for instance after
    // the view has shrunk.
    MoveTo(m_moved ? m_panel.pos() : usual);
}

bool PanelDrag::eventFilter(QObject* handle, QEvent* event) {
    const auto* const mouse = dynamic_cast<const QMouseEvent*>(event);
    if (!mouse) return false;
    const QPoint at = m_panel.parentWidget()->mapFromGlobal(mouse->globalPos());
    if (event->type() == QEvent::MouseButtonPress && mouse->button() == Qt::LeftButton) {
        m_grabbed = at - m_panel.pos();
        m_dragging = false;
    } else if (event->type() == QEvent::MouseMove && mouse->buttons() == Qt::LeftButton) {
        const QPoint way = at - m_grabbed - m_panel.pos();
        if (!m_dragging && way.manhattanLength() < QApplication::startDragDistance()) return false;
        m_dragging = m_moved = true;
        MoveTo(at - m_grabbed);
        return true;
    } else if (event->type() == QEvent::MouseButtonRelease && std::exchange(m_dragging, false)) {
        // The button doesn't get this release, so it isn't clicked and must be raised by hand.
        if (auto* const button = qobject_cast<QAbstractButton*>(handle)) button->setDown(false);
        return true;
    }
    return false;
}
