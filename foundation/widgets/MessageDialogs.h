#pragma once

#include <QLineEdit>
#include <QList>
#include <QMessageBox>
#include <functional>

#include "foundation/widgets/xBackgroundOverlay.h"

class QAction;
class QActionGroup;
class QMenu;
class QProgressBar;

/// A message with these buttons. Returns the pressed one, or No when the dialog was closed otherwise.
QMessageBox::StandardButton ShowMessageGeneral(const QString& title, const QString& text,
                                               const QList<std::pair<QMessageBox::StandardButton, QString>>& buttons,
                                               QWidget* parent);

/// Asks for one line of text; an empty text and false behind `accepted` when cancelled. OK waits until
/// the validator, if any, accepts the text.
QString GetInputText(QWidget* parent, const QString& title, const QString& label,
                     QLineEdit::EchoMode echo = QLineEdit::Normal, const QString& text = {}, bool* accepted = nullptr,
                     const std::function<bool(QString)>& validator = {}, Qt::WindowFlags flags = {},
                     Qt::InputMethodHints hints = {});
bool GetInputText(const QString& title, const QString& label, QString& result, const QString& text, QWidget* parent);

void ShowMessage(const char* message, QWidget* parent);

/// Keeps mouse and keyboard away from the widget, without a visible sign, while the handle lives.
xBackgroundOverlay::TScopedShow getBackgroundBlockWidget(QWidget* widget);

/// Replaces the override cursor, so that at most one stands.
void SetGlobalCursor(Qt::CursorShape shape);
void IncrementProgressBar(QProgressBar* bar, int step);

/// Adds an action with a separator below it; in a group it is checkable. The value is its data.
QAction* AddActToMenu(QMenu* menu, const QIcon& icon, const QString& text, int value, QActionGroup* group);
/// Checks the group's first action with this value.
void CheckActionGroup(QActionGroup* group, int value);
/// Opens the menu below the widget.
void ShowPopupOnWidget(QMenu* menu, QWidget* widget);
