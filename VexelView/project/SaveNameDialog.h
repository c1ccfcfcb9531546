#pragma once

#include "foundation/widgets/MessageForms.h"

class QFrame;
class QRadioButton;

/// The project's name, and which editions of the program can open it.
struct Ui_saveProjectNameDialog : Ui_inputTextDialog {
    QFrame* compatibilityFrame;
    QLabel* saveAsLabel;
    QRadioButton *webCompatibleRadio, *legacyCompatibleRadio;
    QLabel *label_2, *label;
    QLabel *webWarningIcon, *webWarningLabel, *legacyWarningIcon, *legacyWarningLabel;

    void setupUi(QDialog* dialog);
};

/// Asks under which name and in which form to save; empty when the user cancelled. The form is set for the next save
/// and remembered.
QString AskProjectName(const QString& proposed, QWidget* parent);
