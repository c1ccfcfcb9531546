#pragma once

#include <QList>
#include <QPointer>
#include <QRect>
#include <QString>
#include <QWidget>

namespace recording {
struct WidgetDescriptor;
}

/// What is inside the QML parts of a window. To recordings these are one widget each; a hand-written
/// entry may name an item in them as it names a widget.
namespace replay {

struct QuickItem {
    QWidget* widget = nullptr;  ///< the one that shows it and takes its input; null: not found
    QRect place;                ///< in that widget
    QString name, text, className;
    bool enabled = false;
};

/// The visible items of a window that have a name or a text.
QList<QuickItem> QuickItems(const QWidget* window);
/// By object name, else by text.
QuickItem FindQuickItem(const recording::WidgetDescriptor& wanted, const QList<QWidget*>& windows);

}  // namespace replay
