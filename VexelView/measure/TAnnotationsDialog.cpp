/*
 * A frameless dialog in which the user types the text of a note. OK runs `finished`, which sends
 * the text out by signal and then accepts; Cancel rejects without sending anything. Callers
 * connect to returnValue before they run the dialog.
 */
#include "VexelView/measure/TAnnotationsDialog.h"

#include <QGridLayout>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/StyleSheet.h"

TAnnotationsDialog::TAnnotationsDialog(QWidget* parent)
    : QDialog(parent, Qt::Dialog | Qt::FramelessWindowHint),
      caption(Named(new QLabel(tr("Annotations")), "lblCaption")),
      edit(Named(new QPlainTextEdit, "mainTextEdit")) {
    setObjectName("Annotations");
    setWindowTitle(tr("Insert Annotation"));
    resize(483, 265);
    auto* const column = Named(new QGridLayout(this), "gridLayout_2");
    caption->setProperty("dialogTitleLabel", true);
    column->addWidget(caption, 0, 0);
    // Tab moves on to the buttons instead of being typed into the text.
    edit->setTabChangesFocus(true);
    column->addWidget(edit, 1, 0);
    auto* const row = Named(new QHBoxLayout, "horizontalLayout");
    row->addStretch();
    for (const auto& [name, text] : {std::pair{"okButton", tr("OK")}, {"cancelButton", tr("Cancel")}}) {
        auto* const button = Named(new QPushButton(text), name);
        button->setProperty("okCancelButton", true);
        row->addWidget(button);
        if (qstrcmp(name, "okButton") == 0) {
            button->setDefault(true);
            // This is the class's own `finished`, which hides the signal of that name in QDialog.
            connect(button, &QPushButton::clicked, this, &TAnnotationsDialog::finished);
        } else {
            connect(button, &QPushButton::clicked, this, &QDialog::reject);
        }
    }
    row->addStretch();
    column->addLayout(row, 3, 0);
    setFileStylesheet("settings_stylesheet.txt", this);
    edit->setFocus();
}

void TAnnotationsDialog::setCaption(const QString& text) {
    caption->setText(text);
}
void TAnnotationsDialog::setText(const QString& text) {
    edit->setPlainText(text);
    // With everything selected, typing replaces the old text.
    edit->selectAll();
}

void TAnnotationsDialog::finished() {
    resultText = edit->toPlainText();
    // Emitting before accept lets a directly connected receiver finish its work before exec
    // returns.
    emit returnValue(*resultText);
    accept();
}
