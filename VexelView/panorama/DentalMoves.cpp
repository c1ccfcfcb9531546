/*
 * Keeps the axial, cross-section, tangent, panorama and 3D windows together at one place of the
 * panorama curve. Mouse, sliders and selected objects lead to SetCenter, which for a dental curve
 * goes on to CentreOnDentalCurve: the windows get the point, the sections turn to the curve, and
 * then they may turn to an implant or pin. SetCPRCenter and FollowCurve take a shorter way that
 * ignores these objects. The tilt m_crossAngle outlasts the calls, and _SLICE_MODE, set around a
 * slide, keeps the slices at the place slid to.
 */
#include <vtkCamera.h>

#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCrossSectionFunction.h"
#include "VexelView/panorama/TDentalCoordinate.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "VexelView/scene/TObject3DCollection.h"
#include "VexelView/views/xViewWidget3D.h"
#include "foundation/settings/xIni.h"

using namespace views;

static constexpr VolumeVector Up{{0, 0, 1}};

static void MoveTo(const GuardedPtr<IxPresenterWindow>& window, const VolumePoint& origin) {
    if (window) window->SetWidgetOrigin(origin);
}
static void Place(const GuardedPtr<IxPresenterWindow>& window, const ViewPlane& plane) {
    if (window) window->SetWidgetPosition3D(plane.Origin, plane.Normal, plane.ViewUp, plane.Tangent);
}

// `axis`: the direction of the selected implant or pin, null when there is none.
void TDentalCoordinate::PlaceCrossSections(const VolumePoint& origin, const VolumeVector* axis) {
    auto* const sections = dynamic_cast<TPresenterWindow2D*>(m_cross.get());
    if (!sections) return;
    sections->SetCrossSectionFunction(m_path);  // other controls may have laid them parallel
    sections->SetWidgetOrigin(origin);
    sections->RotateCPRCrossSections(m_crossAngle, GetViewUpRotation(), axis);
    if (ReadIntegerSetting({}, "ResetCrosssectionPan", 1)) sections->PanToCenterPosition3D();
}

void TDentalCoordinate::PlaceTangent(const VolumePoint& origin, const VolumeVector* normal) {
    const auto* const cross = dynamic_cast<const xViewWidget2D*>(ViewOf(m_cross));
    // Without a cross-section to take the direction from, the window only moves.
    if (!cross) return MoveTo(m_tangent, origin);
    // What is right in the panorama is right here, too.
    const TCurveSource& spline = *Curve()->GetSpline();
    const VolumeVector back = spline.GetCrossImageVectors(spline.FindNearestPoint(origin)).Tangent;
    VolumeVector across = cross->GetWidgetTangent();
    // Up x across is the horizontal direction of the picture, and it must run against the curve's
    // tangent. With across (0, 1, 0) it is (-1, 0, 0); if the tangent is (-1, 0, 0) too, across
    // turns to (0, -1, 0).
    if (Dot(Cross(Up, across), back) > 0) across = -across;
    // The patient's left stays where it is.
    if (normal) across = Unit(*normal) * (Dot(*normal, across) < 0 ? -1 : 1);
    const VolumeVector along = Unit(Cross(Up, across));
    Place(m_tangent, {origin, across, Unit(Cross(along, across)), along});
    if (m_tangent) m_tangent->PanToCenterPosition3D();
}

/// Slices along and across the selected implant or pin show it whole, however it leans.
void TDentalCoordinate::AlignWith(bool pin, const VolumePoint& origin, const VolumeVector& axis) {
    constexpr VolumeVector X{{1, 0, 0}}, Y{{0, 1, 0}};
    // Takes the one of X and Y that the axis leans to less, because the cross product with a
    // parallel one would vanish. For a pin along (0.1, 0.9, 0.4) this is X.
    const VolumeVector& beside = std::abs(axis.v[1]) > std::abs(axis.v[0]) ? X : Y;
    // The axial slice lies across an implant but contains a pin. The pin above gives (0, 0.4,
    // -0.9) before scaling, which the next line turns to point up.
    VolumeVector level = Unit(pin ? Cross(axis, beside) : axis);
    if (level.v[2] < 0) level = -level;
    const VolumeVector side = Cross(Y, level);
    // A slice whose normal runs along Y gives no cross product, and X serves as its right.
    const VolumeVector right = Length(side) > 1e-3 ? Unit(side) : X;
    Place(m_axial, {origin, level, Cross(level, right), right});
    const IxPlannerView* const cross = ViewOf(m_cross);
    // For an implant this normal is perpendicular to its axis, so the tangent slice contains the
    // axis; a pin is cut across. If an implant runs along the cross-section's normal, the product
    // vanishes and the tangent slice stays as it was.
    const VolumeVector normal = pin || !cross ? axis : Cross(axis, cross->GetWidgetNormal());
    if (Length(normal) > 1e-3) PlaceTangent(origin, &normal);
}

void TDentalCoordinate::Reset(int full) {
    // Cleared first, because the SetCenter below hands the tilt on to the cross-sections.
    m_crossAngle = 0;
    TCPRCurve* const curve = Curve();
    TCoordinateSystem::Reset(full);
    if (!curve || !Panorama()) return;
    curve->SetCPRAngle(0);
    Panorama()->ResetPlane();
    if (full && m_axial) {
        // The axial view shows the whole head, not only what lies around the centre.
        MoveTo(m_axial, TCoordinateSystem::GetDefaultOrigin());
        m_axial->SetZoomToFitTarget();
    }
    if (GetLayoutType() != _CPR_CUSTOM_LAYOUT) SetCenter(GetDefaultOrigin(), Panorama());
    for (const WindowPtr& window : {m_cross, m_tangent}) {
        if (full && window) window->SetZoomToFitTarget();
    }
}

VolumePoint TDentalCoordinate::GetDefaultOrigin() const {
    TCPRCurve* const curve = Curve();
    if (!curve) return TCoordinateSystem::GetDefaultOrigin();
    // Asking for the default also changes the curve: its origin goes back to the middle, index 100
    // of 200 fixed points. GetCurveOrigin must therefore be read afterwards.
    curve->Reset(1);
    return curve->GetSpline()->GetCrossImageVectors(curve->GetCurveOrigin()).Point;
}

// Placing.

void TDentalCoordinate::SetCenter(const VolumePoint& point, IxPlannerView* sender) {
    // A click in the 3D view, or a call without a sender, counts as one from the panorama.
    if (!sender || sender->GetImageType() == TImageType::View3D) sender = Panorama();
    if (!sender) return;
    const TImageType type = sender->GetImageType();
    const bool upright =
        type == TImageType::CrossSection || type == TImageType::Sagittal || type == TImageType::Tangent;
    // While the curve is being drawn there may be nothing to follow yet, so upright views are
    // centred without it.
    if (IsDrawingCPR() && upright) return TCoordinateSystem::SetCenter(point, sender);
    TCPRCurve* const curve = Curve();
    if (!curve) return;
    const int index = curve->GetSpline()->FindNearestPoint(point);
    const CurveFrame at = curve->GetSpline()->GetCrossImageVectors(index);
    const bool onPanorama = type == TImageType::CPR;
    if (GetLayoutType() == _CPR_CUSTOM_LAYOUT) {
        if (!onPanorama) return TCoordinateSystem::SetCenter(point, sender);
        // The three windows take the same frame with its axes in turn: the axial one looks along
        // the tangent, the cross-section along the binormal and the tangent one along the normal.
        // All three thus meet at right angles on the curve.
        Place(m_axial, {at.Point, at.Tangent, at.Normal, at.Binormal});
        Place(m_cross, {at.Point, at.Binormal, at.Tangent, at.Normal});
        Place(m_tangent, {at.Point, at.Normal, at.Binormal, at.Tangent});
        Panorama()->SetWidgetOrigin(at.Point);
        curve->SetCurveOrigin(index);
    } else if (curve->GetSubType() == _CPR_AIRWAYS_OBJECT) {
        // The slice turns as the curve does at its nearest point but goes through the given point,
        // which may lie beside the curve.
        Place(m_axial, {point, at.Tangent, at.Normal, at.Binormal});
        MoveTo(m_tangent, point);
        if (Panorama()) Panorama()->SetWidgetOrigin(point);
        curve->SetCurveOrigin(index);
    } else {
        CentreOnDentalCurve(*curve, point, sender);
    }
    // Comes last, because the slab is taken from the cross-section as it is now placed.
    PlaceVolume(point);
}

/// A thin slab of it follows the cross-section.
void TDentalCoordinate::PlaceVolume(const VolumePoint& origin) {
    IxPresenterWindow* const window = Host().FindPresenterWindow(TImageType::View3D, false);
    if (!window) return;
    window->SetWidgetOrigin(origin);
    auto* const view = dynamic_cast<xViewWidget3D*>(window->GetMainWidgetVTK());
    if (view && m_cross) view->PutThinSlabInto(*ViewOf(m_cross));
}

void TDentalCoordinate::CentreOnDentalCurve(TCPRCurve& curve, VolumePoint point, IxPlannerView* sender) {
    const TCurveSource& spline = *curve.GetSpline();
    IxPlannerView* const axial = ViewOf(m_axial);
    if (sender == axial) {
        // What counts is the place along the arch, on whatever height the slice lies.
        const ViewPlane slice{sender->GetWidgetOrigin(), sender->GetWidgetNormal()};
        point = slice.Project(point);
    } else if (sender == Panorama() && axial) {
        // The axial view may have been turned to an implant before, so it first gets the plane of
        // the drawing back.
        curve.UpdateOwner(axial);
    }
    if (Panorama()) Panorama()->SetWidgetOrigin(point);
    MoveTo(m_axial, point);
    // A point from any other view only moves the slices. Turning them here would turn the very
    // view the user is working in.
    if (sender != axial && sender != Panorama()) {
        MoveTo(m_cross, point);
        MoveTo(m_tangent, point);
        curve.SetCurveOrigin(spline.FindNearestPoint(point));
        return;
    }
    int index = spline.FindNearestPoint(point);
    const CurveFrame at = spline.GetCrossImageVectors(index);
    if (m_crossAngle != 0) {
        // A tilted section meets the curve elsewhere than beside the point.
        const VolumeVector along = Rotated(at.Binormal, -m_crossAngle, at.Normal);
        static_assert(sizeof(VolumePoint) == 3 * sizeof(double));
        const auto* const points = reinterpret_cast<const double(*)[3]>(spline.Points().data());
        VolumePoint hit;
        const int crossing = planner::ShootTheCurve(along, point, points, spline.Count(), hit);
        // A negative result means that the curve wasn't met, and the nearest point stays.
        if (crossing >= 0) index = crossing;
    }
    VolumePoint implant;
    VolumeVector axis;
    int selected = Host().GetClosestImplant(at.Point, implant, axis);  // 1: an implant, 2: a pin
    // While sliding, the slices must pass through the point reached, not through the implant's own
    // place, or they would stop moving. An implant still gives its direction, a pin is ignored.
    if (GetMode() == _SLICE_MODE) {
        implant = point;
        if (selected == 2) selected = 0;
    }
    PlaceCrossSections(point, selected ? &axis : nullptr);
    PlaceTangent(point);
    // After the general placing, since it replaces the planes that the axial and tangent windows
    // have just got.
    if (selected && Host().GetDesktopView() != _DRAW_NERVE_VIEW) AlignWith(selected == 2, implant, axis);
    curve.SetCurveOrigin(index);
}

void TDentalCoordinate::SetCenter(const TObject3D& object, IxPlannerView* sender) {
    const auto frame = object.GetFrame();
    const TCPRCurve* const curve = Curve();
    if (!frame || !curve || !Panorama()) return;
    const TObjectType type = object.GetType();
    const CurveFrame at = curve->GetSpline()->GetCrossImageVectors(curve->GetSpline()->FindNearestPoint(frame->Origin));
    VolumePoint centre = frame->Origin;
    if (type == _NERVE_OBJECT || type == _TOOTH_MARKER_OBJECT) {
        // A nerve or tooth marker only tells where along the curve to go; the centre is the
        // curve's point nearest to it.
        centre = at.Point;
        sender = Panorama();
    } else if (type != _IMPLANT_OBJECT && type != _TOOTH_OBJECT && type != _PIN_OBJECT) {
        return;
    } else if (type != _PIN_OBJECT &&
               (object.IsBoneDensity() || ReadIntegerSetting("MainSettings", "AlwaysSnapToImplant", 0) == 1)) {
        // The cross-section tilts until the axis lies in it.
        VolumeVector down;
        // The axis is projected along the curve's normal first, so that the angle is measured
        // within the surface of the panorama.
        planner::ProjectMaxillaMandibla(centre, frame->Directions[0], at.Normal, at.Point, down);
        const double angle = planner::GetAngle(at.Binormal, down, at.Normal);
        m_crossAngle = std::abs(angle) > M_PI / 2 ? std::copysign(M_PI - std::abs(angle), angle) : angle;
    }
    SetCenter(centre, sender ? sender : Panorama());
    for (const WindowPtr& window : {m_cross, m_tangent}) {
        if (window) window->PanToCenterPosition3D();
    }
}

// Goes to a point of the spline by its index. Nothing is searched and no implant turns the slices,
// but a tilt set before still applies.
void TDentalCoordinate::SetCPRCenter(int index) {
    TCPRCurve* const curve = Curve();
    if (!curve || GetLayoutType() == _CPR_CUSTOM_LAYOUT || IsDrawingCPR()) return;
    const VolumePoint point = curve->GetSpline()->GetCrossImageVectors(index).Point;
    if (Panorama()) Panorama()->SetWidgetOrigin(point);
    MoveTo(m_axial, point);
    PlaceCrossSections(point);
    PlaceTangent(point);
    curve->SetCurveOrigin(curve->GetSpline()->TrimIndex(index));
    PlaceVolume(point);
    if (IxPresenterWindow* const window = Host().FindPresenterWindow(TImageType::View3D, false)) window->DrawWidget(0);
}

void TDentalCoordinate::FollowCurve() {
    TCPRCurve* const curve = Curve();
    if (!curve || !Panorama() || GetLayoutType() == _CPR_CUSTOM_LAYOUT || IsDrawingCPR()) return;
    // The way into panorama coordinates and back gives the old centre's place on the surface as it
    // is now.
    const VolumePoint point = Panorama()->ConvertCPR_3D(Panorama()->Convert3D_CPR(Panorama()->GetWidgetOrigin()));
    Panorama()->SetWidgetOrigin(point);
    PlaceCrossSections(point);
    PlaceTangent(point);
    curve->SetCurveOrigin(Panorama()->GetCurrentIndex());
    for (const WindowPtr& window : {m_cross, m_tangent}) {
        if (window) window->DrawWidget(1);
    }
}

// Sliding.

void TDentalCoordinate::SlideCoord(const DisplayPoint& point, IxPlannerView* sender, int n) {
    if (sender == ViewOf(m_axial) && n == 1 && ViewOf(m_cross) && Curve()) {
        // The cross-section runs on its arch, however far from it the line was grabbed.
        const VolumePoint from = ViewOf(m_cross)->GetWidgetOrigin();
        const VolumeVector along = ViewOf(m_cross)->GetWidgetNormal();
        // Only the part of the mouse's way along the section's normal counts. A line grabbed 30
        // units aside and pulled 4 units forward moves 4, and the arch point nearest to that place
        // becomes the centre.
        const double way = Dot(sender->DisplayToWorld(point.v[0], point.v[1]) - from, along);
        const TCurveSource& arch = *Curve()->GetSpline();
        return SetCenter(arch.Points()[arch.FindNearestPoint(from + along * way)], sender);
    }
    if (!Panorama() || sender != Panorama()) return TCoordinateSystem::SlideCoord(point, sender, n);
    const DisplayPoint origin = sender->ProjectToPlane(sender->GetWidgetOrigin());
    // One coordinate comes from the mouse and the other from the old centre. With the centre at
    // (300, 200) and the mouse at (340, 260), n = 2 gives (300, 260) and any other n (340, 200).
    SetCenter(
        n == 2 ? sender->DisplayToWorld(origin.v[0], point.v[1]) : sender->DisplayToWorld(point.v[0], origin.v[1]),
        sender);
}

void TDentalCoordinate::SlideCoordDelta(double mm, IxPlannerView* sender) {
    if (!Panorama() || sender != Panorama() || !Curve()) return;
    PanoramaPoint p = Panorama()->Convert3D_CPR(Panorama()->GetWidgetOrigin());
    // Panorama columns count volume units along the curve, hence the conversion from millimetres.
    p.v[0] += Host().Volume()->ConvertScalar_mm_3D({mm}).units;
    SetCenter(Panorama()->ConvertCPR_3D(p), Panorama());
}

void TDentalCoordinate::UpdateDensity(IxPlannerView* sender) {
    const TObject3DCollection* const items = Host().Items3D();
    TObject3D* const implant = items ? items->GetSelectedObject3D(_IMPLANT_OBJECT) : nullptr;
    if (implant) implant->UpdateBoneDensity(sender, true);
}

void TDentalCoordinate::SlideCoord(double step, IxPlannerView* sender) {
    const IxPresenterWindow* const window = sender->GetPresenterWindow();
    const IxPlannerView* const view = window ? window->GetMainWidgetVTK() : sender;
    // The main view of the sender's window gives place and direction, so that the other views of
    // that window slide in step with it.
    const VolumePoint origin = view->GetWidgetOrigin() + view->GetWidgetNormal() * step;
    for (IxPresenterWindow* const owner : Owners()) {
        if (GetLayoutType() == _CPR_CUSTOM_LAYOUT || owner->GetImageType() != TImageType::Coronal) {
            owner->SetWidgetOrigin(origin);
        }
    }
    UpdateDensity(sender);
    DrawOwnerImages(1);
}

void TDentalCoordinate::SetSliderOrigin(double position, IxPlannerView* sender) {
    // Must be set before SetCenter, which reads it to leave the slices at the slid place. Both
    // branches end in idle mode.
    SetMode(_SLICE_MODE);
    if (sender->GetImageType() != TImageType::CrossSection) {
        TCoordinateSystem::SetSliderOrigin(position, sender);
    } else if (Panorama() && Curve()) {
        const double tilt = m_crossAngle;
        SetCenter(
            Panorama()->ConvertCPR_3D({{position, 0, double(Panorama()->GetReslicer().GetOutputImage().Rows / 2)}}),
            Panorama());
        m_crossAngle = tilt;
        UpdateDensity(sender);
    }
    SetMode(_IDLE_MODE);
}

void TDentalCoordinate::MouseWheel(double delta, IxPlannerView* sender) {
    if (!IsEnabled()) return;
    if (sender == Panorama()) {
        // The wheel on the panorama moves the curve itself towards cheek or tongue, while over a
        // cross-section it moves along the curve.
        ShiftCurve(delta);
        return;
    }
    const bool across = m_cross && m_cross->GetWidgetIndexVTK(sender) >= 0;
    if (!across || !Curve() || GetLayoutType() == _CPR_CUSTOM_LAYOUT || Host().GetDesktopView() == _DRAW_AIRWAYS) {
        TCoordinateSystem::MouseWheel(delta, sender);
        return;
    }
    SetMode(_SLICE_MODE);
    // Only the sign of the wheel counts, so a fast turn of -120 gives the same single step back as
    // -1.
    SlideCoordDelta(planner::Signum(delta) * PanoStep, Panorama());
    UpdateDensity(sender);
    DrawOwnerImages(1);
    SetMode(_IDLE_MODE);
}

bool TDentalCoordinate::FlyAlongCurve(int back) {
    const TCPRCurve* const curve = Curve();
    const auto* const space = dynamic_cast<xViewWidgetBase*>(View3D());
    if (!curve || !Panorama() || !space) return false;
    const int step = int(ReadFloatSetting({}, "CPRFlyStep", 5));
    // From point 100 with a step of 5, back = 1 leads to 95 and back = -1 to 105. At the ends of
    // the curve the flight stands still.
    const int next = std::clamp(curve->GetCurveOrigin() - back * step, 0, curve->GetSplinePointCount() - 1);
    const CurveFrame at = curve->GetSpline()->GetCrossImageVectors(next);
    SetCenter(at.Point, Panorama());
    // Columns rise against the tangent.
    constexpr double behind = 50;
    // The camera looks at the curve's point from 50 units along the tangent, so it faces the way
    // in which the columns rise.
    space->GetCamera()->SetFocalPoint(at.Point.v);
    space->GetCamera()->SetPosition((at.Point + at.Tangent * behind).v);
    space->GetCamera()->SetViewUp(Up.v);
    DrawOwnerImages(0);
    View3D()->Render3DLow();
    return true;
}

void TDentalCoordinate::ShiftCurve(double offset) {
    TCPRCurve* const curve = Curve();
    if (!curve || !Panorama()) return;
    curve->ShiftCurve(offset);
    // Read after the shift, which moves the panorama's origin along with the curve. With the old
    // origin the slices would stay behind.
    const VolumePoint origin = Panorama()->GetWidgetOrigin();
    MoveTo(m_axial, origin);
    MoveTo(m_tangent, origin);
    MoveTo(m_cross, origin);
    Panorama()->CenterImage();
    DrawOwnerImages(0);
}
