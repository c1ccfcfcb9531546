/*
 * Works out where the handles of a cross sit on a slice view: the centre, the lines in which other
 * windows' planes cut it, and the marks for thickness, rotation and cross sections. GetHotSpot
 * takes the axis view from GetAxis, intersects its plane with the view's plane, projects the line
 * to pixels and clips it to the display. The line number n counts from 1 through the list of
 * SliceWindows, so it depends on the order of the owners.
 */
#include <QRectF>

#include "VexelView/core/VectorMath.h"
#include "VexelView/scene/TObject3D.h"

/// The other windows whose planes cross a view as lines.
static QList<IxPresenterWindow*> SliceWindows(const TObject3D& object, const IxPlannerView* view) {
    QList<IxPresenterWindow*> windows;
    for (IxPresenterWindow* window : object.Owners()) {
        const TImageType type = window->GetImageType();
        const bool slices = type != TImageType::CPR && type != TImageType::View3D;
        if (slices && window != view->GetPresenterWindow()) windows << window;
    }
    return windows;
}

static IxPresenterWindow* WindowOf(const TObject3D& object, const IxPlannerView* view) {
    for (IxPresenterWindow* window : object.Owners()) {
        if (window->GetWidgetIndexVTK(view) >= 0) return window;
    }
    return nullptr;
}

IxPlannerView* TObject3D::GetAxis(const IxPlannerView* view, int n, THotSpotType, int index) const {
    // value() gives null for a position outside the list, so n = 0 or an n past the last window
    // ends in a null axis and not in a bad access.
    IxPresenterWindow* window = SliceWindows(*this, view).value(n - 1);
    if (!window) return nullptr;
    return index < 0 ? window->GetMainWidgetVTK() : window->GetWidgetVTK(index);
}

QColor TObject3D::GetHotSpotColor(const IxPlannerView* view, THotSpotType spot, int n, int index) const {
    if (m_layoutType != _WIZARD_DRAW_CPR_LAYOUT && spot != _CENTER_HOTSPOT) {
        if (const IxPlannerView* axis = GetAxis(view, n, spot, index)) return axis->GetViewColor();
    }
    return view->GetViewColor();
}

std::optional<HotSpot> TObject3D::GetHotSpot(const IxPlannerView* view, THotSpotType spot, int n, int index) const {
    const IxPresenterWindow* window = view->GetPresenterWindow();
    if (view->IsReportPage() || !window || window->GetMainWidgetVTK() != view) return std::nullopt;
    if (m_layoutType == _CPR_AIRWAYS_LAYOUT && spot != _AXIS_HOTSPOT) return std::nullopt;
    HotSpot place;
    VolumePoint origin = view->GetWidgetOrigin();
    if (spot == _CENTER_HOTSPOT) {
        place.InVolume = true;
        place.Centre = origin;
        return place;
    }
    const bool crossSection = spot == _CROSS_SECTION_HOTSPOT;
    // For a thickness spot, index is a factor for the offset and not a view number, so -1 asks for
    // the main view there.
    const IxPlannerView* axis = GetAxis(view, n, spot, crossSection ? index : -1);
    if (!axis) return std::nullopt;
    const VolumeVector across = axis->GetWidgetNormal(), normal = view->GetWidgetNormal();
    VolumeVector along;
    // The line lies in both planes, so it runs at right angles to both normals. Parallel planes
    // give a zero vector: both ends then coincide and no spot comes out.
    planner::VectorProd(across, normal, along);
    if (crossSection) {
        origin = axis->GetWidgetOrigin();
        if (view->GetImageType() == TImageType::Axial && m_host.IsCPRLayout()) {
            place.First = view->ProjectToPlane(origin);
            place.Second = view->ProjectToPlane(origin - along * 10);
            return place;
        }
    } else if (spot == _THICKNESS_HOTSPOT) {
        const TFilterMode filter = axis->GetFilterMode();
        if (filter == TFilterMode::MPR || filter == TFilterMode::SCT || IsRadiograph(filter)) return std::nullopt;
        // Half the slab's thickness per index: a thickness of 8 moves the line by 4 for index 1
        // and by -4 for index -1.
        origin = origin + across * (axis->GetFilterThickness() * index * 0.5);
    }
    const DisplayPoint from = view->ProjectToPlane(origin + along * 100),
                       to = view->ProjectToPlane(origin - along * 100);
    const QSize size = view->DisplaySize();
    // The last pixel is size - 1, so a display 100 wide clips the line at 0 and 99.
    const QRectF inside(0, 0, size.width() - 1, size.height() - 1);
    if (!planner::Line_Rect_Intersect(from, to, inside, place.First, place.Second)) return std::nullopt;
    const double length = planner::Distance2D(place.First, place.Second);
    if (length < 1e-6) return std::nullopt;
    if (spot == _ROTATE_HOTSPOT) planner::ResizeLine2D(place.First, place.Second, length - 90, 0);
    return place;
}

int TObject3D::GetCrossCount(const IxPlannerView* view, int& n) const {
    const auto windows = SliceWindows(*this, view);
    for (int i = 0; i < windows.size(); ++i) {
        if (windows[i]->GetCrossSectionCount() < 2) continue;
        // n is written only when such a window is found. It counts from 1, as GetAxis expects;
        // with a result of 1 the caller's value stays.
        n = i + 1;
        return windows[i]->GetCrossSectionCount();
    }
    return 1;
}

int TObject3D::GetSenderCrossCount(const IxPlannerView* view) const {
    const IxPresenterWindow* window = WindowOf(*this, view);
    return window ? window->GetCrossSectionCount() : 1;
}

void TObject3D::SetCrossSpacing(const IxPlannerView* view, double spacing) {
    if (IxPresenterWindow* window = WindowOf(*this, view)) window->SetSpacing(spacing);
}
