#pragma once

#include <QTimer>
#include <array>

#include "VexelView/scene/TControl3D.h"

/// The plane that a slice view starts with.
struct DefaultVectors {
    VolumeVector Normal, ViewUp, Tangent;
};

/// The cursor cross: the common origin of the layout's slice views, whose normals are its axes. It has no place of its
/// own; the planes of its windows are its state, and every operation writes to them.
class TCoordinateSystem : public TControl3D {
    Q_OBJECT

public:
    explicit TCoordinateSystem(PlannerHost& host);

    enum class Display { Normal, Hidden, Shown, Small };
    Display DisplayMode;

    bool IsVisible(const IxPlannerView* view = nullptr) const override;
    bool IsVisibleOnSender(const IxPlannerView* view) const override;
    void UpdateStatusInfo(Object3DMode mode) override;
    IxPlannerView* GetAxis(const IxPlannerView* view, int n, THotSpotType spot, int index) const override;

    /// Back to the middle of the volume and the standard planes. `full` also resets zoom and rotation.
    void Reset(int full) override;
    void ResetZoom();
    virtual VolumePoint GetDefaultOrigin() const;
    virtual DefaultVectors GetDefaultVectors(TImageType type) const;

    // Placing. `sender` is the view in which the user acts; it may be null.
    void SetCenter(const VolumePoint& point, IxPlannerView* sender) override;
    /// Centres the views on a plan object, and turns them to its directions where that helps.
    virtual void SetCenter(const TObject3D& object, IxPlannerView* sender);
    /// Directions: normals of the axial, the sagittal and the coronal view.
    void SetCoordinateOriginAndDirections(const VolumePoint& origin, VolumeVector axial, VolumeVector sagittal,
                                          VolumeVector coronal);
    /// The origin of the first owner's plane. False without owners.
    bool GetOrigin(VolumePoint& origin) const;
    /// The axial view's plane, to which a new arrangement of the volume turns. False when there is none.
    bool GetRearrangeVectors(VolumePoint& origin, DefaultVectors& plane) const;
    /// Planes of the axial, coronal (or cross-section) and sagittal (or tangent) view. False when one is missing.
    bool GetOriginAndOrientation(std::array<VolumePoint, 3>& origins, std::array<DefaultVectors, 3>& planes) const;

    // Turning.
    virtual void RotateSender(double angle, IxPlannerView* sender);  ///< the other views, about the sender's normal
    virtual void RotateCoord(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender);
    virtual void RotateData(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender);
    virtual void RotateAroundViewUp(double angle);  ///< to an absolute angle
    double GetViewUpRotation() const { return m_viewUpRotation; }
    void ResetViewUpRotation(double angle);
    virtual double GetCrossAngle() const { return 0; }

    // Sliding.
    /// Along the n-th axis line of the sender, to the foot of a display position.
    virtual void SlideCoord(const DisplayPoint& point, IxPlannerView* sender, int n);
    virtual void SlideCoord(double step, IxPlannerView* sender);  ///< along the sender's normal, in volume units
    virtual void SetSliderOrigin(double distance, IxPlannerView* sender);  ///< from the face where the normal enters
    virtual void MouseWheel(double delta, IxPlannerView* sender);

    // Of the dental control only.
    virtual void ShiftCurve(double) {}
    virtual void HideCPRStepButtons() {}
    /// One step of a flight through the volume; 1 goes back. False when there is no curve to fly along.
    virtual bool FlyAlongCurve(int) { return false; }

public slots:
    void HighResTimeOut();
    void StartTimer();

protected:
    /// Moves every plane; a curve that is being drawn follows the axial one.
    void MoveOwners(const VolumePoint& origin);
    bool IsDrawingCPR() const { return Host().GetLayoutType() == _WIZARD_DRAW_CPR_LAYOUT; }

    double SlideDirection2D[2] = {0, 0};  ///< display direction of the last slide along a line

private:
    void PlaceWindow(TImageType type, const VolumePoint& origin, const VolumeVector& normal, bool axial);
    void RefreshOthers(const IxPlannerView* sender, bool source, bool pan);
    void AfterSlide(IxPlannerView* sender, int drawMode);

    double m_viewUpRotation = 0;
    QTimer m_highResTimer;
};
