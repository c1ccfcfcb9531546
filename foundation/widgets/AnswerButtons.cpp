/*
 * Creates both buttons as children of the dialog, so it deletes them, and ties their clicks to its
 * accept and reject slots. The returned row has no parent yet; the caller must put it into a
 * layout.
 */
#include "foundation/widgets/AnswerButtons.h"

#include <QDialog>
#include <QHBoxLayout>
#include <QPushButton>

#include "foundation/widgets/Named.h"

QHBoxLayout* AnswerButtons(QDialog& dialog, const QString& ok) {
    auto* const accept = Named(new QPushButton(ok.isEmpty() ? QDialog::tr("OK") : ok, &dialog), "okButton");
    auto* const reject = Named(new QPushButton(QDialog::tr("Cancel"), &dialog), "cancelButton");
    accept->setDefault(true);
    QObject::connect(accept, &QPushButton::clicked, &dialog, &QDialog::accept);
    QObject::connect(reject, &QPushButton::clicked, &dialog, &QDialog::reject);
    auto* const row = new QHBoxLayout;
    row->addStretch();
    row->addWidget(accept);
    row->addWidget(reject);
    return row;
}
