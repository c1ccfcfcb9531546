/*
 * Asks a yes-or-no question together with a length from 0 to 1 mm. Run shows the dialog modally
 * and reads the spin box only after a yes.
 */
#include "VexelView/cad/scanbodies/TTessalyDecodingExportTypeWidget.h"

#include <QDoubleSpinBox>
#include <QFormLayout>
#include <QLabel>
#include <QPushButton>

#include "foundation/widgets/AnswerButtons.h"
#include "foundation/widgets/Named.h"

std::optional<float> TTessalyDecodingExportTypeWidget::Run(const QString& question, float toleranceOffset,
                                                           QWidget* parent) {
    TTessalyDecodingExportTypeWidget asked(question, toleranceOffset, parent);
    // "No" and closing the window give an empty result. That differs from an accepted 0, which is
    // a yes with no offset.
    if (asked.exec() != QDialog::Accepted) return {};
    return static_cast<float>(asked.m_offset->value());
}

TTessalyDecodingExportTypeWidget::TTessalyDecodingExportTypeWidget(const QString& question, float toleranceOffset,
                                                                   QWidget* parent)
    : QDialog(parent), m_offset(Named(new QDoubleSpinBox, "spnToleranceOffset")) {
    setObjectName("TessalyDecodingExportTypeWidget");
    setWindowTitle(tr("Remove Marker(s)"));
    // A suggested value outside this range is clamped: 1.5 would be shown as 1.
    m_offset->setRange(0, 1);
    m_offset->setSingleStep(0.01);
    m_offset->setSuffix(" mm");
    m_offset->setValue(toleranceOffset);
    auto* const form = new QFormLayout(this);
    form->setContentsMargins(24, 20, 24, 16);
    form->setVerticalSpacing(16);
    form->addRow(new QLabel(question));
    form->addRow(tr("Scan Body Cut Tolerance Offset"), m_offset);
    form->addRow(AnswerButtons(*this, tr("Yes")));
    // The button is looked up by its object name, so it has to exist below this dialog before this
    // line.
    findChild<QPushButton*>("cancelButton")->setText(tr("No"));
}
