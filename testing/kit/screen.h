#pragma once

#include <QPoint>
#include <QSize>
#include <QString>
#include <Qt>
#include <functional>

class QDialog;
class QImage;
class QWidget;

/// Helpers for tests that look at windows. They run on a real display, so OpenGL views work too.
namespace kit {

/// Shows the widget as a window of this size and waits until it has painted.
void Show(QWidget& widget, QSize size);

/// Handles events until nothing has happened for a moment, at most `most` milliseconds.
void Settle(int most = 2000);

/// What the widget shows on the screen, OpenGL children included.
QImage Grab(QWidget& widget);

/// Saves that picture as build/screens/NAME.png and returns its path.
QString Save(QWidget& widget, const QString& name);

void Click(QWidget& widget, QPoint at, Qt::MouseButton button = Qt::LeftButton, Qt::KeyboardModifiers keys = {});
void Drag(QWidget& widget, QPoint from, QPoint to, Qt::MouseButton button = Qt::LeftButton,
          Qt::KeyboardModifiers keys = {}, int steps = 8);
void Wheel(QWidget& widget, QPoint at, int notches, Qt::KeyboardModifiers keys = {});

/// Does something with the next dialog of this object name or class, or with any one, as soon as it is open. To be
/// called before what opens it.
void WhenOpen(const char* dialog, const std::function<void(QDialog&)>& act);
/// Waits no longer for dialogs that an earlier test expected and that never came.
void ForgetDialogs();

}  // namespace kit
