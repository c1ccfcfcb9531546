/*
 * Writes replay messages to the program's log and to Qt's, and formats widgets, rectangles and
 * screens for them.
 */
#include "foundation/recorder/ReplayLog.h"

#include <QScreen>
#include <QWidget>

#include "foundation/log/tLog.h"

namespace replay {

void Log(const QString& text) {
    // Without a program log the text still reaches Qt's.
    if (tLog) tLog->writeStringToLog(text);
    // As an argument the text may contain percent signs; they aren't read as a format.
    qInfo("%s", qUtf8Printable(text));
}

QString WidgetToString(const QWidget* widget) {
    if (!widget) return "null";
    const QString name = widget->objectName();
    return QString("%1/%2@%3")
        .arg(widget->metaObject()->className(), name.isEmpty() ? "-" : name)
        .arg(reinterpret_cast<quintptr>(widget), 0, 16);
}

QString RectToString(const QRect& rect) {
    return QString("%1,%2 %3x%4").arg(rect.x()).arg(rect.y()).arg(rect.width()).arg(rect.height());
}

QString ScreenToString(const QScreen* screen) {
    return screen ? QString("%1 %2").arg(screen->name(), RectToString(screen->geometry())) : "null";
}

}  // namespace replay
