#pragma once

#include <QList>
#include <QPoint>
#include <QString>

class QAbstractButton;
class QAbstractScrollArea;
class QAction;
class QPointF;
class QWidget;

/// Questions about the widgets that are there now. Recording and replay ask the same ones, so that they
/// agree on what a description means.
namespace replay {

/// The widget, then everything below it.
QList<QWidget*> WithDescendants(QWidget* widget);

/// Text without "&".
QString ButtonText(const QWidget* widget);
QString ActionText(const QAction* action);

bool IsPopupWindow(const QWidget* widget);
bool IsModal(const QWidget* widget);

/// The point at these fractions of a widget's size, in its own coordinates.
QPoint ExpectedPoint(const QPointF& fractions, const QWidget* widget);
/// A widget's centre, in the coordinates of a widget above it.
QPoint Centre(const QWidget* widget, const QWidget* above);

/// The nearest one among a widget and its ancestors, or null.
template <class T>
T* FindAncestorWidget(QWidget* widget);

/// Sliders and spin boxes take the wheel for themselves.
bool HasWheelValueControlAncestor(QWidget* widget);
bool ScrollAreaContainsGlobalPoint(const QAbstractScrollArea* area, const QPoint& global);

}  // namespace replay

#include <QWidget>

template <class T>
T* replay::FindAncestorWidget(QWidget* widget) {
    for (; widget; widget = widget->parentWidget())
        if (T* const found = qobject_cast<T*>(widget)) return found;
    return nullptr;
}
