/*
 * Builds the small forms that ask for a number in the panorama view. The base form stacks a title
 * row, a number row, a line and a row of answers in one vertical layout, and `Ask` runs it and
 * reports whether it was accepted. The angle form reuses all of that, renames the buttons and
 * inserts a row with two jaw boxes that exclude each other. Callers set the number and the jaw
 * before `Ask` and read them afterwards.
 */
#include "VexelView/panorama/CPRDialogs.h"

#include <QCheckBox>
#include <QFrame>
#include <QLabel>
#include <QLayout>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/NumberBoxes.h"
#include "foundation/widgets/TPButton.h"

// The role becomes a dynamic property set to true, by which a style sheet can tell the kinds of
// button apart.
static TPButton* AnswerButton(const char* name, const char* role, const QString& text) {
    auto* const button = Named(new TPButton, name);
    button->setProperty(role, true);
    button->setIconSize({52, 52}, false);
    button->setText(text);
    return button;
}

CPRNumberDialog::CPRNumberDialog(QWidget* parent, const char* name, const QString& title, const QString& question)
    : TConfirmDialog(parent),
      label(Named(new QLabel(question), "label")),
      doubleSpinBox(Named(new NumberBox, "doubleSpinBox")),
      verticalLayout_2(Named(new QVBoxLayout(this), "verticalLayout_2")),
      okButton(AnswerButton("okButton", "okCancelButton", tr("OK"))),
      cancelButton(AnswerButton("cancelButton", "okCancelButton", tr("Cancel"))),
      cancelXButton(AnswerButton("cancelXButton", "closeXButton", tr("X"))) {
    setObjectName(name);
    setWindowTitle(title);
    verticalLayout_2->setContentsMargins(18, 12, 14, 14);
    // Each row joins the dialog's layout before it is filled, so widgets added to it become
    // children of the dialog, which then deletes them.
    const auto row = [this](int spacing) {
        auto* const layout = new QHBoxLayout;
        layout->setSpacing(spacing);
        verticalLayout_2->addLayout(layout);
        return layout;
    };
    QHBoxLayout* const head = row(0);
    auto* const titleLabel = Named(new QLabel(title), "label_2");
    titleLabel->setProperty("dialogTitleLabel", true);
    head->addWidget(titleLabel, 1);
    head->addWidget(cancelXButton);
    // Push buttons in a dialog are auto-default, so without this Enter could press the X while it
    // has the focus.
    cancelXButton->setAutoDefault(false);

    QHBoxLayout* const number = row(12);
    label->setProperty("largerFontLabel", true);
    label->setBuddy(doubleSpinBox);
    number->addWidget(label, 1);
    number->addWidget(doubleSpinBox);

    auto* const line = Named(new QFrame, "frame");
    line->setProperty("bottomBorder", true);
    verticalLayout_2->addWidget(line);
    QHBoxLayout* const answers = row(8);
    answers->addStretch();
    answers->addWidget(okButton);
    answers->addWidget(cancelButton);
    answers->addStretch();
    // Enter in the number box therefore answers OK.
    okButton->setDefault(true);
    connect(okButton, &QPushButton::clicked, this, &QDialog::accept);
    connect(cancelButton, &QPushButton::clicked, this, &QDialog::reject);
    connect(cancelXButton, &QPushButton::clicked, this, &QDialog::reject);
}

bool CPRNumberDialog::Ask() {
    setIcons(okButton, cancelButton, cancelXButton);
    doubleSpinBox->setFocus();
    // With the old number selected, typing replaces it.
    doubleSpinBox->selectAll();
    // Cancel, the X and Escape all end as a rejection and give false.
    return execContentDialog(650, 175) == Accepted;
}

CPRAngleDialog::CPRAngleDialog(QWidget* parent)
    : CPRNumberDialog(parent, "cprAngleDlg", tr("Cross section angle"), tr("Enter new cross section angle")),
      mandibleChkBox(Named(new QCheckBox(tr("Mandible")), "mandibleChkBox")),
      maxillaChkBox(Named(new QCheckBox(tr("Maxilla")), "maxillaChkBox")) {
    // The base constructor has already given these buttons their general names; these replace
    // them, so lookups by name must use the new ones.
    cancelButton->setObjectName("angleCancelButton");
    cancelXButton->setObjectName("angleCancelXButton");
    okButton->setObjectName("angleOkButton");
    doubleSpinBox->setDecimals(1);
    // The box holds values to these limits, and one decimal rounds 12.34 to 12.3.
    doubleSpinBox->setRange(-45, 45);
    doubleSpinBox->setSuffix(tr("°"));
    auto* const jaws = new QHBoxLayout;
    jaws->addStretch();
    jaws->addWidget(mandibleChkBox);
    jaws->addSpacing(60);
    jaws->addWidget(maxillaChkBox);
    jaws->addStretch();
    // Rows 0 to 2 are the title, the number and the line, so index 2 puts the jaws between the
    // number and the line. A new row in the base form above it would shift this.
    verticalLayout_2->insertLayout(2, jaws);
    const auto exclude = [this](QCheckBox* chosen, QCheckBox* other) {
        // Only switching on acts on the other box. Its switching off does nothing further, so the
        // two cannot loop, and both may be off, which stands for no jaw.
        connect(chosen, &QCheckBox::toggled, this, [other](bool on) {
            if (on) other->setChecked(false);
        });
    };
    exclude(mandibleChkBox, maxillaChkBox);
    exclude(maxillaChkBox, mandibleChkBox);
}

// Any value besides -1 and 1 clears both boxes.
void CPRAngleDialog::setMaxilla_mandiblaCheckbox(int jaw) {
    mandibleChkBox->setChecked(jaw == -1);
    maxillaChkBox->setChecked(jaw == 1);
}

int CPRAngleDialog::Jaw() const {
    return maxillaChkBox->isChecked() ? 1 : mandibleChkBox->isChecked() ? -1 : 0;
}
