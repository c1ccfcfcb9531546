/*
 * Gives QSlider fractional values by keeping each one as a whole position, 10000 times as large.
 * Setters multiply on the way in, while getters and the valueChanged signal divide on the way out.
 * As positions are ints, values must stay within about 214748 on either side of zero.
 * xDoubleSlider adds signals for the mouse and a shared style.
 */
#include "foundation/widgets/DoubleSliders.h"

#include "foundation/settings/xIni.h"
#include "foundation/widgets/ColorText.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/xColorScheme.h"

QDoubleSlider::QDoubleSlider(QWidget* parent) : QSlider(Qt::Horizontal, parent) {
    connect(this, &QSlider::valueChanged, this, [this](int position) { emit valueChanged(position / multiplier); });
    // This is the overload for fractions, so the step is one whole unit, or 10000 positions.
    setSingleStep(1);
    setFocusPolicy(Qt::NoFocus);  // the keyboard goes to the number beside it
}

void QDoubleSlider::setValue(double value, bool blockSignals) {
    const bool before = this->blockSignals(blockSignals);
    // The cast cuts off instead of rounding: 0.12345 becomes position 1234, and value() then gives
    // 0.1234.
    QSlider::setValue(static_cast<int>(multiplier * value));
    // QSlider is silent when the position stays the same; this signal comes even then.
    if (!blockSignals) emit valueChanged(value);
    this->blockSignals(before);
}

void QDoubleSlider::setRange(double min, double max) {
    QSlider::setRange(static_cast<int>(multiplier * min), static_cast<int>(multiplier * max));
    emit rangeChanged(min, max);
}

void QDoubleSlider::setMinimum(double min) {
    QSlider::setMinimum(static_cast<int>(multiplier * min));
    // Both limits are read back because QSlider raises the maximum when the new minimum lies above
    // it.
    emit rangeChanged(minimum(), maximum());
}

void QDoubleSlider::setMaximum(double max) {
    QSlider::setMaximum(static_cast<int>(multiplier * max));
    emit rangeChanged(minimum(), maximum());
}

void QDoubleSlider::setSingleStep(double step) {
    setPageStep(static_cast<int>(multiplier * step));
    QSlider::setSingleStep(static_cast<int>(multiplier * step));
}

void xDoubleSlider::mousePressEvent(QMouseEvent* event) {
    // Sent before the base class can move the handle, as released() is sent after it has finished,
    // so changes made by the click fall between the two.
    emit pressed();
    QDoubleSlider::mousePressEvent(event);
}

void xDoubleSlider::mouseReleaseEvent(QMouseEvent* event) {
    QDoubleSlider::mouseReleaseEvent(event);
    emit released();
}

void xDoubleSlider::setStyleToSlider(QWidget* target, const QString& color) {
    const auto scheme = [](const char* key, const char* fallback) {
        return CssColor(ReadStringSetting(COLOR_SCHEME, key, fallback));
    };
    QString own = color;
    if (ReadIntegerSetting("MainSettings", "yarrelStyle", 0) != 0) own = "rgb(18, 164, 222)";
    // Checked last, so black wins over the colour set above and the caller's.
    if (PartnerStyle() == 1) own = "black";
    const QString handleColour = own.isEmpty() ? scheme("TextColor", "255, 255, 255") : own;
    const QString fill = own.isEmpty() ? scheme("ToolbarToggleColor", "255, 255, 255") : own;
    const QString groove = scheme("BottomBorderColor", "114, 114, 133");
    const QString disabled = scheme("DisabledColor", "26, 81, 136");
    const int height = adjustHeight(4);
    const int handle = adjustHeight(12);
    // Each arg() fills the lowest number still open, so the calls must keep the order of %1 to %9.
    target->setStyleSheet(
        QString("QSlider{ min-height: %5px; }"
                "QSlider::groove:horizontal{ height: %4px; border-radius: %7px; background: %2; }"
                "QSlider::sub-page:horizontal{ border-radius: %7px; background: %9; }"
                "QSlider::handle:horizontal{ background: %1; border: none; width: %5px; height: %5px; "
                "margin: -%6px 0; border-radius: %8px; }"
                "QSlider::sub-page:horizontal:disabled, QSlider::handle:horizontal:disabled{ "
                "background: %3; }")
            .arg(handleColour, groove, disabled)
            .arg(height)
            .arg(handle)
            .arg((handle - height) / 2)
            .arg(height / 2)
            .arg(handle / 2)
            .arg(fill));
}
