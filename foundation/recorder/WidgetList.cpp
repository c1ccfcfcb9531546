/*
 * Takes a snapshot of the open windows as JSON. ListWidgets goes through the visible windows;
 * Describe supplies what windows and widgets have in common, and each window then gets a flat list
 * of its widgets and QML items. Where a widget sits in the hierarchy is told by its path, not by
 * nesting in the JSON. Rectangles are in global coordinates, so those of different windows can be
 * compared. Live widgets are read on each call, which therefore belongs on the GUI thread.
 */
#include "foundation/recorder/WidgetList.h"

#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QLineEdit>
#include <QMenu>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/QuickItems.h"
#include "foundation/recorder/RecordingFile.h"

namespace replay {
namespace {

// Limits the rows read from one item view, so that a huge model can't swell the answer. Menus have
// no such limit.
constexpr int kMostItems = 200;

QString TextOf(const QWidget* widget) {
    // Passwords stay dots.
    if (const auto* const edit = qobject_cast<const QLineEdit*>(widget)) return edit->displayText();
    if (qobject_cast<const QAbstractButton*>(widget)) return ButtonText(widget);
    // The first property that exists decides, even if it is empty: a widget with an empty "text"
    // isn't asked for its "title".
    for (const char* property : {"text", "currentText", "plainText", "value", "title"}) {
        const QVariant value = widget->property(property);
        if (value.isValid()) return value.toString();
    }
    return {};
}

// A submenu's entries follow their parent entry in the same flat list: Open and Recent, with A and
// B under Recent, give Open, Recent, A, B. Of a view, only the first column directly below its
// root is read, so nested rows of a tree are missing.
QStringList ItemsOf(const QWidget* widget) {
    QStringList items;
    if (const auto* const menu = qobject_cast<const QMenu*>(widget))
        for (const QAction* const action : menu->actions()) {
            if (!action->isVisible() || action->isSeparator()) continue;
            items << ActionText(action);
            if (action->menu()) items << ItemsOf(action->menu());
        }
    const auto* const view = qobject_cast<const QAbstractItemView*>(widget);
    if (view && view->model())
        for (int row = 0; row < qMin(view->model()->rowCount(view->rootIndex()), kMostItems); ++row)
            items << view->model()->index(row, 0, view->rootIndex()).data().toString();
    return items;
}

/// Positions among the siblings, from the window down.
QJsonArray PathOf(const QWidget* widget) {
    // [2, 0] is the first child of the window's third child. Hidden siblings count too, just as in
    // Child in TargetMatching.cpp. The parent can't be null here, because a widget without one is
    // a window and ends the loop.
    QJsonArray path;
    for (; !widget->isWindow(); widget = widget->parentWidget())
        path.prepend(widget->parentWidget()
                         ->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly)
                         .indexOf(const_cast<QWidget*>(widget)));
    return path;
}

QJsonObject Describe(const QWidget* widget) {
    QJsonObject json{{"name", widget->objectName()},
                     {"class", widget->metaObject()->className()},
                     {"text", TextOf(widget)},
                     {"enabled", widget->isEnabled()},
                     {"rect", recording::RectToJson({widget->mapToGlobal(QPoint(0, 0)), widget->size()})}};
    const auto* const button = qobject_cast<const QAbstractButton*>(widget);
    // A missing "checked" means that the button can't be checked, not that it is off.
    if (button && button->isCheckable()) json["checked"] = button->isChecked();
    // Asks the widget's own window, which remembers its focus widget even while another window is
    // active.
    if (widget == widget->window()->focusWidget()) json["focus"] = true;
    if (!widget->isWindow()) json["path"] = PathOf(widget);
    const QStringList items = ItemsOf(widget);
    if (!items.isEmpty()) json["items"] = QJsonArray::fromStringList(items);
    return json;
}

/// Bare frames and fillers aren't; the program's own kinds are, such as views.
bool IsWorthNaming(const QWidget* widget) {
    return !widget->objectName().isEmpty() || !TextOf(widget).isEmpty() ||
           !QByteArray(widget->metaObject()->className()).startsWith('Q');
}

QJsonObject Describe(const QuickItem& item) {
    // The item's place is relative to the widget that hosts it, hence the mapping.
    const QRect place(item.widget->mapToGlobal(item.place.topLeft()), item.place.size());
    return {{"name", item.name}, {"class", item.className},
            {"text", item.text}, {"enabled", item.enabled},
            {"qml", true},       {"rect", recording::RectToJson(place)}};
}

}  // namespace

QByteArray ListWidgets(int jobs) {
    QJsonArray windows;
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        if (!window->isVisible()) continue;
        QJsonObject json = Describe(window);
        json["title"] = window->windowTitle();
        // True for the active modal window only; a modal one waiting beneath it gets false.
        json["modal"] = window == QApplication::activeModalWidget();
        json["popup"] = IsPopupWindow(window);
        QJsonArray widgets;
        // findChildren also reaches into child dialogs. These are windows with entries of their
        // own, so the test of window() keeps their widgets from being listed twice.
        for (const QWidget* const widget : window->findChildren<QWidget*>())
            if (widget->window() == window && widget->isVisible() && IsWorthNaming(widget))
                widgets.append(Describe(widget));
        for (const QuickItem& item : QuickItems(window)) widgets.append(Describe(item));
        json["widgets"] = widgets;
        windows.append(json);
    }
    // Compact JSON has no line breaks, and those in texts are escaped, so the newline surely marks
    // the end of the answer.
    return QJsonDocument(QJsonObject{{"jobs", jobs}, {"windows", windows}}).toJson(QJsonDocument::Compact) + '\n';
}

}  // namespace replay
