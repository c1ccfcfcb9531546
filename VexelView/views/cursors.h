#pragma once

#include <QCursor>
#include <QImage>
#include <QString>

#include "foundation/widgets/CursorPictures.h"

/// The program's own mouse pointers, such as "ik_windowLevel" and "ik_rotate"; the arrow for an unknown name.
QCursor LoadCursorFromResources(const QString& name);

/// A small ball: the handle of whatever has this colour.
QImage HandlePicture(int pixels, const QColor& color);
