/*
 * A question with a slider is put to the user, and showDialog turns the answer into a thickness or
 * into nothing. The constructor prepares everything, so showDialog only has to run the dialog and
 * read the slider.
 */
#include "VexelView/cad/crowns/TScrewAccessTubeProtectionWidget.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

#include "foundation/widgets/Named.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"

TScrewAccessTubeProtectionWidget::TScrewAccessTubeProtectionWidget(const QString& teeth, float proposed,
                                                                   QWidget* parent)
    : QDialog(parent), m_thickness(Named(new TDoubleSpinboxSlider, "sldTubeProtection")) {
    setObjectName("ScrewAccessTubeProtectionWidget");
    setWindowTitle(tr("Screw Access"));
    auto* const items = new QVBoxLayout(this);
    auto* const question = new QLabel(teeth + ": " + tr("Do you want to apply the screw access tube protection?"));
    items->addWidget(Named(question, "lblQuestion"));
    m_thickness->setRange(0.1, 2);
    m_thickness->setSingleStep(0.05);
    m_thickness->setDecimals(2);
    m_thickness->setUnit("mm");
    m_thickness->setLabel(tr("Tube Protection"));
    // The proposed value is set after the range and the decimals, so that it meets the final
    // limits of 0.1 to 2 mm.
    m_thickness->setValue(proposed);
    items->addWidget(m_thickness);
    auto* const buttons = new QHBoxLayout;
    items->addLayout(buttons);
    buttons->addStretch();
    // `answer` is the slot of QDialog that ends exec with the matching result.
    const auto button = [&](const char* name, const QString& text, void (QDialog::*answer)()) {
        auto* const made = Named(new QPushButton(text), name);
        connect(made, &QPushButton::clicked, this, answer);
        buttons->addWidget(made);
    };
    button("btnYes", tr("Yes"), &QDialog::accept);
    button("btnNo", tr("No"), &QDialog::reject);
}

std::optional<float> TScrewAccessTubeProtectionWidget::showDialog() {
    // Closing the window or pressing Escape rejects a QDialog too, so both count as No.
    if (exec() != Accepted) return {};
    return static_cast<float>(m_thickness->getValue());
}
