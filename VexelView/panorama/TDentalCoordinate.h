#pragma once

#include <QPointer>
#include <memory>

#include "VexelView/scene/TCoordinateSystem.h"

class TButton;
class TCPRCurve;
class TCrossSectionFunction;
class xViewWidgetCPR;
struct CurveFrame;

/// The cursor cross of the panoramic layouts. Its centre lives on the panoramic curve: the cross-section stands
/// across the arch there, the tangent view follows the arch, and panorama, axial and 3-D view show the same place.
/// Without a curve of two points it leaves the views alone.
class TDentalCoordinate : public TCoordinateSystem {
    Q_OBJECT

public:
    explicit TDentalCoordinate(PlannerHost& host);
    ~TDentalCoordinate() override;

    void LayoutChanged() override;
    bool IsVisibleOnSender(const IxPlannerView* view) const override;
    IxPlannerView* GetAxis(const IxPlannerView* view, int n, THotSpotType spot, int index) const override;
    std::optional<HotSpot> GetHotSpot(const IxPlannerView* view, THotSpotType spot, int n, int index) const override;

    void Reset(int full) override;
    VolumePoint GetDefaultOrigin() const override;  ///< the middle of the curve

    // Placing.
    void SetCenter(const VolumePoint& point, IxPlannerView* sender) override;
    void SetCenter(const TObject3D& object, IxPlannerView* sender) override;
    void SetCPRCenter(int index);  ///< to a column of the panorama
    void FollowCurve();            ///< after an edit, without moving the slice on which it is edited
    /// Frame of the panorama in a column; -1: where the cross-section stands. False without a curve.
    bool GetCurveDirections(CurveFrame& frame, int index = -1) const;
    double GetCurveOffset() const;

    // Turning. The cross angle tilts the cross-sections about the curve's normal.
    double GetCrossAngle() const override { return m_crossAngle; }
    void SetCrossAngle(double angle) { m_crossAngle = angle; }  ///< seen from the next SetCenter on
    void RotateSender(double angle, IxPlannerView* sender) override;
    void RotateCoord(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender) override;
    void RotateAroundViewUp(double angle) override;
    void RotateAroundCross(double angle);  ///< at most 45 degrees to either side
    void RotateCPRSender(double angle);
    /// 1 or -1: the sign with which an angle leans to the same side of the face everywhere along the arch.
    int CheckCrossAngle(int jaw, double angle, int index = -1) const;

    // Sliding along the curve.
    void SlideCoord(const DisplayPoint& point, IxPlannerView* sender, int n) override;
    void SlideCoord(double step, IxPlannerView* sender) override;
    void SlideCoordDelta(double mm, IxPlannerView* sender);
    void SetSliderOrigin(double position, IxPlannerView* sender) override;
    void MouseWheel(double delta, IxPlannerView* sender) override;
    void ShiftCurve(double offset) override;
    bool FlyAlongCurve(int back) override;  ///< the 3-D view looks ahead along the curve

    double PanoStep = 1;  ///< mm for a notch of the wheel over a cross-section, and for a step button

    // Buttons over the panorama: steps along the curve, the place on it, and the cross angle.
    void HideCPRStepButtons() override;

public slots:
    void leftCPRButtonClicked();
    void rightCPRButtonClicked();
    void middleCPRButtonClicked();       ///< asks for another step
    void upperMiddleCPRButtonClicked();  ///< asks for another cross angle

private:
    void InitCPRButtons();
    void SetCPRStepButtons();  ///< beside the line of the cross-section
    void UpdateMiddlePushButton();
    void StepAlongCurve(double mm, const TButton* pressed);
    std::array<QPointer<TButton>, 4> StepButtons() const {
        return {leftButton, middleButton, rightButton, upperMiddleButton};
    }
    QPointer<TButton> leftButton, middleButton, rightButton, upperMiddleButton;  // the panorama owns them

    using WindowPtr = GuardedPtr<IxPresenterWindow>;
    /// The main view of a window; it changes with the grid of cross-sections. Null without a window.
    static IxPlannerView* ViewOf(const WindowPtr& window) { return window ? window->GetMainWidgetVTK() : nullptr; }
    TCPRCurve* Curve() const;
    xViewWidgetCPR* Panorama() const;
    void CentreOnDentalCurve(TCPRCurve& curve, VolumePoint point, IxPlannerView* sender);
    void PlaceCrossSections(const VolumePoint& origin, const VolumeVector* axis = nullptr);
    void PlaceTangent(const VolumePoint& origin, const VolumeVector* normal = nullptr);
    void PlaceVolume(const VolumePoint& origin);
    void AlignWith(bool pin, const VolumePoint& origin, const VolumeVector& axis);
    void UpdateDensity(IxPlannerView* sender);

    std::shared_ptr<const TCrossSectionFunction> m_path;
    GuardedPtr<xViewWidgetCPR> m_cpr;
    GuardedPtr<IxPresenterWindow> m_cross, m_tangent, m_axial;
    double m_crossAngle = 0;
};
