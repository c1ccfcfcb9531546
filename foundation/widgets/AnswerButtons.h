#pragma once

#include <QString>

class QDialog;
class QHBoxLayout;

/// The row that most dialogs end with: "OK", which Enter presses too, and "Cancel" at the right. They accept and reject
/// the dialog; one that checks its answers first overrides accept(). Their names are okButton and cancelButton.
QHBoxLayout* AnswerButtons(QDialog& dialog, const QString& ok = {});
