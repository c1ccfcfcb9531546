#pragma once

#include <QString>

class QBoxLayout;
class QGraphicsScene;
class QGraphicsView;
class QLabel;
class QToolButton;
class QVBoxLayout;
class QWidget;

/// What all pages beside the views are made of, so that they look alike.
namespace page {

/// The page's column, with its title on top when there is one.
QVBoxLayout* Column(QWidget* page, const QString& title);
QLabel* Section(QBoxLayout* column, const char* name, const QString& text);
QLabel* Text(QBoxLayout* column, const char* name, const QString& text);
QToolButton* Button(QBoxLayout* column, const char* name, const QString& text, bool checkable = false);
/// A small button with a picture; the hint is its name for the keyboard and the eye.
QToolButton* IconButton(QBoxLayout* row, const char* name, const QString& icon, const QString& hint, bool checkable);
/// A jaw chart in its frame. The chart becomes the view's child.
QGraphicsView* Chart(QBoxLayout* column, const char* name, QGraphicsScene* chart);

}  // namespace page
