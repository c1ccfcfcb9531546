#pragma once

#include <QString>

class QScreen;
class QWidget;

/// What replay says in the program's log, and how it writes windows and screens there.
namespace replay {

void Log(const QString& text);
/// "class/name@address"; "null" without a widget.
QString WidgetToString(const QWidget* widget);
/// "left,top widthxheight"
QString RectToString(const QRect& rect);
QString ScreenToString(const QScreen* screen);

}  // namespace replay
