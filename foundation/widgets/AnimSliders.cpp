/*
 * Lets a slider fade and remember how far it last moved. A change made by the user arrives through
 * valueChanged in valueSlot, which records it and passes it on as sliderMoved, while setValue
 * called from code records it silently. The fade slots just store an opacity, which paintEvent
 * then applies.
 */
#include "foundation/widgets/AnimSliders.h"

#include <QPainter>
#include <QSignalBlocker>
#include <QStyleOptionSlider>

TAnimSlider::TAnimSlider(QWidget* parent) : QSlider(parent) {
    connect(this, &QSlider::valueChanged, this, &TAnimSlider::valueSlot);
    setMouseTracking(true);
}

void TAnimSlider::setValue(int value) {
    // -1 means that no value was set yet, so the first one gives a delta of 0. Setting 5 and then
    // 8 gives 3.
    previousValue = previousValue == -1 ? value : currentValue;
    currentValue = value;
    // Without this, valueChanged would lead through valueSlot back here with the same value and
    // reset the delta to 0.
    const QSignalBlocker blocker(this);
    QSlider::setValue(value);
}

void TAnimSlider::valueSlot(int value) {
    setValue(value);
    emit sliderMoved(value);
}

void TAnimSlider::sliderFadeIn(int value) {
    fadingOut = false;
    opacity = value;
    update();
}

void TAnimSlider::sliderFadeOut(int value) {
    fadingOut = true;
    // The value counts up in both fades, so 30 means 70 percent here.
    opacity = 100 - value;
    update();
}

void TAnimSlider::leaveEvent(QEvent* event) {
    QSlider::leaveEvent(event);
    emit sliderLeftSignal();
}

void TAnimSlider::mousePressEvent(QMouseEvent* event) {
    QSlider::mousePressEvent(event);
    emit sliderMousePress();
}

void TAnimSlider::paintEvent(QPaintEvent* event) {
    // Near full opacity the normal painting takes over, but not during a fade-out, even at its
    // start.
    if (!fadingOut && opacity >= 99) {
        QSlider::paintEvent(event);
        return;
    }
    QStyleOptionSlider option;
    initStyleOption(&option);
    // Tick marks are left out while fading.
    option.subControls = QStyle::SC_SliderGroove | QStyle::SC_SliderHandle;
    QPainter painter(this);
    painter.setOpacity(opacity / 100);
    style()->drawComplexControl(QStyle::CC_Slider, &option, &painter, this);
}
