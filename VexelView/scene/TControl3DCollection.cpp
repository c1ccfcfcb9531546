/*
 * Creates the planning window's controls and decides which of them acts. The constructor registers
 * a factory for each kind, AddStandardControls creates the set through AddObject, and later calls
 * look controls up by type and do nothing when one is absent. The enabled flags of the controls
 * are the shared state: the Enable methods set them, and GetActiveWheelControl and
 * GetActiveControl choose by them.
 */
#include "VexelView/scene/TControl3DCollection.h"

#include "VexelView/scene/Indicators.h"
#include "VexelView/scene/TContrastControl.h"
#include "VexelView/scene/TWizardControl.h"
#include "foundation/log/tLog.h"

// Factory for kinds that need no subtype; the unnamed parameter is there to fit the signature
// RegisterObject expects.
template <class Control>
static std::unique_ptr<TObject3D> Make(PlannerHost& host, TObjectType) {
    return std::make_unique<Control>(host);
}

TControl3DCollection::TControl3DCollection(PlannerHost& host) : TObject3DCollection(host) {
    // The cross needs its own factory because it exists twice, and the subtype decides which
    // windows LayoutChanged gives it.
    RegisterObject(_COORDINATE_SYSTEM_OBJECT, [](PlannerHost& owner, TObjectType subType) {
        auto cross = std::make_unique<TCoordinateSystem>(owner);
        cross->SetSubType(subType);
        return cross;
    });
    RegisterObject(_CONTRAST_CONTROL_OBJECT, Make<TContrastControl>);
    RegisterObject(_MIP_INDICATOR_OBJECT, Make<TMIPIndicator>);
    RegisterObject(_CPR_MIP_INDICATOR_OBJECT, Make<TCPRMIPIndicator>);
    RegisterObject(_CROSS_INDICATOR_OBJECT, Make<TCrossIndicator>);
    RegisterObject(_CPR_CROSS_INDICATOR_OBJECT, Make<TCPRCrossIndicator>);
    RegisterObject(_WIZARD_CONTROL_OBJECT, Make<TWizardControl>);
}

static QString NameOf(TObjectType type) {
    switch (type) {
        case _COORDINATE_SYSTEM_OBJECT:
            return "CursorCross";
        case _CONTRAST_CONTROL_OBJECT:
            return "ContrastControl";
        case _DENTAL_COORDINATE_OBJECT:
            return "DentalControl";
        case _MIP_INDICATOR_OBJECT:
            return "MPRMIPIndicator";
        case _CPR_MIP_INDICATOR_OBJECT:
            return "CPRMIPIndicator";
        case _CROSS_INDICATOR_OBJECT:
            return "CrossSectionIndicator";
        case _CPR_CROSS_INDICATOR_OBJECT:
            return "CPRCrossSectionIndicator";
        case _WIZARD_CONTROL_OBJECT:
            return "WizardControl";
        case _EXPORT_CROSS_INDICATOR_OBJECT:
            return "ExportCrossSectionIndicator";
        default:
            return "Control";
    }
}

TObject3D* TControl3DCollection::AddObject(TObjectType type, TObjectType subType) {
    tLog->writeStringToLog(QString("TControl3DCollection::AddObject %1, %2").arg(type).arg(subType));
    TObject3D* control = TObject3DCollection::AddObject(type, subType);
    // The count is read after the object was added and covers the whole collection, not one kind.
    // In an empty collection the standard crosses become CursorCross1 and CursorCross2, and the
    // wizard control WizardControl3.
    if (control) control->SetName(NameOf(type) + QString::number(GetItemCount()));
    return control;
}

void TControl3DCollection::AddStandardControls() {
    AddObject(_COORDINATE_SYSTEM_OBJECT);
    // The second cross serves the TMJ windows; GetActiveWheelControl finds it by its subtype.
    AddObject(_COORDINATE_SYSTEM_OBJECT, _TMJ_OBJECT);
    for (const TObjectType type : {_WIZARD_CONTROL_OBJECT, _DENTAL_COORDINATE_OBJECT, _CONTRAST_CONTROL_OBJECT,
                                   _MIP_INDICATOR_OBJECT, _CPR_MIP_INDICATOR_OBJECT, _CROSS_INDICATOR_OBJECT,
                                   _EXPORT_CROSS_INDICATOR_OBJECT, _CPR_CROSS_INDICATOR_OBJECT}) {
        AddObject(type);
    }
}

// Null when there is no such control or when it does not derive from TCoordinateSystem, so callers
// must check.
TCoordinateSystem* TControl3DCollection::Cross(TObjectType type) const {
    return qobject_cast<TCoordinateSystem*>(GetObject3D(type));
}

// Reaches each control of the type, so both crosses are reset, whereas Enable switches only the
// one that GetObject3D returns.
void TControl3DCollection::Reset(TObjectType type) {
    for (TObject3D* item : AllItems()) {
        if (item->GetType() == type) item->Reset(1);
    }
}

void TControl3DCollection::ResetCusorCross() {
    TCoordinateSystem* control = GetActiveWheelControl(nullptr);
    // With no control enabled the dental control is reset, even though it is off itself.
    if (!control) control = Cross(_DENTAL_COORDINATE_OBJECT);
    if (!control) return;
    control->Reset(1);
    control->DrawOwnerImages(0);
}

// In the TMJ layout the view decides: the plain cross gets its own windows and the TMJ cross the
// rest, whether enabled or not. Otherwise, or without a view, the first enabled control in the
// order cross, wizard, dental wins.
TCoordinateSystem* TControl3DCollection::GetActiveWheelControl(const IxPlannerView* view) const {
    TCoordinateSystem* cross = Cross(_COORDINATE_SYSTEM_OBJECT);
    if (view && cross && cross->GetLayoutType() == _TMJ_LAYOUT) {
        if (cross->IsOwner(view->GetPresenterWindow())) return cross;
        return qobject_cast<TCoordinateSystem*>(GetObject3DSubtype(_COORDINATE_SYSTEM_OBJECT, _TMJ_OBJECT));
    }
    for (const TObjectType type : {_COORDINATE_SYSTEM_OBJECT, _WIZARD_CONTROL_OBJECT, _DENTAL_COORDINATE_OBJECT}) {
        TCoordinateSystem* control = Cross(type);
        if (control && control->IsEnabled()) return control;
    }
    return nullptr;
}

TControl3D* TControl3DCollection::GetActiveControl(const IxPlannerView* view) const {
    auto* contrast = qobject_cast<TControl3D*>(GetObject3D(_CONTRAST_CONTROL_OBJECT));
    // Contrast comes first, so while it is on it takes precedence over an enabled cross.
    return contrast && contrast->IsEnabled() ? contrast : GetActiveWheelControl(view);
}

void TControl3DCollection::Enable(TObjectType type, bool on) {
    if (TObject3D* control = GetObject3D(type)) control->SetEnabled(on);
}

// The cross and the dental control are switched as a pair. If both stayed on,
// GetActiveWheelControl would stop at the cross and the dental control would not get the wheel.
void TControl3DCollection::EnableCursorCross() {
    Enable(_DENTAL_COORDINATE_OBJECT, false);
    Enable(_COORDINATE_SYSTEM_OBJECT, true);
}

void TControl3DCollection::EnableDentalControl() {
    Enable(_COORDINATE_SYSTEM_OBJECT, false);
    Enable(_DENTAL_COORDINATE_OBJECT, true);
}

void TControl3DCollection::HideCPRStepButtons() {
    if (TCoordinateSystem* dental = Cross(_DENTAL_COORDINATE_OBJECT)) dental->HideCPRStepButtons();
}

// Both flags are needed to keep the control on: without always-on-top,
// TContrastControl::MouseUpOn3D switches it off after one drag. That is how a press with Ctrl
// lasts for a single drag.
void TControl3DCollection::KeepContrastOn(bool on) {
    TObject3D* contrast = GetObject3D(_CONTRAST_CONTROL_OBJECT);
    if (!contrast) return;
    contrast->SetEnabled(on);
    contrast->SetAlwaysOnTop(on);
}

void TControl3DCollection::SetContrastWL(double window, double level) {
    auto* contrast = qobject_cast<TContrastControl*>(GetObject3D(_CONTRAST_CONTROL_OBJECT));
    if (!contrast) return;
    contrast->SetContrastWL(window, level);
    // Drawn once, after all windows have their new values.
    contrast->DrawOwnerImages(0);
}

void TControl3DCollection::RotateCursorCross(double angle, IxPlannerView* view) {
    TCoordinateSystem* cross = Cross(_COORDINATE_SYSTEM_OBJECT);
    // The view is required because the turn is about its normal.
    if (cross && view) cross->RotateSender(angle, view);
}
