/*
 * Ties a slider to the offset of the panoramic curve, in volume units: UpdateToolbar() shows the
 * offset between limits of 10 mm to either side, and a moved slider shifts the curve.
 */
#include "VexelView/window/viewtools/TCPRZapperToolbar.h"

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/AnimSliders.h"

TCPRZapperToolbar::TCPRZapperToolbar(TMainForm& owner, TPresenterWindow& window)
    : TZapperToolbar(owner, window, tr("Scroll to change pano offset")) {
    connect(slider, &QSlider::valueChanged, this, &TCPRZapperToolbar::offsetSettingsSliderChanged);
}

TDentalCoordinate* TCPRZapperToolbar::Dental() const {
    return qobject_cast<TDentalCoordinate*>(form.Control3DCollection->GetObject3D(_DENTAL_COORDINATE_OBJECT));
}

void TCPRZapperToolbar::UpdateToolbar() {
    const TDentalCoordinate* const dental = Dental();
    if (!dental || !form.Volume()) return;
    const int limit = int(form.Volume()->ConvertScalar_mm_3D({10}).units);  // a curve goes no farther
    ShowValue(-limit, int(dental->GetCurveOffset()), limit);
}

void TCPRZapperToolbar::offsetSettingsSliderChanged(int offset) {
    // ShiftCurve() gets a step, not a place: a slider at 5 and a curve at 3 give a shift of 2.
    if (TDentalCoordinate* const dental = Dental()) dental->ShiftCurve(offset - dental->GetCurveOffset());
}
