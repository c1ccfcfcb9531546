#pragma once

#include <QCursor>
#include <QImage>
#include <QString>

/// The program's own mouse pointers, such as "ik_windowLevel" and "ik_rotate"; the arrow for an unknown name.
QCursor LoadCursorFromResources(const QString& name);

/// The round arrow of everything that turns.
QImage RotationPicture(int pixels, const QColor& color);

/// A small ball: the handle of whatever has this colour.
QImage HandlePicture(int pixels, const QColor& color);
