#include "VexelView/pages/TMaxillaMandible.h"

#include <QBoxLayout>

#include "VexelView/pages/PageForm.h"
#include "VexelView/pages/ToothChoice.h"
#include "foundation/widgets/AnswerButtons.h"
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
    column->addLayout(AnswerButtons(*this));
    column->setSizeConstraint(QLayout::SetFixedSize);
}

void TMaxillaMandible::accept() {
    if (!m_chosen.isEmpty()) return QDialog::accept();
    xError::ShowError(tr("Please select implant position or press Cancel!"), tr("Implant position"), false, this);
}
