/*
 * Reports clicks into the number field and lets a value be set without signals.
 */
#include "foundation/widgets/SpinBoxes.h"

#include "foundation/widgets/TLineEdit.h"

TDoubleSpinBox::TDoubleSpinBox(QWidget* parent) : NumberBox(parent) {
    auto* const line = new TLineEdit(this);
    setLineEdit(line);
    connect(line, &TLineEdit::lineEditPressed, this, &TDoubleSpinBox::lineEditClicked);
}

void TDoubleSpinBox::lineEditClicked() {
    // Listeners get the value before the text is selected.
    emit doubleSpinBoxPressed(value());
    lineEdit()->selectAll();
}

void TDoubleSpinBox::mousePressEvent(QMouseEvent* event) {
    emit spinMousePress();
    NumberBox::mousePressEvent(event);
}

void QDoubleSpinner::setValue(double value, bool blockSignals) {
    const bool before = this->blockSignals(blockSignals);
    NumberBox::setValue(value);
    // Restores the earlier state, so a box that the caller had blocked stays blocked.
    this->blockSignals(before);
}
