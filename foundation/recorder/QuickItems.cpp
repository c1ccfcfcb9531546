/*
 * Lists the visible Qt Quick items inside a window's QQuickWidgets, which a search for widgets
 * can't see, and finds a recorded one among them. The list is built anew for each window searched,
 * so it shows the present state.
 */
#include "foundation/recorder/QuickItems.h"

#include <QQuickItem>
#include <QQuickWidget>
#include <QQuickWindow>

#include "foundation/recorder/RecordedEvent.h"

namespace replay {
namespace {

void Collect(QQuickWidget* widget, const QQuickItem* parent, QList<QuickItem>& out) {
    for (const QQuickItem* const item : parent->childItems()) {
        // Leaves out the children as well. An item with opacity 0 still counts as visible in Qt,
        // hence the second test.
        if (!item->isVisible() || item->opacity() == 0) continue;
        const QString text = item->property("text").toString().remove('&').trimmed();
        const QRect place = item->mapRectToScene(QRectF(0, 0, item->width(), item->height())).toAlignedRect();
        if ((!item->objectName().isEmpty() || !text.isEmpty()) && place.intersects(widget->rect())) {
            QString type = item->metaObject()->className();
            // Cuts off what the QML engine appends: "Button_QMLTYPE_12" becomes "Button".
            type.truncate(type.indexOf("_QML") < 0 ? type.size() : type.indexOf("_QML"));
            out.append({widget, place, item->objectName(), text, type, item->isEnabled()});
        }
        // Reached even for items that weren't listed, since nameless containers can hold named
        // ones.
        Collect(widget, item, out);
    }
}

}  // namespace

QList<QuickItem> QuickItems(const QWidget* window) {
    QList<QuickItem> items;
    for (auto* const widget : window->findChildren<QQuickWidget*>())
        if (widget->isVisible()) Collect(widget, widget->quickWindow()->contentItem(), items);
    return items;
}

QuickItem FindQuickItem(const recording::WidgetDescriptor& wanted, const QList<QWidget*>& windows) {
    if (wanted.objectName.isEmpty() && wanted.text.isEmpty()) return {};
    // The first match wins, in window order. A recorded object name decides alone; the text counts
    // only without one.
    for (const QWidget* const window : windows)
        for (const QuickItem& item : QuickItems(window))
            if (wanted.objectName.isEmpty() ? item.text == wanted.text : item.name == wanted.objectName) return item;
    return {};
}

}  // namespace replay
