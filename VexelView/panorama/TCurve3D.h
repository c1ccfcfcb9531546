#pragma once

#include <functional>

#include "VexelView/scene/TObject3D.h"

class TCurveSource;

/// Base of the plan's curves, such as the panoramic curve and nerves: input points that a subclass turns into a
/// sampled curve.
class TCurve3D : public TObject3D {
    Q_OBJECT

public:
    static constexpr int MaxInputPoints = 500;

    explicit TCurve3D(PlannerHost& host);

    /// Called after points were deleted, cleared or moved as a whole. Belongs to the tool that edits the curve.
    std::function<void()> PointsChangedHook;

    // Input points. The first three return false when the curve is full.
    virtual bool AppendPoint(double x, double y, IxPlannerView* view);  ///< at a display position
    virtual bool AppendPoint(const VolumePoint& point);
    bool InsertPoint3D(const VolumePoint& point, int index);  ///< tells the user when the curve is full
    bool AddPoint(const VolumePoint& point, IxPlannerView* view = nullptr) override;
    void DeletePoint(int index) override;
    virtual void ClearPoints();
    VolumePoint GetPoint(int index) const { return Points()[std::size_t(index)]; }
    void SetPoint(int index, const VolumePoint& point);
    void SetPoints(std::vector<VolumePoint> points);  ///< replaces all, and samples the curve
    /// Shifts a point by what lies between two display positions.
    virtual void MoveInputPoint(int index, double x0, double y0, double x1, double y1, IxPlannerView* view);
    /// The point that the context menu is about; -1: the whole curve.
    void SetCurrentPoint(int index) { CurrentPoint = index; }
    /// Moves every point onto the view's plane.
    void ProjectInputPoints(const IxPlannerView& view);

    /// Brings the sampled curve up to date with the input points.
    virtual void CreateSpline() {}
    /// The sampled curve, or null.
    virtual const TCurveSource* GetSpline() const { return nullptr; }
    MmLength GetLength() const;

    /// Being drawn, or with two points at least.
    bool IsValid() const override { return IsDrawing() || GetPointCount() > 1; }
    void SetEnabled(bool on) override;
    void LayoutChanged() override;
    void EndDraw() override;
    void UpadteInfoText() override;
    void UpdateStatusInfo(Object3DMode) override {}
    QList<ContextCommand> SetupPopup(IxPlannerView* view) const override;
    PopupResult popupTriggered(const QString& command) override;
    /// Asks for a file and writes them to it. A failure is told.
    void ExportPoints(const QString& title) const;
    /// The curve's samples, or other points, in millimetres as text.
    Status SavePointsToTxt(const QString& path) const;
    Status SavePointsToTxt(const QString& path, const std::vector<VolumePoint>& points) const;

    Status SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    Status LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

    using TObject3D::Points;

protected:
    void PointsChanged() {
        if (PointsChangedHook) PointsChangedHook();
    }
};
