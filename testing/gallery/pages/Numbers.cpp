#include <QVBoxLayout>

#include "foundation/widgets/AnimSliders.h"
#include "foundation/widgets/SpinBoxes.h"
#include "foundation/widgets/TDoubleSpinboxSlider.h"
#include "foundation/widgets/TLineEdit.h"
#include "testing/gallery/Gallery.h"

using namespace gallery;

namespace {

TDoubleSpinboxSlider* Thickness(bool doubleRow = false) {
    auto* const widget = new TDoubleSpinboxSlider;
    widget->setLabel("Minimal thickness");
    widget->setUnit("mm");
    widget->setRange(0, 3);
    widget->setSingleStep(0.05);
    widget->setValue(1.25);
    widget->setDoubleRowLayout(doubleRow);
    widget->setFixedWidth(340);
    return widget;
}

TAnimSlider* Fading(int percent) {
    auto* const slider = new TAnimSlider;
    slider->setOrientation(Qt::Horizontal);
    slider->setFixedWidth(140);
    slider->setValue(40);
    slider->sliderFadeIn(percent);
    return slider;
}

}  // namespace

GALLERY_PAGE(Numbers) {
    AddRow(column, "Slider with number", {{"normal", Thickness()}, {"disabled", Disabled(Thickness())}});
    AddRow(column, "In two rows", {{"normal", Thickness(true)}, {"disabled", Disabled(Thickness(true))}});
    auto* const compact = new QDoubleSpinner;
    compact->setValue(4.1);
    auto* const box = new TDoubleSpinBox;
    box->setValue(10);
    AddRow(column, "Spin boxes", {{"compact", compact}, {"selects itself", box}});
    AddRow(column, "Fading slider", {{"100 %", Fading(100)}, {"50 %", Fading(50)}, {"20 %", Fading(20)}});
    auto* const outlined = new TLineEdit("Slice 118", nullptr);
    outlined->SetTextOutlineEnabled(true);
    outlined->setStyleSheet("color: transparent; background: #8a8a8a; font-size: 17px;");
    AddRow(column, "Over a view", {{"", outlined}});
}
