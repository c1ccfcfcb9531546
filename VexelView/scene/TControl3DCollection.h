#pragma once

#include "VexelView/scene/TObject3DCollection.h"

class IxPlannerView;
class TControl3D;
class TCoordinateSystem;

/// The controls of the planning window's views. It knows which of them gets the wheel and the drags in a view.
/// Modules above register the dental control and the export cross indicator before AddStandardControls.
class TControl3DCollection : public TObject3DCollection {
    Q_OBJECT

public:
    explicit TControl3DCollection(PlannerHost& host);

    /// Controls are named after their kind and place: "CursorCross1".
    TObject3D* AddObject(TObjectType type, TObjectType subType = _BASE_OBJECT) override;
    using TObject3DCollection::AddObject;
    /// What a planning window starts with.
    void AddStandardControls();

    void Reset(TObjectType type);
    void ResetCusorCross();
    /// The control that gets the wheel in a view; without a view, in general. May be null.
    TCoordinateSystem* GetActiveWheelControl(const IxPlannerView* view) const;
    /// The contrast control while it is on, else as above.
    TControl3D* GetActiveControl(const IxPlannerView* view) const;

    void EnableCursorCross();
    void EnableDentalControl();
    void HideCPRStepButtons();
    void EnableMIPIndicator(bool on) { Enable(_MIP_INDICATOR_OBJECT, on); }
    void EnableCPRMIPIndicator(bool on) { Enable(_CPR_MIP_INDICATOR_OBJECT, on); }
    void EnableCrossIndicator(bool on) { Enable(_CROSS_INDICATOR_OBJECT, on); }
    void EnableCPRCrossIndicator(bool on) { Enable(_CPR_CROSS_INDICATOR_OBJECT, on); }
    void ActivateCursorCrossControl() { KeepContrastOn(false); }
    void ActivateContrastControl() { KeepContrastOn(true); }

    void SetContrastWL(double window, double level);
    void RotateCursorCross(double angle, IxPlannerView* view);

private:
    TCoordinateSystem* Cross(TObjectType type) const;
    void Enable(TObjectType type, bool on);
    void KeepContrastOn(bool on);
};
