#pragma once

#include <QSize>
#include <QString>

class QBoxLayout;
class QDialog;
class QPushButton;
class QVBoxLayout;

/// What the dialogs of the report editor are made of, so that they look alike.
namespace dialogform {

/// Names and sizes a frameless dialog, and returns its column, which begins with the title.
QVBoxLayout* Column(QDialog& dialog, const char* name, const QString& title, QSize size);
/// Enter doesn't press it: texts are typed beside it.
QPushButton* Button(QBoxLayout* row, const char* name, const QString& text);
/// A row with buttons that accept and reject the dialog.
void AddAnswers(QDialog& dialog, QBoxLayout* column);

}  // namespace dialogform
