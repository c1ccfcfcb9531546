#pragma once

#include <QSize>
#include <QString>

class QBoxLayout;
class QDialog;
class QPushButton;
class QVBoxLayout;
class QWidget;

/// What the dialogs of the report editor are made of, so that they look alike.
namespace dialogform {

/// Names and sizes a frameless dialog, and returns its column, which begins with the title.
QVBoxLayout* Column(QDialog& dialog, const char* name, const QString& title, QSize size);
/// Enter doesn't press it: texts are typed beside it.
QPushButton* Button(QBoxLayout* row, const char* name, const QString& text);
/// A row with buttons that accept and reject the dialog.
void AddAnswers(QDialog& dialog, QBoxLayout* column);

/// Where to save. A name without a suffix gets this one. Empty when the user changed his mind, also about replacing a
/// file.
QString AskForFile(QWidget* parent, const QString& title, const QString& start, const QString& filter,
                   const QString& suffix);

}  // namespace dialogform
