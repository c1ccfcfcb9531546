/*
 * Ties a control to the windows of the present layout. LayoutChanged must run first: it collects
 * the owners, the main 3-D view and the layout type, on which visibility and contrast then depend.
 * The TMJ subtype works with the TMJ windows alone, other controls with the presenter windows.
 */
#include "VexelView/scene/TControl3D.h"

#include "VexelView/core/VectorMath.h"

static constexpr TImageType TMJTypes[] = {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal,
                                          TImageType::View3D};

TControl3D::TControl3D(PlannerHost& host) : TObject3D(host) {
    TControl3D::Init();
}

void TControl3D::Init() {
    TObject3D::Init();
    m_view3D = {};
    SetName("TControl3D");
}

void TControl3D::AddTMJOwners() {
    for (const TImageType type : TMJTypes) AddOwner(Host().FindTMJWindow(type));
}

void TControl3D::LayoutChanged() {
    // The old owners go first, so that windows of the previous layout are no longer steered.
    DeleteOwners();
    SetLayoutType(Host().GetLayoutType());
    const bool forTMJ = GetSubType() == _TMJ_OBJECT;
    const IxPresenterWindow* window3D =
        forTMJ ? Host().FindTMJWindow(TImageType::View3D) : Host().FindPresenterWindow(TImageType::View3D, true);
    m_view3D = window3D ? window3D->GetMainWidget3D() : nullptr;
    if (forTMJ) {
        AddTMJOwners();
        return;
    }
    for (const TImageType type : {TImageType::Axial, TImageType::Coronal, TImageType::Sagittal}) {
        AddOwner(Host().FindPresenterWindow(type, true));
    }
    for (const TImageType type : {TImageType::CrossSection, TImageType::Tangent, TImageType::View3D, TImageType::CPR}) {
        AddOwner(Host().FindPresenterWindow(type, false));
    }
}

// A TMJ cross shows only in windows it owns. Other controls show in every slice view of the listed
// layouts, except that _TMJ_LAYOUT also asks for ownership, because two sets of windows are
// present there.
bool TControl3D::IsVisibleOnSender(const IxPlannerView* view) const {
    if (!view || !IsEnabled() || view->GetImageType() == TImageType::View3D) return false;
    if (GetSubType() == _TMJ_OBJECT) return IsOwner(view->GetPresenterWindow());
    switch (GetLayoutType()) {
        case _3D_LAYOUT:
        case _MPR_LAYOUT:
        case _CEPHALOMETRY_LAYOUT:
        case _WIZARD_TRIM_LAYOUT:
        case _WIZARD_SELECT_CPR_PLANE_LAYOUT:
        case _WIZARD_STL_REGISTRATION:
            return true;
        case _TMJ_LAYOUT:
            return IsOwner(view->GetPresenterWindow());
        default:
            return false;
    }
}

void TControl3D::UpdateContrast() {
    const IxPresenterWindow* reference = Host().FindPresenterWindow(TImageType::Axial, true);
    if (!reference) return;
    const IxPlannerView* axial = reference->GetMainWidgetVTK();
    // A radiograph's contrast is not handed on to plain slices; for the same reason only windows
    // in MPR mode receive it below.
    if (axial && IsRadiograph(axial->GetFilterMode())) return;
    for (IxPresenterWindow* window : Owners()) {
        const TImageType type = window->GetImageType();
        const IxPlannerView* view = window->GetMainWidgetVTK();
        if (!window->IsShown() || type == TImageType::View3D || type == TImageType::CPR) continue;
        if (view && view->GetFilterMode() == TFilterMode::MPR) window->SetWindowWL(reference->GetWindowWL());
    }
}

// Projects the view's origin and a point 100 times the direction away, then normalises the
// difference. Feet at (200, 200) and (260, 120) differ by (60, -80), which gives (0.6, -0.8). A
// direction along the view's normal puts both feet on one spot, which leaves no length to
// normalise.
bool TControl3D::GetAxis2DForm3D(double* out, const VolumeVector& direction, const IxPlannerView* view) {
    const VolumePoint origin = view->GetWidgetOrigin();
    const DisplayPoint from = view->ProjectToPlane(origin), to = view->ProjectToPlane(origin + direction * 100);
    out[0] = to.v[0] - from.v[0];
    out[1] = to.v[1] - from.v[1];
    return planner::Normalize2(out);
}
