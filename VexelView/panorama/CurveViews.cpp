/*
 * Ties a panorama curve to the plane it was drawn in and to the views that show it, and keeps both
 * in the project. The plane, m_owner, is taken from a view or set from a normal, and counts only
 * while m_ownerSaved is true; UpdateOwner puts a view back onto it. View events go to a
 * PanoramaScout for 3D views and to the line and slab borders for flat ones. The spline is derived
 * from the points, so each change of points here is followed by CreateSpline.
 */
#include <vtkTransform.h>

#include "VexelView/document/xVarororAzerudiDocument.h"
#include "VexelView/panorama/PanoramaScout.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/panorama/TCurveVTK.h"
#include "VexelView/panorama/xViewWidgetCPR.h"

using namespace views;

// The plane of the drawing.

void TCPRCurve::GetPlaneNormal(VolumeVector& normal, VolumePoint& origin) const {
    normal = m_owner.Normal;
    origin = m_owner.Origin;
}

void TCPRCurve::SaveOwner(const IxPlannerView* view) {
    if (!view) return;
    m_owner = {view->GetWidgetOrigin(), view->GetWidgetNormal(), view->GetWidgetViewUp(), view->GetWidgetTangent()};
    m_ownerSaved = true;
}

void TCPRCurve::SaveAxialOwner() {
    SaveOwner(MainView(TImageType::Axial));
}

static void Place(IxPlannerView* view, const ViewPlane& plane) {
    if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view)) widget->SetWidgetPosition3D(plane);
}

void TCPRCurve::SetOwner(const VolumePoint& origin, const VolumeVector& normal) {
    // Both directions of a normal give the same plane, since the one with negative Z is used. For
    // (0, 0, 1), down is (0, 0, -1), the tangent (1, 0, 0), the view up (0, 1, 0) and the stored
    // normal (0, 0, 1) again.
    const VolumeVector down = normal.v[2] > 0 ? -normal : normal;
    m_owner.Tangent = Unit(Cross(down, {{0, 1, 0}}));
    m_owner.ViewUp = Unit(Cross(m_owner.Tangent, down));
    m_owner.Normal = -down;
    m_owner.Origin = origin;
    m_ownerSaved = true;
    Place(MainView(TImageType::Axial), m_owner);
}

void TCPRCurve::UpdateOwner(IxPlannerView* view) const {
    // Without a saved plane the view falls back to its own default.
    if (m_ownerSaved) {
        Place(view, m_owner);
    } else if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view)) {
        widget->ResetPlane();
    }
}

void TCPRCurve::ResetOwner(IxPlannerView* view) {
    // The points are brought into the view's plane first, so that the plane saved next and the new
    // spline both fit them.
    ProjectInputPoints(*view);
    SaveOwner(view);
    CreateSpline();
}

void TCPRCurve::TransfromCPR(vtkTransform* transform) {
    // The Internal calls below don't update the transform themselves, so pending changes would be
    // missed without this.
    transform->Update();
    for (VolumePoint& point : Points()) transform->InternalTransformPoint(point.v, point.v);
    transform->InternalTransformPoint(m_owner.Origin.v, m_owner.Origin.v);
    // Axes are directions: they turn with the transform but, unlike the origin, don't take its
    // shift.
    for (VolumeVector* const axis : {&m_owner.Normal, &m_owner.ViewUp, &m_owner.Tangent}) {
        transform->InternalTransformNormal(axis->v, axis->v);
    }
    CreateSpline();
    PointsChanged();
}

// Views.

bool TCPRCurve::IsVisibleOnSender(const IxPlannerView* view) const {
    if (!view) return false;
    const TImageType image = view->GetImageType();
    // An airway curve shows in axial and sagittal views, but only in the layouts made for it.
    // Other curves show in axial views, unless the desktop is one of the range from _MPR_VIEW to
    // _MPR_3D_COMPACT_VIEW.
    if (GetSubType() == _CPR_AIRWAYS_OBJECT) {
        const TLayoutType layout = GetLayoutType();
        const bool airways = layout == _CPR_AIRWAYS_LAYOUT || layout == _WIZARD_DRAW_AIRWAYS_CPR_LAYOUT ||
                             layout == _WIZARD_ADVANCED_TOOLS;
        return airways && (image == TImageType::Axial || image == TImageType::Sagittal);
    }
    const TDesktopView desktop = Host().GetDesktopView();
    const bool slicesOnly = desktop >= _MPR_VIEW && desktop <= _MPR_3D_COMPACT_VIEW;
    return image == TImageType::Axial && !slicesOnly;
}

void TCPRCurve::OnViewWidgetEvent(IxPlannerView* view, TViewEvent event) {
    auto* const widget = dynamic_cast<xViewWidgetBase*>(view);
    if (!widget) return;
    if (const IxPlannerView3D* const space = view->As3D()) {
        const IxPlannerView* const axial = MainView(TImageType::Axial);
        const auto mode = TScoutMode(space->GetScoutMode());
        // A 3D view has a scout only while all of this holds. As soon as one condition fails, the
        // scout is erased, and a later event makes a new one.
        const bool traced = event != TViewEvent::Destroyed &&
                            (mode == TScoutMode::Lines || mode == TScoutMode::Planes) && IsVisible() && axial &&
                            widget->Volume() && GetSplinePointCount() > 1;
        if (!traced) {
            m_scouts.erase(widget);
            return;
        }
        std::unique_ptr<PanoramaScout>& scout = m_scouts[widget];
        if (!scout) scout = std::make_unique<PanoramaScout>(*widget);
        scout->Update(*this, axial->GetWidgetOrigin(), axial->GetWidgetNormal());
        return;
    }
    const bool shown = event != TViewEvent::Destroyed && IsVisible() && IsAlwaysOnTop() && IsVisibleOnSender(view);
    // Where the curve must not show, its parts are told that the view is gone, whatever really
    // happened, so that they drop what they drew there. The slab borders need a visible panorama
    // besides.
    const TViewEvent told = shown ? event : TViewEvent::Destroyed;
    m_line->OnViewWidgetEvent(widget, told);
    for (const auto& border : m_slab) {
        if (border) border->OnViewWidgetEvent(widget, m_view && m_view->isVisible() ? told : TViewEvent::Destroyed);
    }
}

void TCPRCurve::SetColor(const QColor& color) {
    TCurve3D::SetColor(color);
    m_line->SetCurveColor(color, true);
}

void TCPRCurve::UpdateStatusInfo(Object3DMode mode) {
    if (mode != _DRAW_MODE && mode != _POINT_MODE && mode != _MOVE_MODE) return;
    Host().ShowInfo(
        tr("ADD or MOVE point using left mouse button. DELETE point with right mouse button. FINISH drawing curve by "
           "pressing \"Next step\"."));
}

void TCPRCurve::EndDraw() {
    TCurve3D::EndDraw();
    Reset(1);
    // The axial view is still where the user drew, so its plane becomes that of the finished
    // curve. Airway curves keep the plane they have.
    if (IsVisible() && GetSubType() == _CPR_DENTAL_OBJECT) SaveAxialOwner();
    Host().UpdateToolbar();
}

void TCPRCurve::DeleteObject() {
    // The panorama gives up its image before the base class deletes the curve it was made from.
    if (m_view && IsVisible()) m_view->UpdateImage(nullptr, true);
    TCurve3D::DeleteObject();
}

bool TCPRCurve::LoadUndoRedoState(const UndoState& state) {
    if (!TCurve3D::LoadUndoRedoState(state)) return false;
    CreateSpline();
    PointsChanged();
    Host().Draw();
    return true;
}

// The project.

Status TCPRCurve::SaveToXML(xVarororAzerudiDocument& document, const QString& prefix) const {
    if (const auto saved = TCurve3D::SaveToXML(document, prefix); !saved) return saved;
    if (m_ownerSaved) {
        document.SetVector(prefix + "OWNER_O::", m_owner.Origin.v, 3);
        document.SetVector(prefix + "OWNER_N::", m_owner.Normal.v, 3);
        document.SetVector(prefix + "OWNER_S::", m_owner.ViewUp.v, 3);
        document.SetVector(prefix + "OWNER_T::", m_owner.Tangent.v, 3);
    }
    document.SetData(prefix + "Maxiilla_0_Mandibla::", m_jawSide);
    return {};
}

Status TCPRCurve::LoadFromXML(const xVarororAzerudiDocument& document, const QString& prefix) {
    if (const auto loaded = TCurve3D::LoadFromXML(document, prefix); !loaded) return loaded;
    if (GetSubType() == _CPR_DENTAL_OBJECT) {
        ViewPlane owner;
        // The plane counts only if all four vectors can be read. They go into a local copy first,
        // so a file with only some of them leaves m_owner unchanged.
        m_ownerSaved = document.GetVector(prefix + "OWNER_O::", owner.Origin.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_N::", owner.Normal.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_S::", owner.ViewUp.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_T::", owner.Tangent.v, 3) == 0;
        if (m_ownerSaved) m_owner = owner;
    }
    // Stays the value for projects that don't name a jaw.
    m_jawSide = 1;
    document.GetData(prefix + "Maxiilla_0_Mandibla::", m_jawSide);
    SetOriginalColor(Qt::magenta);
    SetVisible(false);
    SetModified(false);
    return {};
}
