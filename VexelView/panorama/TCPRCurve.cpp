/*
 * Turns the drawn points into a panorama and keeps the curve's lines in step with it. CalculateCPR
 * builds m_inputSpline, hands it to the panoramic view, and draws the samples that come back from
 * the view's reslicer. CreateSpline adds SetFixedCurve, which makes that result the zero for later
 * shifts; the point edits here all end up there. Without a view the input spline is still built,
 * but GetSpline stays null.
 */
#include "VexelView/panorama/TCPRCurve.h"

#include <algorithm>

#include "VexelView/core/TRawData.h"
#include "VexelView/panorama/PanoramaScout.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCurveVTK.h"
#include "VexelView/panorama/xViewWidgetCPR.h"

using namespace views;

TCPRCurve::TCPRCurve(PlannerHost& host)
    : TCurve3D(host), m_line(std::make_unique<TCurveVTK>(nullptr, _CPR_CURVE_OBJECT)) {
    SetType(_CPR_CURVE_OBJECT);
    SetSubType(_CPR_DENTAL_OBJECT);
    SetOriginalColor(Qt::magenta);
}

TCPRCurve::~TCPRCurve() {
    // This runs before the members are destroyed, so the view gets a null curve while
    // m_inputSpline, whose address CalculateCPR gave it, still exists.
    if (m_view && IsVisible()) m_view->UpdateImage(nullptr, true);
}

void TCPRCurve::ConnectToWidget(xViewWidgetCPR* view) {
    // Connecting the same view again would make one SlabChanged run UpdateMIPCurves twice.
    if (view == m_view.get()) return;
    if (m_view) disconnect(m_view.get(), nullptr, this, nullptr);
    m_view = view;
    if (view) connect(view, &xViewWidgetCPR::SlabChanged, this, &TCPRCurve::UpdateMIPCurves);
}
xViewWidgetCPR* TCPRCurve::CPRView() const {
    return m_view.get();
}

// The curve.

const TCurveSource* TCPRCurve::GetSpline() const {
    return m_view ? &m_view->GetReslicer() : nullptr;
}

int TCPRCurve::GetSplinePointCount() const {
    return GetSpline() ? GetSpline()->Count() : 0;
}

MmLength TCPRCurve::GetCurveLength() const {
    return GetLength();
}

IxPlannerView* TCPRCurve::MainView(TImageType type) const {
    const IxPresenterWindow* const window = Host().FindPresenterWindow(type, true);
    return window ? window->GetMainWidgetVTK() : nullptr;
}

void TCPRCurve::CrateInputSpline() {
    const bool airway = GetSubType() == _CPR_AIRWAYS_OBJECT;
    const IxPlannerView* const view = MainView(airway ? TImageType::Sagittal : TImageType::Axial);
    const VolumeVector up = view ? view->GetWidgetNormal() : VolumeVector{{0, 0, 1}};
    std::vector<VolumePoint> points = Points();
    // Only the copy is reversed. Points() keeps the order of drawing, so indices into it can run
    // against those of m_inputSpline.
    if (RunsBackwards()) std::reverse(points.begin(), points.end());
    m_inputSpline.SetSimpleSpline(points, up);
}

void TCPRCurve::CalculateCPR(bool keepZoom) {
    CrateInputSpline();
    if (!m_view) return;
    // CrateInputSpline has just made the binormals afresh, so the whole angle is applied each time
    // and doesn't add up over repeated calls.
    m_inputSpline.TurnBinormals(m_angle);
    m_view->UpdateImage(&m_inputSpline, keepZoom);
    m_line->CreateCPRCurveRepresentation(GetSpline()->Points(), 0.5, m_owner.Normal, 0, 0);
    UpdateMIPCurves();
}

void TCPRCurve::CreateSpline() {
    CalculateCPR(false);
    SetFixedCurve();
}

void TCPRCurve::SetFixedCurve() {
    // A single point gives an empty spline. The former fixed curves and offset then stay as they
    // are.
    if (m_inputSpline.Count() < 2 || !GetSpline()) return;
    m_fixedInput.GetCopy(m_inputSpline);
    m_fixedCPR.GetCopy(*GetSpline());
    m_offset = 0;
    Reset(1);
}

void TCPRCurve::UpdateMIPCurves() {
    const bool slab = m_view && m_view->GetFilterMode() != TFilterMode::MPR;
    for (int side = 0; side < 2; ++side) {
        auto& border = m_slab[side];
        if (!slab) {
            border.reset();
            continue;
        }
        if (!border) border = std::make_unique<TCurveVTK>(nullptr, _CPR_CURVE_OBJECT);
        // The borders lie half the thickness to either side: a slab of 10 gives offsets 5 and -5.
        const double offset = m_view->GetFilterThickness() / 2;
        border->CreateCPRCurveRepresentation(GetSpline()->Points(), 0.5, m_owner.Normal, side ? -offset : offset, 10);
        border->SetCurveColor(Qt::white, IsVisible());
    }
}

// Input points.

bool TCPRCurve::AppendPoint(double x, double y, IxPlannerView* view) {
    return AppendPoint(view->DisplayToWorld(x, y));
}

bool TCPRCurve::AppendPoint(const VolumePoint& point) {
    // This precedes the append because CreateSpline draws the line with m_owner.Normal.
    if (GetLayoutType() == _WIZARD_DRAW_CPR_LAYOUT || GetLayoutType() == _CPR_DENTAL_LAYOUT) SaveAxialOwner();
    if (!TCurve3D::AppendPoint(point)) return false;
    CreateSpline();
    return true;
}

void TCPRCurve::DeletePoint(int index) {
    // The base checks the range too but returns nothing, so without this test DeleteLastPoint on
    // an empty curve (index -1) would still recompute and notify.
    if (index < 0 || index >= GetPointCount()) return;
    TCurve3D::DeletePoint(index);
    CreateSpline();
    PointsChanged();
    DrawOwnerImages(0);
    Host().OnItemChange(this, false);
    Host().UpdateToolbar();
}

void TCPRCurve::MoveInputPoint(int index, double x0, double y0, double x1, double y1, IxPlannerView* view) {
    TCurve3D::MoveInputPoint(index, x0, y0, x1, y1, view);
    CreateSpline();
}

void TCPRCurve::CreateCPRFormPoints(const std::vector<VoxelPoint>& points) {
    std::vector<VolumePoint> places;
    for (const VoxelPoint& point : points) places.push_back(Host().Volume()->ConvertRaw_3D(point));
    // Points beyond the limit are dropped from the end: of 600, the first 500 remain.
    places.resize(std::min<std::size_t>(places.size(), MaxInputPoints));
    EndDraw();
    SetPoints(std::move(places));
}
