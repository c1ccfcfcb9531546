/*
 * Both filters swallow an event by returning true, which keeps it from the watched object, and
 * leave the others to QObject.
 */
#include "foundation/widgets/EventFilters.h"

#include <QEvent>

bool xBusyAppFilter::eventFilter(QObject* watched, QEvent* event) {
    switch (event->type()) {
        case QEvent::MouseButtonPress:
        case QEvent::MouseButtonDblClick:
        case QEvent::MouseMove:
        case QEvent::KeyPress:
        case QEvent::KeyRelease:
        case QEvent::Enter:
        case QEvent::DragEnter:
        case QEvent::DragMove:
        case QEvent::DragLeave:
        case QEvent::Drop:
        case QEvent::HoverEnter:
        case QEvent::HoverLeave:
        case QEvent::HoverMove:
            return true;
        default:
            return QObject::eventFilter(watched, event);
    }
}

bool IgnoreScrollEventsEventFilter::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() != QEvent::Wheel) return QObject::eventFilter(watched, event);
    // Qt offers an ignored wheel event to the parent widget even though the filter returns true;
    // an accepted one would end here.
    event->ignore();
    return true;
}
