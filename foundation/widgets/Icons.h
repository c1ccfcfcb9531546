#pragma once

#include <QColor>
#include <QIcon>
#include <QPixmap>
#include <QSize>
#include <QString>

/// The program's pictures. `name` is a plain name or any path with that base name, such as
/// "…/Resources/32x32/TB_18_a.png"; a file that exists under the path wins. A picture that isn't
/// known leaves a line in the log and shows a neutral mark. All are drawn at the size asked, sharp on
/// every screen.

/// Pure white, as the buttons of the kit and colorifyIcn want it, which tint it.
QIcon Icon(const QString& name);

/// For menus, lists and plain buttons: takes the colours of the active theme whenever it is painted.
QIcon ThemedIcon(const QString& name);

/// One picture in one colour; `size` is in device-independent pixels.
QPixmap IconPixmap(const QString& name, QSize size, const QColor& colour = Qt::white);

/// The path of a file with that picture, for style sheets and others that only know files. The file
/// lasts as long as the program runs.
QString IconFile(const QString& name, QSize size, const QColor& colour);

/// Its natural size, or an invalid size when there is no such picture.
QSize IconSize(const QString& name);
