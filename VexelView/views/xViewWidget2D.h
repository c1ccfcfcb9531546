#pragma once

#include "VexelView/views/SliceSampler.h"
#include "VexelView/views/xViewWidgetBase.h"

class SlicePicture;
class ViewAnnotations;
class vtkPlane;

/// A slice of the volume, or a slab of slices: axial, coronal, sagittal, cross-section and tangent views.
/// Orientation letters, a scale and the slice's position lie over it.
class xViewWidget2D : public xViewWidgetBase {
    Q_OBJECT

public:
    xViewWidget2D(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host);
    ~xViewWidget2D() override;

    // The plane.
    VolumePoint GetWidgetOrigin() const override { return m_plane.Origin; }
    VolumeVector GetWidgetNormal() const override { return m_plane.Normal; }
    VolumeVector GetWidgetViewUp() const override { return m_plane.ViewUp; }
    VolumeVector GetWidgetTangent() const override { return m_plane.Tangent; }
    void SetWidgetOrigin(const VolumePoint& origin) override;
    void SetWidgetPosition3D(const ViewPlane& plane) override;
    void RotateWidget(double angle, const VolumeVector& axis) override;
    void RotateWidgetData(double angle, const VolumeVector& axis) override;
    /// The standard plane of the image type through the middle of the volume.
    void ResetPlane() override;
    void ResetSource() override;
    /// For cutters: follows the view's plane.
    vtkPlane* GetPlane() const;

    // The slab, in volume units.
    void SetFilterMode(TFilterMode mode, double thickness) override;
    /// Thickness chooses the mode too: a thin slab is a plain slice, a thickened slice becomes a mean.
    void SetThickness(double thickness) override;
    double GetFilterThickness() const override;
    double GetScoutThickness() const;
    /// Millimetres from slice to slice, and through the whole volume.
    void GetSpacingAndTotalThick_mm(double& spacing, double& total) const;

    // Window and level.
    void GetScalarRange(double& window, double& level) const override;
    void SetScalarRange(double window, double level) override;
    void ShiftWindowLW(double window, double level) override;
    /// Tints what is denser than the upper value.
    void UpdateThresholdLUT(int lower, int upper);
    void ShowThresholdLUT(bool on);

    void PanToPosition3D(const VolumePoint* point) override;
    void SetZoomToFitTarget() override;
    void Render(int full) override;

    const SliceData* UpdateSliceData() override;
    QString GetOrientationLabels() const override;
    void SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const override;
    void LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) override;

protected:
    /// Puts the camera in front of the plane; zoom and pan stay.
    virtual void UpdateCamera();
    void BeforeFrame() override;
    bool HasScene() const override;
    bool PaintFrame(QImage& frame) override;
    void PlaneChanged();
    /// Where the slice lies, for the corner of the view.
    virtual QString PositionText() const;

    // What the picture is sampled from. A view of something else than the volume, such as a panorama, gives its own
    // image as a grid one voxel deep, and tells where a position of its picture lies in it.
    virtual VoxelGrid Grid() const;
    void InvalidatePicture();  ///< the grid has other values
    virtual VoxelPoint ToGrid(const VolumePoint& point) const;

    ViewPlane m_plane;
    double m_thickness = 0;

private:
    bool m_whole = false;  // the slab takes in the whole volume
    void DrawPicture();
    SliceFrame Frame(const VolumePoint& corner, const VolumeVector& right, const VolumeVector& up, int width,
                     int height) const;

    vtkSmartPointer<vtkPlane> m_vtkPlane;
    std::unique_ptr<SlicePicture> m_picture;
    std::unique_ptr<ViewAnnotations> m_annotations;
    GreyWindow m_window;
    SliceData m_slice;
    SliceFrame m_sliceFrame;
};
