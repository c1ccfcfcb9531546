/*
 * Makes the wizard steps' windows owners of the cross: axial and CPR for drawing the curve, three
 * slices for choosing its plane; the axial zoom is fitted just while drawing.
 */
#include "VexelView/scene/TWizardControl.h"

void TWizardControl::LayoutChanged() {
    const TLayoutType layout = Host().GetLayoutType();
    IxPresenterWindow* axial = Host().FindPresenterWindow(TImageType::Axial, false);
    if (layout == _WIZARD_DRAW_CPR_LAYOUT) {
        AddOwner(axial);
        AddOwner(Host().FindPresenterWindow(TImageType::CPR, false));
        if (axial) axial->SetZoomToFitTarget();
    } else if (layout == _WIZARD_SELECT_CPR_PLANE_LAYOUT) {
        AddOwner(axial);
        AddOwner(Host().FindPresenterWindow(TImageType::Coronal, false));
        AddOwner(Host().FindPresenterWindow(TImageType::Sagittal, false));
    }
}
