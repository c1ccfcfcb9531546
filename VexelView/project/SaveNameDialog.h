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

struct SaveChoice {
    QString name;               ///< empty when the user cancelled
    bool updatesOrder = false;  ///< the production centre gets it, too
};

/// Whether what is saved belongs to an order at a production centre. The first two can't wait with its update.
enum class OrderedProject { No, Linked, Listed };

/// Asks under which name and in which form to save. The form is set for the next save and remembered.
SaveChoice AskProjectName(const QString& proposed, OrderedProject order, QWidget* parent);
