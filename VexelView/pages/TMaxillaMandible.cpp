#include "VexelView/pages/TMaxillaMandible.h"

#include <QBoxLayout>
#include <QPushButton>

#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/ToothChoice.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xError.h"

QStringList TMaxillaMandible::getImplantPositionDialog(JawboneType jaw, const QStringList& taken, QWidget* parent) {
    TMaxillaMandible dialog(jaw, taken, parent);
    return dialog.exec() == Accepted ? dialog.m_chosen : QStringList();
}

TMaxillaMandible::TMaxillaMandible(JawboneType jaw, const QStringList& taken, QWidget* parent) : QDialog(parent) {
    setObjectName("implantSelection");
    setWindowTitle(tr("Identify Tooth"));
    auto* const column = new QVBoxLayout(this);
    page::Text(column, "hint", tr("Choose teeth, then click on their places in the 3D view."));
    if (jaw != JawboneType::Mandible) page::ToothChoice(column, "maxillaWidget", JawboneType::Maxilla, taken, m_chosen);
    if (jaw != JawboneType::Maxilla)
        page::ToothChoice(column, "mandibleWidget", JawboneType::Mandible, taken, m_chosen);
    auto* const buttons = new QHBoxLayout;
    column->addLayout(buttons);
    buttons->addStretch();
    auto* const ok = Named(new QPushButton(tr("OK")), "okButton");
    auto* const cancel = Named(new QPushButton(tr("Cancel")), "cancelButton");
    ok->setDefault(true);
    buttons->addWidget(ok);
    buttons->addWidget(cancel);
    connect(ok, &QPushButton::clicked, this, &TMaxillaMandible::okClicked);
    connect(cancel, &QPushButton::clicked, this, &QDialog::reject);
    column->setSizeConstraint(QLayout::SetFixedSize);
}

void TMaxillaMandible::okClicked() {
    if (!m_chosen.isEmpty()) return accept();
    xError::ShowError(tr("Please select implant position or press Cancel!"), tr("Implant position"), false, this);
}
