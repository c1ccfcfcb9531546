#pragma once

#include <array>
#include <map>
#include <memory>
#include <vector>

#include "VexelView/panorama/TCurve3D.h"
#include "VexelView/panorama/TCurveSource.h"
#include "VexelView/views/ViewPlane.h"

class PanoramaScout;
class TCurveVTK;
class vtkTransform;
class xViewWidgetBase;
class xViewWidgetCPR;

/// The curve along which the panoramic view flattens the volume. The user draws it on the axial view for a dental
/// arch or a custom curve, on the sagittal view for an airway.
class TCPRCurve : public TCurve3D {
    Q_OBJECT

public:
    explicit TCPRCurve(PlannerHost& host);
    ~TCPRCurve() override;

    /// The panoramic view that shows this curve. Nothing is computed without one.
    void ConnectToWidget(xViewWidgetCPR* view);
    xViewWidgetCPR* CPRView() const;

    // Input points. Every change computes the panorama anew.
    using TCurve3D::AppendPoint;
    bool AppendPoint(double x, double y, IxPlannerView* view) override;
    bool AppendPoint(const VolumePoint& point) override;
    void DeletePoint(int index) override;
    void DeleteLastPoint() { DeletePoint(GetPointCount() - 1); }
    void MoveInputPoint(int index, double x0, double y0, double x1, double y1, IxPlannerView* view) override;
    /// Replaces all points, and ends the drawing.
    void CreateCPRFormPoints(const std::vector<VoxelPoint>& points);
    void TransfromCPR(vtkTransform* transform);  ///< with the volume

    // The curve itself.
    /// Computes curve and panorama. Unless `keepZoom` is set the panoramic view fits the new picture.
    void CalculateCPR(bool keepZoom);
    void CreateSpline() override;
    /// Makes the present curve the one from which it is shifted.
    void SetFixedCurve();
    /// The curve as the panorama shows it: one sample a column. Null without a view.
    const TCurveSource* GetSpline() const override;
    int GetSplinePointCount() const;
    const TCurveSource& InputSpline() const { return m_inputSpline; }
    int GetInputPointCount() const { return m_inputSpline.Count(); }
    MmLength GetCurveLength() const;

    // The sample at which the cross-section stands.
    void Reset(int full) override;  ///< to the middle
    int GetCurveOrigin() const { return m_originIndex; }
    void SetCurveOrigin(int index);
    VolumePoint GetShiftOrigin();

    /// Moves the curve towards cheek (or tongue) within its plane, at most 10 mm to either side. In volume units.
    /// False when it has been at that limit already.
    bool ShiftCurve(double delta);
    void ResetOffset();
    double GetOffset() const { return m_offset; }

    // The panoramic surface.
    void SetCPRAngle(double radians) { m_angle = radians; }  ///< tilt; the next CalculateCPR applies it
    double GetCPRAngle() const { return m_angle; }
    int GetCPRAngleSliderPos() const;  ///< of a slider from 0 to 360
    double GetCPRHeight() const;       ///< mm
    void SetCPRHeight(double mm);      ///< within a quarter and twice the volume's height
    /// Lower and upper edge of the surface, point by point along the curve.
    std::array<std::vector<VolumePoint>, 2> GetHeightCurves() const;

    // The plane on which the curve is drawn.
    void GetPlaneNormal(VolumeVector& normal, VolumePoint& origin) const;
    void SaveOwner(const IxPlannerView* view);
    void SetOwner(const VolumePoint& origin, const VolumeVector& normal);
    void UpdateOwner(IxPlannerView* view) const;  ///< puts the view back to that plane
    void ResetOwner(IxPlannerView* view);         ///< moves the curve onto the view's plane

    /// 1 maxilla, -1 mandible, 0 not set.
    int GetMaxilla_0_Mandibla() const { return m_jawSide; }
    void SetMaxilla_0_Mandibla(int side) { m_jawSide = side; }

    // Views.
    /// The borders of the slab that the panorama shows.
    void UpdateMIPCurves();
    bool IsVisibleOnSender(const IxPlannerView* view) const override;
    void OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) override;
    void SetColor(const QColor& color) override;
    void UpdateStatusInfo(Object3DMode mode) override;
    void EndDraw() override;
    void DeleteObject() override;

    bool LoadUndoRedoState(const UndoState& state) override;
    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

private:
    IxPlannerView* MainView(TImageType type) const;
    void CrateInputSpline();
    /// A dental arch runs from the patient's right to the left, whichever way it was drawn.
    bool RunsBackwards() const;
    void SaveAxialOwner();

    GuardedPtr<xViewWidgetCPR> m_view;
    TCurveSource m_inputSpline, m_fixedInput, m_fixedCPR;
    std::unique_ptr<TCurveVTK> m_line;
    std::array<std::unique_ptr<TCurveVTK>, 2> m_slab;
    std::map<xViewWidgetBase*, std::unique_ptr<PanoramaScout>> m_scouts;
    ViewPlane m_owner;
    bool m_ownerSaved = false;
    int m_originIndex = 0, m_fixedOriginIndex = 0;
    int m_jawSide = 0;
    double m_offset = 0;
    double m_angle = 0;
};
