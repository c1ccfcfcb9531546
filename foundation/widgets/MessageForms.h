#pragma once

#include <QDialog>

class QFrame;
class QHBoxLayout;
class QLabel;
class QLineEdit;
class QVBoxLayout;
class TPButton;

/// Title with a close button, a message, and a centred row of answer buttons.
struct Ui_showWarningDialog {
    QVBoxLayout *verticalLayout_2, *verticalLayout;
    QFrame* frame;
    QHBoxLayout *horizontalLayout_2, *horizontalLayout;
    QLabel* titleLbl;
    TPButton* cancelXButton;
    QFrame* frame_2;
    QVBoxLayout* verticalLayout_3;
    QHBoxLayout* horizontalLayout_3;
    QLabel* errorLbl;
    QFrame* twoButtonFrame;
    QHBoxLayout *horizontalLayout_6, *twoButtonFrameLayout;
    QWidget* buttonFrame;
    QHBoxLayout* horizontalLayout_5;
    TPButton *okButton, *cancelButton;

    /// Both answer buttons accept the dialog and are told apart by TConfirmDialog's answer; the close
    /// button and Escape reject it.
    void setupUi(QDialog* showWarningDialog);
    void retranslateUi(QDialog* showWarningDialog);
};

/// Title with a close button, one labelled line of text, OK and Cancel.
struct Ui_inputTextDialog {
    QVBoxLayout *verticalLayout_2, *verticalLayout;
    QFrame* frame;
    QHBoxLayout *horizontalLayout_2, *horizontalLayout;
    QLabel* formTitle;
    TPButton* cancelXButton;
    QFrame* frame_2;
    QHBoxLayout *horizontalLayout_4, *horizontalLayout_3;
    QLabel* formText;
    QLineEdit* projectNameLbl;
    QFrame* frame_3;
    QHBoxLayout *horizontalLayout_6, *horizontalLayout_5;
    TPButton *okButton, *cancelButton;

    void setupUi(QDialog* inputTextDialog);
    void retranslateUi(QDialog* inputTextDialog);
};

namespace Ui {
using showWarningDialog = ::Ui_showWarningDialog;
using inputTextDialog = ::Ui_inputTextDialog;
}  // namespace Ui
