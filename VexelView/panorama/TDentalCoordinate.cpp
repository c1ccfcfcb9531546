/*
 * Ties the views of a panoramic layout to the curve: it finds their windows, works out which view
 * cuts which and where that line shows, and turns the cross-sections. LayoutChanged fills the
 * window pointers that the other methods go by, so it has to run again after a change of layout.
 * Curve() decides whether there is a usable curve. Rotation that doesn't start on the panorama
 * goes to the base class, while the panorama's own rotation changes m_crossAngle.
 */
#include "VexelView/panorama/TDentalCoordinate.h"

#include <cmath>
#include <numbers>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCrossSectionFunction.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "foundation/widgets/TButton.h"

using namespace views;

TDentalCoordinate::TDentalCoordinate(PlannerHost& host) : TCoordinateSystem(host) {
    SetType(_DENTAL_COORDINATE_OBJECT);
    // The path asks for the curve at each call instead of keeping a pointer, so it follows a
    // change of the current curve and gets null when there is none.
    m_path = std::make_shared<TCrossSectionFunction>([this]() -> const TCurveSource* {
        const TCPRCurve* const curve = Curve();
        return curve ? curve->GetSpline() : nullptr;
    });
}

TDentalCoordinate::~TDentalCoordinate() {
    // The panorama may have deleted its buttons already; the QPointer is null then, and deleting
    // null does nothing.
    for (const auto& button : StepButtons()) delete button;
    // Windows may outlive the control, and the path asks it for the curve.
    for (IxPresenterWindow* const window : Owners()) {
        if (auto* const sections = dynamic_cast<TPresenterWindow2D*>(window)) {
            sections->SetCrossSectionFunction(nullptr);
        }
    }
}

// Null unless the curve has at least two set points and two samples, so callers may ask the result
// for frames without checking for an empty curve.
TCPRCurve* TDentalCoordinate::Curve() const {
    auto* const curve = qobject_cast<TCPRCurve*>(Host().GetCurrentCPR());
    return curve && curve->GetPointCount() > 1 && curve->GetSplinePointCount() > 1 ? curve : nullptr;
}

xViewWidgetCPR* TDentalCoordinate::Panorama() const {
    return m_cpr.get();
}

// The second type stands in where the layout lacks the first, as the coronal window does for the
// cross-section.
static IxPresenterWindow* WindowOf(const PlannerHost& host, TImageType type, TImageType otherwise) {
    IxPresenterWindow* const window = host.FindPresenterWindow(type, true);
    return window ? window : host.FindPresenterWindow(otherwise, true);
}

void TDentalCoordinate::LayoutChanged() {
    TCoordinateSystem::LayoutChanged();
    SetDesktopType(Host().GetDesktopView());
    m_axial = Host().FindPresenterWindow(TImageType::Axial, true);
    m_cross = WindowOf(Host(), TImageType::CrossSection, TImageType::Coronal);
    m_tangent = WindowOf(Host(), TImageType::Tangent, TImageType::Sagittal);
    const IxPresenterWindow* const panorama = Host().FindPresenterWindow(TImageType::CPR, true);
    // Without a panorama window m_cpr keeps its earlier view, unlike the three pointers above,
    // which are set anew each time.
    if (panorama) m_cpr = dynamic_cast<xViewWidgetCPR*>(panorama->GetMainWidgetVTK());
    IsEnabled() ? InitCPRButtons() : HideCPRStepButtons();
}

// What the views draw.

bool TDentalCoordinate::IsVisibleOnSender(const IxPlannerView* view) const {
    return view && IsEnabled() && !Is3DLike(view->GetImageType());
}

// Gives the view whose plane appears as line n in `view`, or null when its window is absent or
// hidden. An index from 0 on picks one view of a grid of cross-sections; -1 means the main one.
IxPlannerView* TDentalCoordinate::GetAxis(const IxPlannerView* view, int n, THotSpotType spot, int index) const {
    const auto shown = [](const WindowPtr& window) {
        return window && window->IsShown() ? window->GetMainWidgetVTK() : nullptr;
    };
    IxPlannerView* cross = shown(m_cross);
    if (cross && index >= 0 && m_cross->GetCrossSectionCount() > 1) cross = m_cross->GetWidgetVTK(index);
    switch (view->GetImageType()) {
        case TImageType::CPR:
            return n == 2 && spot == _AXIS_HOTSPOT ? shown(m_axial) : cross;
        case TImageType::Axial:
            return n == 2 ? shown(m_tangent) : cross;
        case TImageType::CrossSection:
        case TImageType::Tangent:
            return n == 1 && (spot == _AXIS_HOTSPOT || spot == _SLICE_HOTSPOT) ? shown(m_axial) : nullptr;
        default:
            return TCoordinateSystem::GetAxis(view, n, spot, -1);
    }
}

std::optional<HotSpot> TDentalCoordinate::GetHotSpot(const IxPlannerView* view, THotSpotType spot, int n,
                                                     int index) const {
    const auto* const panorama = dynamic_cast<const xViewWidgetCPR*>(view);
    if (!panorama) return TCoordinateSystem::GetHotSpot(view, spot, n, index);
    const IxPlannerView* const axis = GetAxis(view, n, spot, index);
    const bool level = n == 2 && spot == _AXIS_HOTSPOT;  // the line of the axial view, which doesn't turn
    if (!Curve() || !axis || spot == _THICKNESS_HOTSPOT || spot == _CENTER_HOTSPOT) return std::nullopt;
    if (n == 2 && !level && spot != _CROSS_SECTION_HOTSPOT) return std::nullopt;
    // A plane crosses the panorama in a straight line, seen from the column where it does.
    const VolumePoint origin = level ? panorama->GetWidgetOrigin() : axis->GetWidgetOrigin();
    const int column = panorama->GetReslicer().FindNearestPoint(origin);
    // Perpendicular to both normals, this direction lies in the other view's plane and also in the
    // panorama's surface at that column.
    const VolumeVector along =
        Cross(axis->GetWidgetNormal(), panorama->GetReslicer().GetCrossImageVectors(column).Normal);
    // Both ends are converted with the same column; with a column of their own they would follow
    // the bend of the arch.
    const auto display = [&](const VolumePoint& p) {
        return panorama->CPRToDisplay(panorama->Convert3D_CPR(p, column));
    };
    HotSpot place;
    const QSize size = panorama->DisplaySize();
    const QRectF inside(0, 0, size.width() - 1, size.height() - 1);
    const DisplayPoint from = display(origin + along * 100), to = display(origin - along * 100);
    if (!planner::Line_Rect_Intersect(from, to, inside, place.First, place.Second)) return std::nullopt;
    const double length = planner::Distance2D(place.First, place.Second);
    // Parallel normals make `along` zero, so both ends fall on one place and there is no line to
    // show.
    if (length < 1e-6) return std::nullopt;
    if (spot == _ROTATE_HOTSPOT) planner::ResizeLine2D(place.First, place.Second, length - 90, 0);
    return place;
}

// A negative index means the column where the cross-section stands. Without a curve `frame` is
// left untouched.
bool TDentalCoordinate::GetCurveDirections(CurveFrame& frame, int index) const {
    const TCPRCurve* const curve = Curve();
    if (!curve) return false;
    frame = curve->GetSpline()->GetCrossImageVectors(index < 0 ? curve->GetCurveOrigin() : index);
    return true;
}

double TDentalCoordinate::GetCurveOffset() const {
    const auto* const curve = qobject_cast<TCPRCurve*>(Host().GetCurrentCPR());
    return curve ? curve->GetOffset() : 0;
}

// Turning.

static constexpr double Pi = std::numbers::pi;

void TDentalCoordinate::RotateCoord(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender) {
    const auto* const panorama = dynamic_cast<xViewWidgetCPR*>(sender);
    if (!panorama) {
        TCoordinateSystem::RotateCoord(from, to, sender);
    } else if (GetLayoutType() != _CPR_CUSTOM_LAYOUT) {
        const PanoramaPoint centre = panorama->Convert3D_CPR(panorama->GetWidgetOrigin());
        const PanoramaPoint p = panorama->Convert3D_CPR(to);
        // The angle is measured from the third axis: a point 10 below the centre gives 0, and one
        // 10 below and 10 towards lower columns gives 45 degrees.
        RotateSender(std::atan2(centre.v[0] - p.v[0], centre.v[2] - p.v[2]), sender);
    }
}

// On the panorama the angle is folded into a quarter turn to either side: 120 degrees becomes -60,
// and -100 becomes 80.
void TDentalCoordinate::RotateSender(double angle, IxPlannerView* sender) {
    // The null test matters: a null sender would otherwise equal an absent panorama.
    if (!Panorama() || sender != Panorama()) {
        TCoordinateSystem::RotateSender(angle, sender);
        return;
    }
    // A line has no ends: half a turn changes nothing.
    m_crossAngle = std::abs(angle) > Pi / 2 ? angle - std::copysign(Pi, angle) : angle;
    if (ViewOf(m_cross)) PlaceCrossSections(ViewOf(m_cross)->GetWidgetOrigin());
    if (IxPresenterWindow* const window = Host().FindPresenterWindow(TImageType::View3D, false)) window->UpdateScout();
}

int TDentalCoordinate::CheckCrossAngle(int jaw, double angle, int index) const {
    CurveFrame frame;
    GetCurveDirections(frame, index);
    const int side = planner::GetBLOrientation(frame.Point, frame.Normal, frame.Binormal, frame.Tangent);
    // The sign depends on the angle's own sign, so angle times result is never positive here and
    // never negative in the next case: both 10 and -10 become -10 here. A jaw of 0 reaches neither
    // case and keeps the angle as it is.
    if (jaw * side == 1) return angle > 0 ? -1 : 1;
    if (jaw * side == -1) return angle < 0 ? -1 : 1;
    return 1;
}

// Only stores the angle; the views aren't placed or drawn here. Without a curve the jaw counts as
// 0, so the angle is kept as given.
void TDentalCoordinate::RotateCPRSender(double angle) {
    const auto* const curve = qobject_cast<TCPRCurve*>(Host().GetCurrentCPR());
    m_crossAngle = angle * CheckCrossAngle(curve ? curve->GetMaxilla_0_Mandibla() : 0, angle);
}

void TDentalCoordinate::RotateAroundCross(double angle) {
    const double limited = std::clamp(angle, -Pi / 4, Pi / 4);
    if (limited == m_crossAngle) return;
    m_crossAngle = limited;
    if (const TCPRCurve* const curve = Curve()) {
        // The centre stays in its column; setting it again applies the new tilt. Without a curve
        // the angle is just remembered.
        SetCPRCenter(curve->GetCurveOrigin());
        DrawOwnerImages(0);
    }
}

void TDentalCoordinate::RotateAroundViewUp(double angle) {
    if (angle == GetViewUpRotation()) return;
    ResetViewUpRotation(angle);
    if (!Curve() || !Panorama()) return;
    SetCenter(Panorama()->GetWidgetOrigin(), Panorama());
    DrawOwnerImages(0);
}
