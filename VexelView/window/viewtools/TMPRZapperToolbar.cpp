#include "VexelView/window/viewtools/TMPRZapperToolbar.h"

#include <QHBoxLayout>
#include <QSignalBlocker>

#include "VexelView/core/TRawData.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "VexelView/views/TPresenterWindow2D.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnimSliders.h"

TMPRZapperToolbar::TMPRZapperToolbar(TMainForm& owner, TPresenterWindow2D& window)
    : TToolbar(owner, window), slices(window), slider(new TAnimSlider(this)) {
    slider->setOrientation(Qt::Vertical);
    slider->setFocusPolicy(Qt::TabFocus);
    slider->setToolTip(tr("Scroll to move"));
    setStyleSheet({});
    row->addWidget(slider);
    moreTransparent(true);
    connect(slider, &QSlider::valueChanged, this, &TMPRZapperToolbar::SliceChanged);
}

void TMPRZapperToolbar::moreTransparent(bool more) {
    // A slider in every view would be noise while the hand is elsewhere.
    TToolbar::moreTransparent(more);
    slider->setVisible(!more);
}

void TMPRZapperToolbar::UpdateToolbar() {
    const xViewWidgetBase* const view = MainView();
    if (!view || !form.Volume()) return;
    const QSignalBlocker quiet(slider);
    slider->setRange(0, int(slices.GetSourceDataSize(view)));
    const int position = int(slices.GetSlicePosition(view));
    if (slider->value() != position) slider->setValue(position);
}

void TMPRZapperToolbar::SliceChanged(int mm) {
    TCoordinateSystem* const control = form.Control3DCollection->GetActiveWheelControl(MainView());
    if (control) control->SetSliderOrigin(form.Volume()->ConvertScalar_mm_3D({double(mm)}).units, MainView());
}
