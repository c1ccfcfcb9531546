/*
 * Emits a signal for mouse moves and key presses that pass through the application, using an event
 * filter on qApp.
 */
#include "VexelView/project/UserInputEventFilter.h"

#include <QCoreApplication>
#include <QEvent>

UserInputEventFilter::UserInputEventFilter() {
    qApp->installEventFilter(this);
}

UserInputEventFilter::~UserInputEventFilter() {
    // qApp is null once the application object is gone.
    if (qApp) qApp->removeEventFilter(this);
}

bool UserInputEventFilter::eventFilter(QObject* watched, QEvent* event) {
    if (event->type() == QEvent::MouseMove || event->type() == QEvent::KeyPress) emit userInputOccured();
    return QObject::eventFilter(watched, event);
}
