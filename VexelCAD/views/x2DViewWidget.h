#pragma once

#include "VexelCAD/views/x2DSliceIndicators.h"
#include "VexelCAD/views/xDataset.h"
#include "VexelCAD/views/xViewWidget.h"

class vtkImageResliceMapper;
class vtkImageSlice;
class xInfoOverlayCAD;

/// One slice through the CT, with the outlines of the objects. Without a CT it shows these alone, in a plane of its
/// own.
class x2DViewWidget : public xViewWidget {
    Q_OBJECT
public:
    /// The dataset, which may be null, has to outlive the view.
    x2DViewWidget(TViewMode mode, xDataset* dataset, QWidget* parent);
    ~x2DViewWidget() override;

    bool IsViewMode3D() const override { return false; }
    vtkPlane* GetPlane() const override { return m_plane; }
    double GetSliceSpacing() const override;
    xDataset* GetDataset() const { return m_dataset; }

    /// Where a pixel lies on the slice.
    ml::vec3d PickedWorldPoint(int x, int y) const;
    /// Moves the slices to what lies under a pixel.
    virtual void MoveOrigin(int x, int y);
    /// What can be done with the lines of other slices, beside their handles.
    enum class Lines { Nothing, Move, Turn };
    /// Lights up the handle of another slice under the mouse. False when there is none.
    bool HoverHandle(int x, int y, Lines lines);
    bool IsOverLine() const { return x2DSliceIndicators::IsLine(m_indicators.GetHovered()); }
    void LeaveHandles();
    /// Moves or turns the other slices by their handle that is lit, while the mouse goes from one pixel to another.
    virtual void DragHandle(QPoint from, QPoint to);
    void SetScalarRange(double window, double level);
    /// Window and level.
    std::pair<double, double> GetScalarRange() const;
    /// By which other views mark a slice.
    static QColor GetSliceColor(TViewMode mode);
    /// Widens or narrows the window, and shifts it.
    void ShiftWindowLW(double window, double level);
    /// A line in the world that is seen whatever the slice; empty: none.
    void ShowCurve(std::vector<ml::vec3d> curve, const QColor& color);
    void OnResetView(double zoom) override;
    using xViewWidget::OnResetView;

    /// The patient's sides at the top, bottom, left and right edge, such as "SIPA"; blanks where the slice lies across
    /// them. Across the arch they tell cheek and tongue: "SIBL".
    QString GetOrientationLabels() const;

protected:
    bool event(QEvent* event) override;
    void paintEvent(QPaintEvent* event) override;
    void showEvent(QShowEvent* event) override;
    /// Where the view shows an object, as near as possible to a place in the world; nothing where it doesn't cut it.
    virtual std::optional<ml::vec3d> FindOutline(const xVisualObject& object, const ml::vec3d& place);
    void PaintOver(QPainter& painter) override;
    /// Where the other slices cross this one, in the colours of their frames.
    virtual void UpdateLineIndicators();
    /// Through a point of this slice.
    void ShowLine(int line, TViewMode slice, const ml::vec3d& through, const ml::vec3d& along);

    x2DSliceIndicators m_indicators;

private:
    void OnPlaneChanged();
    void FaceSlice(bool fit);
    QPointF FromTop(QPointF pixel) const;

    xDataset* m_dataset;
    vtkSmartPointer<vtkPlane> m_plane;
    std::vector<vtkSmartPointer<vtkPlane>> m_crossing;  ///< those of the other slices
    vtkSmartPointer<vtkCallbackCommand> m_planeCommand, m_crossCommand;
    vtkSmartPointer<vtkImageResliceMapper> m_mapper;
    vtkSmartPointer<vtkImageSlice> m_slice;
    std::vector<ml::vec3d> m_curve;
    QColor m_curveColor;
    std::unique_ptr<xInfoOverlayCAD> m_info;
    bool m_fitted = false;
};
