/*
 * Wraps a horizontal slider from -89 to 89 degrees, passes its changes on and tells a click from a
 * drag.
 */
#include "VexelView/views/TImplantLayoutSlider.h"

#include <QHBoxLayout>

#include "foundation/widgets/AnimSliders.h"

TImplantLayoutSlider::TImplantLayoutSlider(QWidget* parent) : QWidget(parent), slider(new TAnimSlider(this)) {
    setObjectName("implantLayoutSlider");
    slider->setOrientation(Qt::Horizontal);
    slider->setRange(-89, 89);
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setToolTip(tr("Drag to change the angle.\nClick to Reset Angle."));
    auto* const row = new QHBoxLayout(this);
    row->setContentsMargins(0, 0, 0, 0);
    row->addWidget(slider);
    connect(slider, &QSlider::valueChanged, this, &TImplantLayoutSlider::valueChanged);
    connect(slider, &QSlider::sliderPressed, this, [this] { pressValue = slider->value(); });
    connect(slider, &QSlider::sliderReleased, this, [this] {
        // Only the values at press and release count: from 10 to 30 and back to 10 is a click as
        // well. The receiver has to do the reset itself.
        if (slider->value() == pressValue) emit resetSignal();
    });
}

void TImplantLayoutSlider::setValue(int degrees) {
    slider->setValue(degrees);
}
