/*
 * Answers the CAD module's questions about the running program by asking Qt; the title is that of
 * the window with the focus.
 */
#include "foundation/application.h"

#include <QGuiApplication>
#include <QWindow>

QString application::externs::applicationDirPath() {
    return QCoreApplication::applicationDirPath();
}

std::optional<QString> application::externs::windowTitle() {
    const QWindow* window = QGuiApplication::focusWindow();
    return window ? std::optional(window->title()) : std::nullopt;
}

QCoreApplication* application::externs::instance() {
    return QCoreApplication::instance();
}
