/*
 * Shows the panorama that a TCPRReslicer computes along a curve and converts places in the volume
 * to places in that picture. UpdateImage hands over a curve and RefreshImage recomputes the
 * picture with the current height, filter and thickness, emitting PictureGoes before and
 * PictureCame once the current column fits the new picture. In the scene a column is one unit of x
 * and a row one unit of z, rising. Slice data and 2D positions count rows from the top instead, so
 * they are flipped.
 */
#include "VexelView/panorama/xViewWidgetCPR.h"

#include <vtkCamera.h>

#include <algorithm>
#include <cmath>

#include "VexelCAD/views/picture/SideLetters.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/TCPRReslicer.h"

using namespace views;

xViewWidgetCPR::xViewWidgetCPR(QWidget* parent, TRawData* volume, ViewHost& host)
    : xViewWidget2D(parent, TImageType::CPR, volume, host), m_reslicer(std::make_unique<TCPRReslicer>(*volume)) {
    m_plane = {{}, {{0, 1, 0}}, {{0, 0, -1}}, {{1, 0, 0}}};  // of the picture, in its own coordinates
}

xViewWidgetCPR::~xViewWidgetCPR() {
    // Called here because m_reslicer still exists; by the time the base destructor runs it is
    // gone.
    OnDestroy();
}

int xViewWidgetCPR::Columns() const {
    return m_reslicer->GetOutputImage().Columns;
}
int xViewWidgetCPR::Rows() const {
    return m_reslicer->GetOutputImage().Rows;
}

// The picture.

void xViewWidgetCPR::UpdateImage(const TCurveSource* curve, bool keepView) {
    // Must precede SetInput. RefreshImage emits it again, so listeners get it twice before one
    // PictureCame.
    emit PictureGoes();
    std::vector<VoxelPoint> points;
    std::vector<VolumeVector> directions;
    // A missing or too short curve is passed on as empty input, which replaces the former one.
    if (curve && curve->GetSimpleSplineLength() >= 2) {
        for (const VolumePoint& point : curve->Points()) points.push_back(Volume()->Convert3D_Raw(point));
        directions = curve->Binormals();
    }
    m_reslicer->SetInput(std::move(points), std::move(directions));
    RefreshImage(keepView);
}

void xViewWidgetCPR::RefreshImage(bool keepView) {
    emit PictureGoes();
    // Read before PerformCPR replaces the picture; 400 columns that become 500 give a ratio of
    // 1.25 for CenterImage.
    const int before = Columns();
    m_reslicer->SetCPRHeight(m_height);
    m_reslicer->SetCPRFilterMode(GetFilterMode());
    m_reslicer->SetCPRThickness(Volume()->ConvertScalar3D_mm({m_thickness}).mm);
    m_reslicer->PerformCPR();
    ++m_pictureNumber;
    m_widthRatio = before > 0 && Columns() > 0 ? double(Columns()) / before : 1;
    // Marks the flipped copy as stale, so that UpdateSliceData builds it anew.
    m_picture.Width = 0;
    InvalidatePicture();
    // m_origin is a place in the volume and outlasts a new picture, but its column number may
    // differ and is looked up again. If the old number is out of range, the plane returns to the
    // middle.
    if (m_current < 0 || m_current >= Columns()) {
        ResetPlane();
    } else {
        m_current = m_reslicer->FindNearestPoint(m_origin);
        // With |= a fit that is still pending survives keepView.
        m_fit |= !keepView;
    }
    emit PictureCame();
    Render(1);
}

// Without columns m_current becomes -1, which makes RefreshImage choose the middle once there is a
// picture.
void xViewWidgetCPR::ResetPlane() {
    m_current = Columns() > 0 ? Columns() / 2 : -1;
    if (m_current >= 0) m_origin = m_reslicer->Points()[m_current];
    m_fit = true;
}

void xViewWidgetCPR::ResetSource() {
    xViewWidget2D::ResetSource();
    if (m_reslicer->InputCount() > 0) RefreshImage(true);
}

void xViewWidgetCPR::SetFilterMode(TFilterMode mode, double thickness) {
    if (mode == TFilterMode::SCT) return;  // a curve has no far side
    // Thickness plays no part in MPR, so a change of it alone needs no new picture there.
    if (mode == m_filterMode && (mode == TFilterMode::MPR || thickness == m_thickness)) return;
    xViewWidget2D::SetFilterMode(mode, thickness);
    RefreshImage(true);
    emit SlabChanged();
}

// The camera looks at the picture from in front; one unit is one column.

void xViewWidgetCPR::UpdateCamera() {
    const bool fit = m_fit && Columns() > 0;
    MoveCamera([&](vtkCamera& camera) {
        double focal[3];
        camera.GetFocalPoint(focal);
        if (fit) {
            const double aspect = double(std::max(1, width())) / std::max(1, height());
            // The parallel scale is half the visible height: 1000 columns by 300 rows in a window
            // of 800 by 400 give max(500, 300) / 2 = 250.
            m_fittedScale = std::max(Columns() / aspect, double(Rows())) / 2;
            camera.SetParallelScale(m_fittedScale);
            focal[0] = (Columns() - 1) / 2.0;
            focal[2] = (Rows() - 1) / 2.0;
        }
        camera.SetFocalPoint(focal[0], 0, focal[2]);
        camera.SetPosition(focal[0], -800, focal[2]);
        camera.SetViewUp(0, 0, 1);
        camera.SetClippingRange(1, 1600);
    });
    // A hidden widget may not have its final size yet, so the fit stays due until it is visible.
    if (isVisible()) m_fit = false;
}

// The exact comparison works because m_fittedScale is the very number that was given to the
// camera.
void xViewWidgetCPR::resizeEvent(QResizeEvent* event) {
    // Who hasn't zoomed wants to see all of it.
    if (GetCamera()->GetParallelScale() == m_fittedScale) SetZoomToFitTarget();
    xViewWidget2D::resizeEvent(event);
}

void xViewWidgetCPR::BeforeFrame() {
    xViewWidget2D::BeforeFrame();
    emit AboutToDraw();
}

void xViewWidgetCPR::SetZoomToFitTarget() {
    m_fit = true;
    Render(0);
}

// Keeps the same relative place along the curve in view: focal x 200 becomes 250 at a ratio of
// 1.25. The ratio then returns to 1, so that a second call doesn't shift the view again.
void xViewWidgetCPR::CenterImage() {
    MoveCamera([&](vtkCamera& camera) {
        double focal[3];
        camera.GetFocalPoint(focal);
        camera.SetFocalPoint(focal[0] * m_widthRatio, 0, focal[2]);
    });
    m_widthRatio = 1;
    UpdateCamera();
}

void xViewWidgetCPR::PanToPosition3D(const VolumePoint* point) {
    const PanoramaPoint p = Convert3D_CPR(point ? *point : m_origin);
    const VolumePoint scene{{p.v[0], 0, p.v[2]}};
    xViewWidgetBase::PanToPosition3D(&scene);
}

VoxelGrid xViewWidgetCPR::Grid() const {
    const CPRImage& image = m_reslicer->GetOutputImage();
    // Static, because the returned grid points to it after the call; an empty picture thus reads
    // as one voxel outside the volume.
    static constexpr short nothing = OutsideVolume;
    if (image.Empty()) return {&nothing, {1, 1, 1}};
    return {image.Values.data(), {image.Columns, image.Rows, 1}};
}

VoxelPoint xViewWidgetCPR::ToGrid(const VolumePoint& point) const {
    return {{point.v[0], point.v[2], 0}};
}

QString xViewWidgetCPR::PositionText() const {
    // In the order of the modes from TMP1 on, which index this array.
    const QString radiographs[] = {tr("Panoramic Image"), tr("3D Panoramic Bone"), tr("3D Panoramic Teeth"),
                                   tr("Bone Projection")};
    const TFilterMode mode = GetFilterMode();
    if (mode == TFilterMode::MPR) return tr("Panorama");
    const QString name = mode >= TFilterMode::TMP1 ? radiographs[int(mode) - int(TFilterMode::TMP1)]
                                                   : tr("Panorama") + "  " + GetStringFromFilterMode(mode);
    return QStringLiteral("%1 %2 mm").arg(name).arg(Volume()->ConvertScalar3D_mm({m_thickness}).mm, 0, 'f', 1);
}

QString xViewWidgetCPR::GetOrientationLabels() const {
    if (Columns() == 0) return QStringLiteral("    ");
    // Taken from the curve's first point to its last, whatever its bends.
    const VolumeVector along = m_reslicer->Points().back() - m_reslicer->Points().front(), up = -GetWidgetViewUp();
    return SideLetters(along, up);
}

const xViewWidgetBase::SliceData* xViewWidgetCPR::UpdateSliceData() {
    const CPRImage& image = m_reslicer->GetOutputImage();
    if (image.Empty()) return nullptr;
    // The values are copied once per picture, but the origin below is set on every call, since it
    // depends on m_origin as well.
    if (m_picture.Width == 0) {
        m_picture.Width = image.Columns, m_picture.Height = image.Rows;
        m_picture.Values.resize(image.Values.size());
        for (int row = 0; row < image.Rows; ++row) {
            const auto from = image.Values.begin() + std::ptrdiff_t(row) * image.Columns;
            // Row 0, the lowest, goes to the end of the copy.
            std::copy_n(from, image.Columns, m_picture.Values.end() - std::ptrdiff_t(row + 1) * image.Columns);
        }
    }
    const PanoramaPoint origin = Convert3D_CPR(m_origin);
    m_picture.OriginX = -origin.v[0];
    // The top row's place relative to the origin, downwards: with 100 rows and the origin in row
    // 30 it is -69.
    m_picture.OriginY = origin.v[2] - (image.Rows - 1);
    return &m_picture;
}

void xViewWidgetCPR::Convert3D_2D(const VolumePoint& world, double& x, double& y) {
    const PanoramaPoint p = Convert3D_CPR(world);
    x = p.v[0];
    y = Rows() - 1 - p.v[2];
}
