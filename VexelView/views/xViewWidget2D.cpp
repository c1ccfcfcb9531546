/*
 * Shows one plane through the volume, as a thin slice or as a slab that is averaged, projected or
 * turned into a radiograph. The plane, the filter and the window are kept here as plain state, and
 * several setters just store them, so their caller has to call Render. Render first puts the
 * camera in front of the plane; BeforeFrame then reads the pixel positions through that camera,
 * has Frame express them in voxel steps and hands the result to the picture. UpdateSliceData uses
 * Frame as well, but samples the plane on a grid of its own that doesn't depend on the camera.
 */
#include "VexelView/views/xViewWidget2D.h"

#include <vtkCamera.h>
#include <vtkCommand.h>
#include <vtkPlane.h>
#include <vtkPropCollection.h>
#include <vtkRenderer.h>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/views/SlicePicture.h"
#include "VexelView/views/ViewAnnotations.h"
#include "VexelView/views/ViewHost.h"
#include "VexelView/views/ViewLetters.h"
#include "foundation/settings/xIni.h"

using namespace views;

xViewWidget2D::xViewWidget2D(QWidget* parent, TImageType type, TRawData* volume, ViewHost& host)
    : xViewWidgetBase(parent, type, volume, host),
      m_vtkPlane(vtkSmartPointer<vtkPlane>::New()),
      m_picture(std::make_unique<SlicePicture>()),
      m_annotations(std::make_unique<ViewAnnotations>(*this)) {
    SetBackgroundColor(Qt::black, Qt::black);
    // The picture is drawn at the renderer's start event, beneath the props. Clearing the colour
    // buffer after that would wipe it out.
    GetRenderer()->PreserveColorBufferOn();
    GetRenderer()->AddObserver(vtkCommand::StartEvent, this, &xViewWidget2D::DrawPicture);
    // Ends in Render, which returns at once because the widget isn't visible yet, so it doesn't
    // matter that the plane is set up a line later.
    xViewWidget2D::ResetSource();
    xViewWidget2D::ResetPlane();
    if (!volume) return;
    connect(volume, &TRawData::ImageChanged, this, [this] { ResetSource(); });
    connect(volume, &TRawData::VoxelsChanged, this, [this] { ResetSource(); });
}

xViewWidget2D::~xViewWidget2D() {
    // Called here, while the members of this class still exist.
    OnDestroy();
}

vtkPlane* xViewWidget2D::GetPlane() const {
    return m_vtkPlane;
}

// The plane.

void xViewWidget2D::PlaneChanged() {
    // The code here reads m_plane; the VTK plane is a copy for those who call GetPlane. Each
    // change of m_plane has to be followed by this call, or the copy goes stale.
    m_vtkPlane->SetOrigin(m_plane.Origin.v);
    m_vtkPlane->SetNormal(m_plane.Normal.v);
}

void xViewWidget2D::ResetPlane() {
    VolumePoint centre;
    if (Volume()) {
        const auto dims = Volume()->Get3DDims();
        const VolumePoint corner = Volume()->ConvertRaw_3D({{1, 1, 1}});
        // Midway between the first and the last voxel rather than half the extent: with an extent
        // of 100 and a corner at 0.5 it is 49.75, halfway from 0 to 99.5. Without a volume the
        // centre stays at the origin.
        for (int a = 0; a < 3; ++a) centre.v[a] = (dims[a] - corner.v[a]) / 2;
    }
    m_plane = ViewPlane::Standard(GetImageType(), centre);
    PlaneChanged();
}

void xViewWidget2D::InvalidatePicture() {
    m_picture->Invalidate();
    // UpdateSliceData makes frames at least 1 wide, so a width of 0 matches none of them and
    // forces new samples. That is needed because a frame describes where samples lie, not what the
    // voxels hold.
    m_sliceFrame.Width = 0;
}

void xViewWidget2D::ResetSource() {
    InvalidatePicture();
    // Takes the volume's window again, in place of what SetScalarRange had set.
    if (Volume()) m_window.Width = Volume()->WindowWidth, m_window.Level = Volume()->WindowLevel;
    Render(0);
}

void xViewWidget2D::SetWidgetOrigin(const VolumePoint& origin) {
    m_plane.Origin = origin;
    PlaneChanged();
}

void xViewWidget2D::SetWidgetPosition3D(const ViewPlane& plane) {
    m_plane = plane;
    PlaneChanged();
}

void xViewWidget2D::RotateWidget(double angle, const VolumeVector& axis) {
    // A scout isn't turned by this call; RotateWidgetData turns the plane in any mode.
    if (GetFilterMode() != TFilterMode::SCT) RotateWidgetData(angle, axis);
}

void xViewWidget2D::RotateWidgetData(double angle, const VolumeVector& axis) {
    m_plane.Rotate(angle, axis);
    PlaneChanged();
}

// The slab.

double xViewWidget2D::GetScoutThickness() const {
    return Volume() ? Depth(Volume()->Get3DDims(), m_plane.Normal) : 0;
}

double xViewWidget2D::GetFilterThickness() const {
    if (GetFilterMode() != TFilterMode::MPR) return m_thickness;
    // A thin slice has an m_thickness of 0, so it reports one voxel step along the normal instead.
    return Volume() ? Volume()->GetDirectionSpacing(m_plane.Normal).units : 1;
}

void xViewWidget2D::SetFilterMode(TFilterMode mode, double thickness) {
    m_filterMode = mode;
    const double depth = GetScoutThickness();
    // A scout always spans the volume, a radiograph does so once its thickness reaches the depth,
    // with 1e-6 allowed for rounding. Other slabs keep the thickness they were given, even beyond
    // the depth.
    m_whole = mode == TFilterMode::SCT || (IsRadiograph(mode) && thickness > depth - 1e-6);
    m_thickness = m_whole ? depth : mode == TFilterMode::MPR ? 0 : thickness;
}

void xViewWidget2D::SetThickness(double thickness) {
    if (!Volume()) return;
    const double step = Volume()->GetDirectionSpacing(m_plane.Normal).units;
    // Under two voxel steps a slab turns into a thin slice: with a step of 0.5, a thickness of 0.8
    // gives MPR. Coming from MPR, 3 gives RAY, since a thin slice has no slab mode to keep.
    if (thickness < 2 * step) {
        SetFilterMode(TFilterMode::MPR, 0);
    } else if (m_filterMode == TFilterMode::MPR) {
        SetFilterMode(TFilterMode::RAY, thickness);
    } else if (m_filterMode == TFilterMode::SCT && thickness < 2 * GetScoutThickness() - step) {
        SetFilterMode(TFilterMode::MIP, thickness);
    } else {
        SetFilterMode(m_filterMode, thickness);
    }
}

void xViewWidget2D::GetSpacingAndTotalThick_mm(double& spacing, double& total) const {
    spacing = total = 0;
    if (!Volume()) return;
    spacing = Volume()->ConvertScalar3D_mm(Volume()->GetDirectionSpacing(m_plane.Normal)).mm;
    total = Volume()->ConvertScalar3D_mm({GetScoutThickness()}).mm;
}

// Window and level.

void xViewWidget2D::GetScalarRange(double& window, double& level) const {
    window = m_window.Width, level = m_window.Level;
}

void xViewWidget2D::SetScalarRange(double window, double level) {
    m_window.Width = window, m_window.Level = level;
}

void xViewWidget2D::ShiftWindowLW(double window, double level) {
    // Both ends move outwards by window and together by level, so the width changes by twice
    // window. From width 400 and level 100, a shift of (10, 5) gives the ends -105 and 315, that
    // is width 420 and level 105. When the ends would cross, low is held at high and the width
    // becomes 1.
    const double high = m_window.Level + m_window.Width / 2 + window + level;
    const double low = std::min(high, m_window.Level - m_window.Width / 2 - window + level);
    SetScalarRange(high > low ? high - low : 1, (low + high) / 2);
}

// The lower bound is ignored: the tint starts at upper, and setting it also switches the tint on.
void xViewWidget2D::UpdateThresholdLUT(int, int upper) {
    m_window.Above = upper;
    ShowThresholdLUT(true);
}

void xViewWidget2D::ShowThresholdLUT(bool on) {
    m_window.Tint = on;
    Render(0);
}

// Camera and picture.

void xViewWidget2D::UpdateCamera() {
    const VolumeVector towards = TowardsEye(m_plane);
    MoveCamera([&](vtkCamera& camera) {
        // Projecting the old focal point onto the plane keeps the user's pan while the plane moves
        // or turns.
        const VolumePoint focal = m_plane.Project(VolumePoint::From(camera.GetFocalPoint()));
        // Twice the diagonal puts the eye outside the volume, and the clipping range below reaches
        // as far again behind the focal point.
        const double distance = Volume() ? 2 * Length(VolumeVector::From(Volume()->Get3DDims().data())) : 1000;
        camera.SetFocalPoint(focal.v);
        camera.SetPosition((focal + towards * distance).v);
        // ViewUp of the plane runs down the screen, so the camera takes its opposite.
        camera.SetViewUp((-m_plane.ViewUp).v);
        camera.SetClippingRange(1, 2 * distance);
    });
}

void xViewWidget2D::PanToPosition3D(const VolumePoint* point) {
    // Null stands for the origin of the plane.
    xViewWidgetBase::PanToPosition3D(point ? point : &m_plane.Origin);
}

void xViewWidget2D::SetZoomToFitTarget() {
    if (!Volume()) return;
    const auto dims = Volume()->Get3DDims();
    double across = dims[0], down = dims[1];
    switch (GetImageType()) {
        case TImageType::Coronal:
            down = dims[2];
            break;
        case TImageType::Sagittal:
            across = dims[1], down = dims[2];
            break;
        case TImageType::CrossSection:
        case TImageType::Tangent: {
            const double mm = ReadFloatSetting({}, "CrossSectionSize", 50);
            across = down = Volume()->ConvertScalar_mm_3D({mm}).units;
            break;
        }
        default:
            break;
    }
    // The parallel scale is half the visible height, so the width has to be brought to a height
    // first. For 200 across and 100 down in a view of 800 by 600, 200 / 1.333 = 150 exceeds 100
    // and the scale becomes 75, which shows 200 by 150.
    const double aspect = double(std::max(1, width())) / std::max(1, height());
    MoveCamera([&](vtkCamera& camera) { camera.SetParallelScale(std::max(across / aspect, down) / 2); });
    PanToPosition3D(nullptr);
    UpdateCamera();
}

void xViewWidget2D::Render(int full) {
    // A hidden view does no work, and its camera stays behind the plane until the first Render
    // after it is shown.
    if (!isVisible()) return;
    UpdateCamera();
    xViewWidgetBase::Render(full);
}

VoxelGrid xViewWidget2D::Grid() const {
    if (!Volume()) return {};
    // Points into the volume's own array without copying it, so a grid must not be kept once that
    // array changes. Callers test Voxels to learn whether there is a volume.
    return {Volume()->GetMainImageArray().data(), Volume()->GetRawDims()};
}

VoxelPoint xViewWidget2D::ToGrid(const VolumePoint& point) const {
    // Needs a volume, and so does Frame, which builds on it.
    return Volume()->Convert3D_Raw(point);
}

SliceFrame xViewWidget2D::Frame(const VolumePoint& corner, const VolumeVector& right, const VolumeVector& up, int width,
                                int height) const {
    // A direction is converted as the difference of two points, so an offset between the two
    // coordinate systems drops out. The corner below is a position and is converted directly.
    const auto step = [&](const VolumeVector& d) {
        const VoxelPoint a = ToGrid({}), b = ToGrid(VolumePoint{} + d);
        return std::array{b.v[0] - a.v[0], b.v[1] - a.v[1], b.v[2] - a.v[2]};
    };
    SliceFrame frame;
    frame.Width = width, frame.Height = height;
    frame.Right = step(right), frame.Up = step(up);
    VolumePoint start = corner;
    // A thin slice, a slab without thickness or a volume of a single layer keeps the frame's
    // default of no slab.
    if (m_filterMode != TFilterMode::MPR && m_thickness > 0 && Grid().Dims[2] > 1) {
        // One sample a voxel step keeps every voxel of the slab in sight.
        const double voxel = Volume()->GetDirectionSpacing(m_plane.Normal).units;
        // Rounding up makes the step at most one voxel: a thickness of 10.2 with voxels of 0.5
        // gives 21 + 1 = 22 samples, 10.2 / 21 = 0.486 apart. At least 2 are needed, since the
        // step is divided by one less.
        frame.Samples = std::max(2, int(std::ceil(m_thickness / voxel)) + 1);
        frame.Through = step(m_plane.Normal * (m_thickness / (frame.Samples - 1)));
        // The whole depth is the same wherever the plane lies.
        if (m_whole) {
            double enter[3], leave[3];
            // Sampling starts where the line through the corner along the normal enters the
            // volume.
            planner::GetEdgePoints(m_plane.Normal, corner, Volume()->Get3DDims().data(), enter, leave);
            start = VolumePoint::From(enter);
        } else {
            // An ordinary slab has the plane in its middle, half its thickness on either side.
            start = corner - m_plane.Normal * (m_thickness / 2);
        }
        frame.Kind = m_filterMode == TFilterMode::RAY   ? SliceFrame::Slab::Mean
                     : m_filterMode == TFilterMode::MIN ? SliceFrame::Slab::Minimum
                     : IsRadiograph(m_filterMode)       ? SliceFrame::Slab::Radiograph
                                                        : SliceFrame::Slab::Maximum;
        // Bone alone, or the soft tissue around it too.
        const bool bones = m_filterMode == TFilterMode::TMP1;
        frame.Clear = bones ? 150 : -700, frame.Dense = bones ? 600 : -200;
    }
    const VoxelPoint first = ToGrid(start);
    frame.Corner = {first.v[0], first.v[1], first.v[2]};
    return frame;
}

void xViewWidget2D::BeforeFrame() {
    const QSize size = DisplaySize();
    if (Grid().Voxels) {
        // Pixels are sampled at their centres.
        const VolumePoint corner = DisplayToScene(0.5, 0.5);
        // The step is measured across the whole view and divided by its pixels, so the half-pixel
        // offsets cancel and rounding hardly counts.
        const VolumeVector right = (DisplayToScene(size.width() + 0.5, 0.5) - corner) * (1.0 / size.width());
        const VolumeVector up = (DisplayToScene(0.5, size.height() + 0.5) - corner) * (1.0 / size.height());
        m_picture->Update(Grid(), Frame(corner, right, up, size.width(), size.height()), m_window);
    }
    // Pictures of a stack, and views without a volume, have no position or scale to show.
    // PositionText relies on this return, as it uses the volume unchecked.
    if (IsStackImage() || !Volume()) {
        m_annotations->Hide();
        return;
    }
    // The view's height covers twice the parallel scale: a scale of 75 over 600 pixels is 0.25
    // units a pixel. If that were 0.1 mm, there would be 10 pixels to the millimetre.
    const double pixel = 2 * GetCamera()->GetParallelScale() / std::max(1, size.height());
    const double pixelsPerMm = 1 / Volume()->ConvertScalar3D_mm({pixel}).mm;
    const bool panorama = GetImageType() == TImageType::CPR;
    // The panorama passes 0 for the scale here and gives it to the ruler instead.
    m_annotations->Update(GetOrientationLabels(), PositionText(), panorama ? 0 : pixelsPerMm);
    // Its columns follow each other along the curve.
    if (panorama)
        m_annotations->ShowRuler(SceneToDisplay({}).v[0], Volume()->ConvertScalar3D_mm({double(Grid().Dims[0] - 1)}).mm,
                                 pixelsPerMm);
}

bool xViewWidget2D::HasScene() const {
    for (vtkRenderer* const renderer : {GetRenderer(), GetOverlayRenderer()}) {
        vtkPropCollection* const props = renderer->GetViewProps();
        // With an iterator of its own, the loop doesn't disturb another walk through the same
        // collection.
        vtkCollectionSimpleIterator it;
        props->InitTraversal(it);
        while (vtkProp* const prop = props->GetNextProp(it)) {
            if (prop->GetVisibility()) return true;
        }
    }
    return false;
}

bool xViewWidget2D::PaintFrame(QImage& frame) {
    return Grid().Voxels && m_picture->Paint(frame);
}

void xViewWidget2D::DrawPicture() {
    if (Grid().Voxels) m_picture->Draw(renderWindow());
}

QString xViewWidget2D::PositionText() const {
    double enter[3], leave[3];
    planner::GetEdgePoints(m_plane.Normal, m_plane.Origin, Volume()->Get3DDims().data(), enter, leave);
    // Measured along the normal from where it enters the volume, so the position starts at 0 on
    // that side whichever way the plane is turned.
    const double depth = Dot(m_plane.Origin - VolumePoint::From(enter), m_plane.Normal);
    // Indexed by the value of TImageType, so the entries must keep its order and a new type needs
    // one too. Where the name is empty, trimmed() removes the blanks before the number.
    const QString names[] = {tr("Axial"), tr("Coronal"), tr("Sagittal"), {}, {}, tr("Cross-section"), tr("Tangent"), {},
                             {}};
    const QString name = names[static_cast<int>(GetImageType())];
    QString text =
        QStringLiteral("%1  %2 mm").arg(name).arg(Volume()->ConvertScalar3D_mm({depth}).mm, 0, 'f', 1).trimmed();
    switch (m_filterMode) {
        case TFilterMode::MPR:
            break;
        case TFilterMode::SCT:
            return tr("Scout");
        case TFilterMode::TMP1:
        case TFilterMode::TMP2:
        case TFilterMode::TMP3:
        case TFilterMode::TMP4:
            // Like the scout, a radiograph of the whole depth has no position to state. A thinner
            // one falls through and gets its mode and thickness.
            if (m_whole) return tr("X-ray");
            [[fallthrough]];
        default:
            text += QStringLiteral("  %1 %2 mm")
                        .arg(GetStringFromFilterMode(m_filterMode))
                        .arg(Volume()->ConvertScalar3D_mm({m_thickness}).mm, 0, 'f', 1);
    }
    return text;
}

// The result points to a member that the next call may overwrite; it is null without a volume.
const xViewWidgetBase::SliceData* xViewWidget2D::UpdateSliceData() {
    if (!Volume()) return nullptr;
    // The part of the plane that lies in the volume, seen from the plane's origin.
    double low[2] = {1e99, 1e99}, high[2] = {-1e99, -1e99};
    const auto dims = Volume()->GetRawDims();
    for (int corner = 0; corner < 8; ++corner) {
        // The three bits of the counter choose the first or last voxel on each axis: corner 5 is
        // the last in x, the first in y and the last in z.
        const VoxelPoint voxel{
            {corner & 1 ? dims[0] - 1.0 : 0, corner & 2 ? dims[1] - 1.0 : 0, corner & 4 ? dims[2] - 1.0 : 0}};
        const VolumeVector d = Volume()->ConvertRaw_3D(voxel) - m_plane.Origin;
        const double at[2] = {Dot(d, m_plane.Tangent), Dot(d, m_plane.ViewUp)};
        for (int a = 0; a < 2; ++a) low[a] = std::min(low[a], at[a]), high[a] = std::max(high[a], at[a]);
    }
    // One sample per volume unit and one more for the far end: from -50 to 50 makes 101. The 1e-6
    // keeps a span of 99.9999999 from losing a sample to truncation.
    const int width = int(high[0] - low[0] + 1e-6) + 1, height = int(high[1] - low[1] + 1e-6) + 1;
    const VolumePoint corner = m_plane.Origin + m_plane.Tangent * low[0] + m_plane.ViewUp * low[1];
    const SliceFrame frame = Frame(corner, m_plane.Tangent, m_plane.ViewUp, width, height);
    // Sampling is the costly part, so an unchanged frame returns the values from last time.
    if (frame != m_sliceFrame) {
        SampleSlice(Grid(), frame, m_slice.Values);
        const short air = short(Volume()->ScalarRange()[0]);
        // Samples beyond the volume carry a marker value, which readers of the slice would take
        // for a measurement; they get the low end of the scalar range instead.
        std::replace(m_slice.Values.begin(), m_slice.Values.end(), OutsideVolume, air);
        m_slice.Width = width, m_slice.Height = height;
        m_slice.OriginX = low[0], m_slice.OriginY = low[1];
        m_sliceFrame = frame;
    }
    return &m_slice;
}

QString xViewWidget2D::GetOrientationLabels() const {
    return ViewLetters(m_plane, GetImageType(), Host());
}

// The project.

void xViewWidget2D::SaveFilterToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    document.SetData(prefix + "MODE", static_cast<int>(m_filterMode));
    // For a thin slice this saves the voxel step. Loading does no harm to it, since SetFilterMode
    // sets the thickness to 0 in that mode.
    document.SetData(prefix + "THICKNESS", GetFilterThickness());
    document.SetData(prefix + "WINDOW_WIDTH", m_window.Width);
    document.SetData(prefix + "WINDOW_LEVEL", m_window.Level);
}

void xViewWidget2D::LoadFilterFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    int mode = 0;
    double thickness = 0, window = 0, level = 0;
    // Mode and thickness count as a pair, and so do width and level: if either half can't be read,
    // the present setting stays. SetFilterMode compares the thickness with the depth along the
    // current normal, so a saved plane has to be restored before this call.
    if (document.GetData(prefix + "MODE", mode) >= 0 && document.GetData(prefix + "THICKNESS", thickness) >= 0) {
        SetFilterMode(static_cast<TFilterMode>(mode), thickness);
    }
    if (document.GetData(prefix + "WINDOW_WIDTH", window) >= 0 &&
        document.GetData(prefix + "WINDOW_LEVEL", level) >= 0) {
        SetScalarRange(window, level);
    }
}
