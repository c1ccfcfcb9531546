#pragma once

#include "foundation/widgets/TConfirmDialog.h"

class QCheckBox;
class QDoubleSpinBox;
class QLabel;
class QVBoxLayout;
class TPButton;

/// A small form that asks for one number. The window behind it is dimmed.
class CPRNumberDialog : public TConfirmDialog {
    Q_OBJECT

public:
    CPRNumberDialog(QWidget* parent, const char* name, const QString& title, const QString& question);

    QLabel* label;
    QDoubleSpinBox* doubleSpinBox;

    /// Whether the user answered with OK.
    bool Ask();

protected:
    QVBoxLayout* verticalLayout_2;  ///< a row for each element; the answers are its last
    TPButton *okButton, *cancelButton, *cancelXButton;
};

/// The tilt of the cross-sections, and the jaw to which the curve belongs: one or none.
class CPRAngleDialog : public CPRNumberDialog {
    Q_OBJECT

public:
    explicit CPRAngleDialog(QWidget* parent);

    void setMaxilla_mandiblaCheckbox(int jaw);
    int Jaw() const;  ///< 1 maxilla, -1 mandible, 0 none

private:
    QCheckBox *mandibleChkBox, *maxillaChkBox;
};
