#pragma once

#include <memory>

#include "VexelView/views/xViewWidget2D.h"

class TCPRReslicer;
class TCurveSource;

/// A place in the panoramic picture: column, distance from the panoramic surface in volume units, row. Row 0 is the
/// lowest. The view's renderers draw in these coordinates.
using PanoramaPoint = PlannerPoint<struct PanoramaMeasure>;

/// The volume laid flat along a curve. Display positions and volume points convert as in every other view.
class xViewWidgetCPR : public xViewWidget2D {
    Q_OBJECT

public:
    xViewWidgetCPR(QWidget* parent, TRawData* volume, ViewHost& host);
    ~xViewWidgetCPR() override;

    // The picture.
    /// Computes the panorama of a curve. A null or very short one empties the view. Unless `keepView` is set the view
    /// fits the new picture.
    void UpdateImage(const TCurveSource* curve, bool keepView);
    /// The same curve anew, after a change of slab, height or voxels.
    void RefreshImage(bool keepView);
    /// Its samples are the columns of the picture; it has none while there is no picture.
    const TCPRReslicer& GetReslicer() const { return *m_reslicer; }
    /// Another one for every picture that was computed: what is drawn over it belongs to one of them.
    int PictureNumber() const { return m_pictureNumber; }
    double GetCPRHeight() const { return m_height; }  ///< mm
    void SetCPRHeight(double mm) { m_height = mm; }
    void CenterImage();  ///< keeps what was in the middle there when the picture's width changed

    // Places.
    /// `index`: the sample to measure from; -1 takes the nearest one. `project` puts the point onto the surface first.
    PanoramaPoint Convert3D_CPR(const VolumePoint& point, int index = -1, bool project = true) const;
    VolumePoint ConvertCPR_3D(const PanoramaPoint& point) const;  ///< on the surface
    PanoramaPoint DispalyToCPR(double x, double y) const;
    DisplayPoint CPRToDisplay(const PanoramaPoint& point) const;
    VolumeVector GetCPRNormal(const VolumePoint& point) const;
    int GetCurrentIndex() const { return m_current; }  ///< the sample at which the cross-section stands; -1: none

    // The view's place on the curve.
    VolumePoint GetWidgetOrigin() const override { return m_origin; }
    VolumeVector GetWidgetNormal() const override;
    VolumeVector GetWidgetViewUp() const override;
    VolumeVector GetWidgetTangent() const override;
    void SetWidgetOrigin(const VolumePoint& origin) override;
    void SetWidgetPosition3D(const ViewPlane& plane) override { SetWidgetOrigin(plane.Origin); }
    void RotateWidget(double, const VolumeVector&) override {}
    void RotateWidgetData(double, const VolumeVector&) override {}
    void ResetPlane() override;

    DisplayPoint ProjectToPlane(const VolumePoint& point) const override;
    DisplayPoint WorldToDisplay(const VolumePoint& point) const override;
    VolumePoint DisplayToWorld(double x, double y) const override;
    VolumePoint DisplayToScene(double x, double y) const override;
    DisplayPoint SceneToDisplay(const VolumePoint& point) const override;

    void SetFilterMode(TFilterMode mode, double thickness) override;
    void ResetSource() override;
    void SetZoomToFitTarget() override;
    void PanToPosition3D(const VolumePoint* point) override;

    const SliceData* UpdateSliceData() override;
    void Convert3D_2D(const VolumePoint& world, double& x, double& y) override;
    QString GetOrientationLabels() const override;

signals:
    /// Before and after another picture is computed. What lies over it moves along with the patient.
    void PictureGoes();
    void PictureCame();
    /// Another slab is shown.
    void SlabChanged();
    void AboutToDraw();

protected:
    void resizeEvent(QResizeEvent* event) override;
    void BeforeFrame() override;
    void UpdateCamera() override;
    QString PositionText() const override;
    VoxelGrid Grid() const override;
    VoxelPoint ToGrid(const VolumePoint& point) const override;

private:
    int Columns() const;
    int Rows() const;

    std::unique_ptr<TCPRReslicer> m_reslicer;
    VolumePoint m_origin;
    double m_height = 45;
    int m_pictureNumber = 0;
    double m_widthRatio = 1;
    double m_fittedScale = 0;
    bool m_fit = true;  // at the next frame
    int m_current = -1;
    SliceData m_picture;
};
