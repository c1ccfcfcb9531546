/*
 * Keeps the slice views on a common origin and reports their planes. The windows hold the
 * position, so Reset writes planes to the owners and the getters read them back from a window's
 * main view; only the view-up angle, the display mode and the timer live here. The owners must
 * have been collected by LayoutChanged before a reset or a query can reach them. Several methods
 * behave differently while a panoramic curve is being drawn, when the axial plane leads.
 */
#include "VexelView/scene/TCoordinateSystem.h"

#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "foundation/settings/xIni.h"

TCoordinateSystem::TCoordinateSystem(PlannerHost& host)
    : TControl3D(host),
      DisplayMode(Display(ReadIntegerSetting("coordinateSystem", "displayMode", int(Display::Shown)))) {
    SetType(_COORDINATE_SYSTEM_OBJECT);
    SetEnabled(false);
    // A single-shot timer that is started again while running begins its 500 ms anew, so a quick
    // series of starts leads to one HighResTimeOut after the last.
    m_highResTimer.setSingleShot(true);
    m_highResTimer.setInterval(500);
    connect(&m_highResTimer, &QTimer::timeout, this, &TCoordinateSystem::HighResTimeOut);
}

bool TCoordinateSystem::IsVisible(const IxPlannerView* view) const {
    return DisplayMode != Display::Hidden && TControl3D::IsVisible(view);
}

// The desktop view is asked first, and a listed one shows the cross whatever the layout. Only for
// the others does the layout decide, with ownership needed in the TMJ layout.
bool TCoordinateSystem::IsVisibleOnSender(const IxPlannerView* view) const {
    if (!view || !IsEnabled()) return false;
    const TImageType image = view->GetImageType();
    if (image == TImageType::View3D || image == TImageType::Preview3D || image == TImageType::STLSurface) return false;
    switch (Host().GetDesktopView()) {
        case _MPR_VIEW:
        case _MPR_3D_VIEW:
        case _MPR_3D_COMPACT_VIEW:
        case _AXIAL_FULLSCREEN_VIEW:
        case _CORONAL_FULLSCREEN_VIEW:
        case _SAGITTAL_FULLSCREEN_VIEW:
        case _CROSS_FULLSCREEN_VIEW:
        case _DRAW_CPR_VIEW:
            return true;
        default:
            break;
    }
    switch (Host().GetLayoutType()) {
        case _3D_LAYOUT:
        case _MPR_LAYOUT:
        case _CEPHALOMETRY_LAYOUT:
        case _WIZARD_STL_REGISTRATION:
        case _WIZARD_TRELANT_IMPLANT_POSITIONS:
            return true;
        case _TMJ_LAYOUT:
            return IsOwner(view->GetPresenterWindow());
        default:
            return false;
    }
}

void TCoordinateSystem::UpdateStatusInfo(Object3DMode mode) {
    Host().ShowInfo(mode == _MOVE_MODE     ? "OBJECT_MOVE"
                    : mode == _SLICE_MODE  ? tr("Drag to Change the Slice")
                    : mode == _ROTATE_MODE ? tr("Drag to Rotate MPR planes")
                                           : "HU Value");
}

IxPlannerView* TCoordinateSystem::GetAxis(const IxPlannerView* view, int n, THotSpotType spot, int index) const {
    if (!IsDrawingCPR()) return TControl3D::GetAxis(view, n, spot, index);
    // While a curve is drawn only the axial plane shows, and only on the upright slices.
    const bool upright = view->GetImageType() == TImageType::Coronal || view->GetImageType() == TImageType::Sagittal;
    const bool line = spot == _ROTATE_HOTSPOT || spot == _SLICE_HOTSPOT || spot == _AXIS_HOTSPOT;
    const auto owners = Owners();
    // LayoutChanged adds the axial window before the others, so the first owner stands for the
    // axial plane here.
    return upright && line && !owners.isEmpty() ? owners.first()->GetMainWidgetVTK() : nullptr;
}

// The middle is half of each extent: a volume of 160 x 160 x 100 gives (80, 80, 50).
VolumePoint TCoordinateSystem::GetDefaultOrigin() const {
    const TRawData* volume = Host().Volume();
    if (!volume) return {};
    const auto extent = volume->Get3DDims();
    return {{extent[0] / 2, extent[1] / 2, extent[2] / 2}};
}

// In each set the tangent is the cross product of view-up and normal. For the coronal plane, (0,
// 0, -1) x (0, 1, 0) = (1, 0, 0). Keep this when changing a vector, or the picture is mirrored.
// Types not named here get the axial plane.
DefaultVectors TCoordinateSystem::GetDefaultVectors(TImageType type) const {
    if (type == TImageType::Coronal || type == TImageType::CrossSection) {
        return {{{0, 1, 0}}, {{0, 0, -1}}, {{1, 0, 0}}};
    }
    if (type == TImageType::Sagittal) {
        // The sign turns normal and tangent together, so the view looks from the opposite side and
        // the cross product rule still holds.
        const double side = ReadIntegerSetting("MainSettings", "IsVesselAnalysis", 0) == 1 ? -1 : 1;
        return {{{side, 0, 0}}, {{0, 0, -1}}, {{0, -side, 0}}};
    }
    return {{{0, 0, 1}}, {{0, 1, 0}}, {{1, 0, 0}}};
}

static bool ShowsCross(TDesktopView desktop, TLayoutType layout) {
    switch (layout) {
        case _3D_LAYOUT:
        case _MPR_LAYOUT:
        case _CPR_DENTAL_LAYOUT:
        case _CPR_CUSTOM_LAYOUT:
        case _TMJ_LAYOUT:
        case _CEPHALOMETRY_LAYOUT:
        case _WIZARD_DRAW_CPR_LAYOUT:
        case _WIZARD_STL_REGISTRATION:
        case _WIZARD_TRELANT_IMPLANT_POSITIONS:
            return true;
        default:
            break;
    }
    // The range test relies on the order in which TDesktopView declares its values; a view
    // inserted between the two ends is included without further change.
    return (desktop >= _MPR_VIEW && desktop <= _CROSS_FULLSCREEN_VIEW && desktop != _CPR_FULLSCREEN_VIEW) ||
           desktop == _DRAW_AIRWAYS;
}

// Places the slice planes first, then the cameras of the 3-D views. Planes are written only where
// ShowsCross agrees, while the cameras do not depend on it.
void TCoordinateSystem::Reset(int full) {
    const TLayoutType layout = Host().GetLayoutType();
    const TDesktopView desktop = Host().GetDesktopView();
    if (full) ResetViewUpRotation(0);
    VolumePoint origin = GetDefaultOrigin();
    // A panoramic curve that is there already stays where it was drawn.
    const TObject3D* const curve = IsDrawingCPR() ? Host().GetCurrentCPR() : nullptr;
    const bool isDrawn = curve && curve->GetPointCount() > 0;
    // Only the height comes from the curve, so the axial plane passes through its first point; the
    // other two coordinates stay in the middle of the volume.
    if (isDrawn) origin.v[2] = curve->Points().front().v[2];
    if (ShowsCross(desktop, layout)) {
        for (IxPresenterWindow* window : Owners()) {
            if (window->GetImageType() == TImageType::View3D) continue;
            const DefaultVectors plane = GetDefaultVectors(window->GetImageType());
            window->SetWidgetPosition3D(origin, plane.Normal, plane.ViewUp, plane.Tangent);
            window->UpdateWidgetSource();
            if (full) window->SetZoomToFitTarget();
        }
        // A loop of its own, so that each UpdateScout runs when all planes are already in place.
        // It includes the 3-D windows that were skipped above.
        for (IxPresenterWindow* window : Owners()) window->UpdateScout();
        // With points already set, the height was taken from the curve, so there is no move to
        // report.
        if (IsDrawingCPR() && !isDrawn) Host().OnCurveViewMoved();
    }
    IxPlannerView3D* view = View3D();
    if (full && view) {
        if (layout == _WIZARD_MODEL_TEETH_LAYOUT) {
            view->SetAxialView(Host().IsMaxillaOrientation() ? 1 : -1);
        } else {
            view->SetCoronalView(1, 0);
            view->ResetCamera(0.78);
        }
        // The present scout mode is set again after the camera change, except for airways, where
        // the planes are hidden.
        view->ShowScoutPlanes(desktop == _DRAW_AIRWAYS ? 0 : view->GetScoutMode());
    }
    const IxPresenterWindow* jointWindow = layout == _TMJ_LAYOUT ? Host().FindTMJWindow(TImageType::View3D) : nullptr;
    if (IxPlannerView3D* joint = jointWindow ? jointWindow->GetMainWidget3D() : nullptr) {
        joint->SetCoronalView(1, 0);
        joint->ResetCamera(0.78);
        // The TMJ 3-D view takes over the scout mode of the main one, or shows no planes when
        // there is none.
        joint->ShowScoutPlanes(view ? view->GetScoutMode() : 0);
    }
}

void TCoordinateSystem::ResetZoom() {
    for (IxPresenterWindow* window : Owners()) {
        if (window->GetImageType() != TImageType::View3D) window->SetZoomToFitTarget();
    }
}

// Records the angle, given in radians, and updates the slider; no plane is turned here. The slider
// gets whole degrees, cut off rather than rounded: 1 radian is 57.3 degrees and shows as 57.
void TCoordinateSystem::ResetViewUpRotation(double angle) {
    m_viewUpRotation = angle;
    if (IxPresenterWindow* window = Host().FindPresenterWindow(TImageType::CrossSection, true)) {
        window->ShowRotation(int(planner::GetDegFromRadians(angle)));
    }
}

// When false is returned, the caller's origin is left as it was.
bool TCoordinateSystem::GetOrigin(VolumePoint& origin) const {
    const auto owners = Owners();
    const IxPlannerView* view = owners.isEmpty() ? nullptr : owners.first()->GetMainWidgetVTK();
    if (view) origin = view->GetWidgetOrigin();
    return view;
}

static void GetPlane(const IxPlannerView& view, VolumePoint& origin, DefaultVectors& plane) {
    origin = view.GetWidgetOrigin();
    plane = {view.GetWidgetNormal(), view.GetWidgetViewUp(), view.GetWidgetTangent()};
}

// Reads the presenter's axial window directly instead of the owners, so the result is the same for
// a TMJ cross.
bool TCoordinateSystem::GetRearrangeVectors(VolumePoint& origin, DefaultVectors& plane) const {
    const IxPresenterWindow* window = Host().FindPresenterWindow(TImageType::Axial, true);
    const IxPlannerView* view = window ? window->GetMainWidgetVTK() : nullptr;
    if (view) GetPlane(*view, origin, plane);
    return view;
}

bool TCoordinateSystem::GetOriginAndOrientation(std::array<VolumePoint, 3>& origins,
                                                std::array<DefaultVectors, 3>& planes) const {
    // Each row holds the preferred kind and its substitute. A layout without a coronal window thus
    // yields the cross-section's plane; the TMJ subtype uses the first column only.
    static constexpr std::array<TImageType, 2> kinds[] = {{TImageType::Axial, TImageType::Axial},
                                                          {TImageType::Coronal, TImageType::CrossSection},
                                                          {TImageType::Sagittal, TImageType::Tangent}};
    for (int i = 0; i < 3; ++i) {
        const IxPresenterWindow* window = nullptr;
        if (GetSubType() == _TMJ_OBJECT) {
            window = Host().FindTMJWindow(kinds[i][0]);
        } else {
            window = Host().FindPresenterWindow(kinds[i][0], true);
            if (!window) window = Host().FindPresenterWindow(kinds[i][1], true);
        }
        const IxPlannerView* view = window ? window->GetMainWidgetVTK() : nullptr;
        if (!view) return false;
        GetPlane(*view, origins[i], planes[i]);
        // The origin is clipped to the volume, so it can differ from the view's own; the
        // directions are passed on unchanged.
        if (Host().Volume()) origins[i] = Host().Volume()->ClipPointTo3D(origins[i]);
        // A NaN found here refuses the whole result. Entries of earlier rows are already written
        // by then, so the arrays count only when true is returned.
        if (std::isnan(origins[i].v[0]) || std::isnan(planes[i].Normal.v[0])) return false;
    }
    return true;
}
