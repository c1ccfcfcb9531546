/*
 * Moves and turns the slice windows together, so that they keep meeting in one origin. Clicks,
 * drags, sliders and the wheel are turned into a new origin, which MoveOwners hands to all owner
 * windows, or into an angle, which RotateSender applies to the windows other than the sender's.
 * After that the panoramic curve is told if it is being drawn, and the views are redrawn. While
 * slabs are shown, the wheel works in interactive mode until HighResTimeOut restores full quality.
 */
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/scene/TControl3DCollection.h"
#include "VexelView/scene/TCoordinateSystem.h"
#include "foundation/settings/xIni.h"

static VolumeVector Cross(const VolumeVector& a, const VolumeVector& b) {
    VolumeVector out;
    planner::VectorProd(a, b, out);
    return out;
}

void TCoordinateSystem::MoveOwners(const VolumePoint& origin) {
    for (IxPresenterWindow* window : Owners()) window->SetWidgetOrigin(origin);
}

// Without a sender this counts as a 3-D view and not as drawing, so the move goes ahead and the
// curve isn't told. While a curve is being drawn, calls from the panorama and axial views are
// ignored.
void TCoordinateSystem::SetCenter(const VolumePoint& point, IxPlannerView* sender) {
    const TImageType type = sender ? sender->GetImageType() : TImageType::View3D;
    const bool drawing = sender && IsDrawingCPR();
    if (drawing && (type == TImageType::CPR || type == TImageType::Axial)) return;
    MoveOwners(point);
    if (drawing) Host().OnCurveViewMoved();
}

// Skips hidden windows and the one whose main view is the sender; a null sender leaves out none of
// the shown ones.
void TCoordinateSystem::RefreshOthers(const IxPlannerView* sender, bool source, bool pan) {
    for (IxPresenterWindow* window : Owners()) {
        if (!window->IsShown() || (sender && window->GetMainWidgetVTK() == sender)) continue;
        if (source) window->UpdateWidgetSource();
        if (pan) window->PanToCenterPosition3D();
    }
}

// Does nothing for an object without a frame or of a type not listed here.
void TCoordinateSystem::SetCenter(const TObject3D& object, IxPlannerView* sender) {
    const auto frame = object.GetFrame();
    if (!frame) return;
    const auto& [first, second, third] = frame->Directions;
    switch (object.GetType()) {
        case _IMPLANT_OBJECT:
        case _TOOTH_OBJECT:
            // Turning the slices to the object needs bone density or the setting; otherwise they
            // keep their directions and just move.
            if (object.IsBoneDensity() || ReadIntegerSetting("MainSettings", "AlwaysSnapToImplant", 0) == 1) {
                SetCoordinateOriginAndDirections(frame->Origin, first, second, third);
            } else {
                SetCenter(frame->Origin, nullptr);
            }
            RefreshOthers(sender, false, true);
            break;
        case _PIN_OBJECT:
            // The pin's first direction becomes the coronal normal, its second the axial and its
            // third the sagittal one.
            SetCoordinateOriginAndDirections(frame->Origin, second, third, first);
            RefreshOthers(sender, true, true);
            break;
        case _TOOTH_MARKER_OBJECT:
            Reset(0);
            MoveOwners(frame->Origin);
            RefreshOthers(sender, true, true);
            break;
        case _NERVE_OBJECT:
            // Without a volume there is nothing to clip to, and the origin is used as it is.
            MoveOwners(Host().Volume() ? Host().Volume()->ClipPointTo3D(frame->Origin) : frame->Origin);
            RefreshOthers(sender, true, false);
            break;
        default:
            break;
    }
}

void TCoordinateSystem::PlaceWindow(TImageType type, const VolumePoint& origin, const VolumeVector& normal,
                                    bool axial) {
    IxPresenterWindow* window = Host().FindPresenterWindow(type, true);
    if (!window && type == TImageType::Coronal) window = Host().FindPresenterWindow(TImageType::CrossSection, true);
    if (!window) return;
    // Builds the other two directions from the normal and a helper axis, which must not be
    // parallel to it, or both products are zero. An axial normal of (0, 0, -1) gives the tangent
    // (1, 0, 0) and view-up (0, 1, 0), and the window gets the normal (0, 0, 1).
    const VolumeVector tangent = Cross(normal, axial ? VolumeVector{{0, 1, 0}} : VolumeVector{{0, 0, -1}});
    const VolumeVector viewUp = Cross(tangent, normal);
    window->SetWidgetPosition3D(origin, axial ? -normal : normal, viewUp, axial ? tangent : -tangent);
}

void TCoordinateSystem::SetCoordinateOriginAndDirections(const VolumePoint& origin, VolumeVector axial,
                                                         VolumeVector sagittal, VolumeVector coronal) {
    const DefaultVectors standard = GetDefaultVectors(TImageType::Axial);
    // PlaceWindow negates the axial normal again, so this keeps the axial view looking from its
    // usual side. Negating two of the three directions preserves their handedness.
    if (planner::ScalarProd(axial, standard.Normal) > 0) {
        axial = -axial;
        sagittal = -sagittal;
    }
    PlaceWindow(TImageType::Axial, origin, axial, true);
    PlaceWindow(TImageType::Coronal, origin, coronal, false);
    PlaceWindow(TImageType::Sagittal, origin, sagittal, false);
    // Also reaches the owners that PlaceWindow didn't place.
    MoveOwners(origin);
}

// The sender's normal is the axis, so its own plane would stay the same; its window and the
// panorama are left out. The sender must not be null.
void TCoordinateSystem::RotateSender(double angle, IxPlannerView* sender) {
    const VolumeVector axis = sender->GetWidgetNormal();
    for (IxPresenterWindow* window : Owners()) {
        const bool own = window->GetWidgetIndexVTK(sender) >= 0;
        if (!own && window->GetImageType() != TImageType::CPR) window->RotateWidget(angle, axis);
    }
    DrawOwnerImages(0);
}

static double AngleOnView(const VolumePoint& from, const VolumePoint& to, const IxPlannerView& view) {
    const VolumePoint centre = view.GetWidgetOrigin();
    const VolumeVector axis = view.GetWidgetNormal();
    return planner::GetAngle(from, to, centre, axis);
}

void TCoordinateSystem::RotateCoord(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender) {
    RotateSender(AngleOnView(from, to, *sender), sender);
    if (!IsDrawingCPR()) return;
    Host().OnCurveViewMoved();
    DrawOwnerImages(0);
}

// Turns the picture within the sender instead of the other planes, then lines the 3-D camera up
// with the axial view.
void TCoordinateSystem::RotateData(const VolumePoint& from, const VolumePoint& to, IxPlannerView* sender) {
    sender->RotateWidgetData(AngleOnView(from, to, *sender), sender->GetWidgetNormal());
    const IxPresenterWindow* window = Host().FindPresenterWindow(TImageType::Axial, true);
    const IxPlannerView* axial = window ? window->GetMainWidgetVTK() : nullptr;
    if (View3D() && axial) {
        View3D()->SetCameraDirections(axial->GetWidgetViewUp(), axial->GetWidgetNormal(), axial->GetWidgetTangent());
    }
    DrawOwnerImages(0);
}

void TCoordinateSystem::RotateAroundViewUp(double angle) {
    const IxPresenterWindow* window = Host().FindPresenterWindow(TImageType::Axial, true);
    IxPlannerView* axial = window ? window->GetMainWidgetVTK() : nullptr;
    if (!axial) return;
    // The angle is absolute, so only the difference is turned: after 10, a call with 25 turns by
    // -15.
    const double turn = m_viewUpRotation - angle;
    if (std::abs(turn) > 1e-5) m_viewUpRotation = angle;
    RotateSender(turn, axial);
}

void TCoordinateSystem::SlideCoord(const DisplayPoint& point, IxPlannerView* sender, int n) {
    const IxPlannerView* axis = GetAxis(sender, n, _SLICE_HOTSPOT, 0);
    if (!axis || !GetAxis2DForm3D(SlideDirection2D, axis->GetWidgetNormal(), sender)) return;
    const DisplayPoint origin = sender->ProjectToPlane(sender->GetWidgetOrigin());
    const double offset[2] = {point.v[0] - origin.v[0], point.v[1] - origin.v[1]};
    // Keeps just the part of the drag along the slide direction. With direction (1, 0), origin
    // (100, 100) and the mouse at (130, 140), way is 30 and the target lies at (130, 100). This
    // takes a direction of unit length.
    const double way = planner::ScalarProd2D(SlideDirection2D, offset);
    const VolumePoint target =
        sender->DisplayToWorld(origin.v[0] + way * SlideDirection2D[0], origin.v[1] + way * SlideDirection2D[1]);
    SetCenter(target, sender);
}

// Drawing comes last, so that the views show the new bone density and curve.
void TCoordinateSystem::AfterSlide(IxPlannerView* sender, int drawMode) {
    const TObject3DCollection* items = Host().Items3D();
    TObject3D* implant = items ? items->GetSelectedObject3D(_IMPLANT_OBJECT) : nullptr;
    if (implant) implant->UpdateBoneDensity(sender, true);
    if (IsDrawingCPR()) Host().OnCurveViewMoved();
    DrawOwnerImages(drawMode);
}

void TCoordinateSystem::SlideCoord(double step, IxPlannerView* sender) {
    const IxPresenterWindow* window = sender->GetPresenterWindow();
    // The window's main view sets the direction; the sender serves if there is none.
    const IxPlannerView* view = window && window->GetMainWidgetVTK() ? window->GetMainWidgetVTK() : sender;
    MoveOwners(view->GetWidgetOrigin() + view->GetWidgetNormal() * step);
    AfterSlide(sender, 1);
}

void TCoordinateSystem::SetSliderOrigin(double distance, IxPlannerView* sender) {
    if (!Host().Volume()) return;
    const VolumeVector normal = sender->GetWidgetNormal();
    const VolumePoint origin = sender->GetWidgetOrigin();
    VolumePoint enter, leave;
    planner::GetEdgePoints(normal, origin, Host().Volume()->Get3DDims().data(), enter, leave);
    // Distance counts from where the normal through the present origin enters the volume, so 0
    // lies on its edge.
    MoveOwners(enter + normal * distance);
    AfterSlide(sender, 0);
}

void TCoordinateSystem::MouseWheel(double delta, IxPlannerView* sender) {
    const bool choosingPlane = Host().GetLayoutType() == _WIZARD_SELECT_CPR_PLANE_LAYOUT;
    if (!IsVisibleOnSender(sender) || (choosingPlane && sender->GetImageType() != TImageType::Axial)) return;
    if (sender->GetImageType() == TImageType::CPR) {
        TObject3D* dental = Host().Controls() ? Host().Controls()->GetObject3D(_DENTAL_COORDINATE_OBJECT) : nullptr;
        if (auto* control = qobject_cast<TCoordinateSystem*>(dental); control && Host().GetCurrentCPR()) {
            control->ShiftCurve(delta);
        }
        return;
    }
    if (!Host().Volume()) return;
    const IxPresenterWindow* window = sender->GetPresenterWindow();
    const IxPlannerView* view = window && window->GetMainWidgetVTK() ? window->GetMainWidgetVTK() : sender;
    SetInteractive(true);
    // Only the sign of delta counts: with a spacing of 0.4, a delta of -120 moves by -0.4, one
    // slice back.
    SlideCoord(planner::Signum(delta) * Host().Volume()->GetDirectionSpacing(view->GetWidgetNormal()).units, sender);
    const bool plain = sender->GetFilterMode() == TFilterMode::MPR && (!View3D() || View3D()->GetScoutMode() == 0);
    if (plain) {
        SetInteractive(false);
    } else {
        StartTimer();
    }
}

void TCoordinateSystem::StartTimer() {
    // Starting again while it runs begins the wait anew, so a series of wheel steps ends in one
    // full-quality picture.
    m_highResTimer.start();
}

void TCoordinateSystem::HighResTimeOut() {
    m_highResTimer.stop();
    // Has to precede the updates below, which would otherwise still run in interactive mode.
    SetInteractive(false);
    for (IxPresenterWindow* window : Owners()) {
        const IxPlannerView* view = window->GetMainWidgetVTK();
        const bool slab = view && view->GetFilterMode() != TFilterMode::MPR;
        if (slab && window->GetImageType() != TImageType::View3D) window->UpdateWidgetSource();
    }
    if (View3D()) View3D()->SetIsSceneChanged(true);
    DrawOwnerImages(0);
}
