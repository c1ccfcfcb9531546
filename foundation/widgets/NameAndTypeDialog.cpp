/*
 * Builds a form with a name field and a type box. A derived class opens it through Ask, and OK
 * leads to accept, which keeps it open until the name and any replacement are settled.
 */
#include "foundation/widgets/NameAndTypeDialog.h"

#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

NameAndTypeDialog::NameAndTypeDialog(const QString& title, const QString& name, QWidget* parent) : QDialog(parent) {
    setWindowTitle(title);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 16);
    column->addWidget(Named(new QLabel(tr("Name:")), "lblname"));
    column->addWidget(leName = Named(new QLineEdit(name), "leName"));
    column->addWidget(Named(new QLabel(tr("Object Type:")), "lblObjectType"));
    column->addWidget(cmbObjectType = Named(new QComboBox, "cmbObjectType"));
    column->addLayout(AnswerButtons(*this));
}

void NameAndTypeDialog::accept() {
    // A name of nothing but spaces counts as empty; the dialog stays open for another try.
    if (leName->text().trimmed().isEmpty()) return (void)xError::ShowError(tr("Invalid name."), tr("Error"));
    const QString question = AskToReplace();
    // An answer of 0 counts as consent; any other leaves the form open.
    if (question.isEmpty() || xError::ShowError(question, tr("Error"), true, true) == 0) QDialog::accept();
}

bool NameAndTypeDialog::Ask() {
    // Held in a variable so that the view stays dimmed until exec returns.
    const auto dimmed = xBackgroundOverlay::ShowScoped(parentWidget(), 0.5);
    return exec() == Accepted;
}
