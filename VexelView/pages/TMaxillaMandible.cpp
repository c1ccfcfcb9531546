/*
 * Asks for teeth in a modal dialog. The static function builds it, runs it and hands back the
 * names. The constructor gives the charts of both jaws the same list to fill, so a choice in
 * either ends up in m_chosen, and accept() checks that list.
 */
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

/// The patient's right is on the left.
static void AddSides(QBoxLayout* column, const QString& right, const QString& left) {
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    page::Text(row, "rightSide", right);
    page::Text(row, "leftSide", left)->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
}

TMaxillaMandible::TMaxillaMandible(JawboneType jaw, const QStringList& taken, QWidget* parent) : QDialog(parent) {
    setObjectName("implantSelection");
    setWindowTitle(tr("Identify Tooth"));
    auto* const column = new QVBoxLayout(this);
    page::Text(column, "hint", tr("Choose teeth, then click on their places in the 3D view."));
    // A jaw is left out only when the other one is given, so a value that is neither shows both.
    if (jaw != JawboneType::Mandible) {
        AddSides(column, tr("Maxillary \nright"), tr("Maxillary \nleft"));
        page::ToothChoice(column, "maxillaWidget", JawboneType::Maxilla, taken, m_chosen);
    }
    if (jaw != JawboneType::Maxilla) {
        page::ToothChoice(column, "mandibleWidget", JawboneType::Mandible, taken, m_chosen);
        AddSides(column, tr("Mandibular \nright"), tr("Mandibular \nleft"));
    }
    column->addLayout(AnswerButtons(*this));
    column->setSizeConstraint(QLayout::SetFixedSize);
}

// With nothing chosen the base isn't called and the dialog stays open, so an empty answer means
// that the user cancelled.
void TMaxillaMandible::accept() {
    if (!m_chosen.isEmpty()) return QDialog::accept();
    xError::ShowError(tr("Please select implant position or press Cancel!"), tr("Implant position"), false, this);
}
