#include "VexelView/panorama/TCPRCurve.h"

#include <vtkTransform.h>

#include <algorithm>
#include <cmath>

#include "VexelView/core/TRawData.h"
#include "VexelView/core/VectorMath.h"
#include "VexelView/panorama/TCPRReslicer.h"
#include "VexelView/panorama/TCurveVTK.h"
#include "VexelView/panorama/xViewWidgetCPR.h"
#include "foundation/settings/xIni.h"

using namespace views;

TCPRCurve::TCPRCurve(PlannerHost& host)
    : TCurve3D(host), m_line(std::make_unique<TCurveVTK>(nullptr, _CPR_CURVE_OBJECT)) {
    SetType(_CPR_CURVE_OBJECT);
    SetSubType(_CPR_DENTAL_OBJECT);
    SetOriginalColor(Qt::magenta);
}

TCPRCurve::~TCPRCurve() {
    if (m_view && IsVisible()) m_view->UpdateImage(nullptr, true);
}

void TCPRCurve::ConnectToWidget(xViewWidgetCPR* view) {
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

static IxPlannerView* MainView(const PlannerHost& host, TImageType type) {
    const IxPresenterWindow* const window = host.FindPresenterWindow(type, true);
    return window ? window->GetMainWidgetVTK() : nullptr;
}

void TCPRCurve::CrateInputSpline() {
    const bool airway = GetSubType() == _CPR_AIRWAYS_OBJECT;
    const IxPlannerView* const view = MainView(Host(), airway ? TImageType::Sagittal : TImageType::Axial);
    const VolumeVector up = view ? view->GetWidgetNormal() : VolumeVector{{0, 0, 1}};
    std::vector<VolumePoint> points = Points();
    if (RunsBackwards()) std::reverse(points.begin(), points.end());
    m_inputSpline.SetSimpleSpline(points, up);
}

void TCPRCurve::CalculateCPR(bool keepZoom) {
    CrateInputSpline();
    if (!m_view) return;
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
    if (GetLayoutType() == _WIZARD_DRAW_CPR_LAYOUT || GetLayoutType() == _CPR_DENTAL_LAYOUT) SaveAxialOwner();
    if (!TCurve3D::AppendPoint(point)) return false;
    CreateSpline();
    return true;
}

void TCPRCurve::DeletePoint(int index) {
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
    places.resize(std::min<std::size_t>(places.size(), MaxInputPoints));
    EndDraw();
    SetPoints(std::move(places));
}

// Editing along the sampled curve.

bool TCPRCurve::RunsBackwards() const {
    return GetSubType() == _CPR_DENTAL_OBJECT && GetPointCount() > 1 && Points().front().v[0] > Points().back().v[0];
}

int TCPRCurve::PlaceBefore(int sample, int near) const {
    const bool after = GetSpline()->FindNearestPoint(m_inputSpline.Points()[near]) < sample;
    const int place = after ? near + 1 : near;
    return RunsBackwards() ? GetPointCount() - place : place;
}

void TCPRCurve::InsertPointAtSplineIndex3D(int index) {
    if (index < 0 || index >= GetSplinePointCount() || m_inputSpline.Count() < 2) return;
    const VolumePoint point = GetSpline()->Points()[index];
    if (InsertPoint3D(point, PlaceBefore(index, m_inputSpline.FindNearestPoint(point)))) CrateInputSpline();
}

void TCPRCurve::AdjustCurvePoint(const VolumePoint& from, const VolumePoint& to) {
    const TCurveSource* const curve = GetSpline();
    if (!curve || curve->Count() == 0 || m_inputSpline.Count() < 2 || !Host().Volume()) return;
    const VolumePoint start = m_owner.Project(from), end = m_owner.Project(to);
    const int near = m_inputSpline.FindNearestPoint(start);
    const double away = Host().Volume()->ConvertScalar3D_mm({Length(m_inputSpline.Points()[near] - start)}).mm;
    if (away > 20) {
        if (!InsertPoint3D(end, PlaceBefore(curve->FindNearestPoint(start), near))) return;
    } else {
        SetPoint(RunsBackwards() ? GetPointCount() - 1 - near : near, end);
    }
    CreateSpline();
    PointsChanged();
    DrawOwnerImages(0);
}

// The origin, and shifts towards cheek and tongue.

void TCPRCurve::Reset(int) {
    if (m_fixedCPR.Count() > 1) m_fixedOriginIndex = m_originIndex = m_fixedCPR.Count() / 2;
}

void TCPRCurve::SetCurveOrigin(int index) {
    m_originIndex = index;
    const int count = GetSplinePointCount();
    m_fixedOriginIndex = count > 0 ? int(double(m_fixedCPR.Count()) * index / count) : 0;
}

VolumePoint TCPRCurve::GetShiftOrigin() {
    const int count = GetSplinePointCount();
    if (count == 0 || m_fixedCPR.Count() == 0) return {};
    m_originIndex = GetSpline()->TrimIndex(int(double(count) * m_fixedOriginIndex / m_fixedCPR.Count()));
    return GetSpline()->Points()[m_originIndex];
}

bool TCPRCurve::ShiftCurve(double delta) {
    if (GetPointCount() < 2 || m_fixedInput.Count() != GetPointCount() || GetSplinePointCount() == 0) return true;
    const double limit = Host().Volume()->ConvertScalar_mm_3D({10}).units;
    if (m_offset == (delta >= 0 ? limit : -limit)) return false;
    const VolumePoint before = GetSpline()->Points()[GetSpline()->TrimIndex(m_originIndex)];
    m_offset = std::clamp(m_offset + delta, -limit, limit);
    const bool backwards = RunsBackwards();
    for (int i = 0; i < GetPointCount(); ++i) {
        SetPoint(backwards ? GetPointCount() - 1 - i : i,
                 m_fixedInput.Points()[i] + m_fixedInput.Normals()[i] * m_offset);
    }
    CalculateCPR(true);
    const VolumePoint after = GetShiftOrigin();
    m_view->SetWidgetOrigin(m_view->GetWidgetOrigin() + (after - before));
    PointsChanged();
    return true;
}

void TCPRCurve::ResetOffset() {
    m_offset = 0;
    ShiftCurve(0);
}

// The surface.

int TCPRCurve::GetCPRAngleSliderPos() const {
    return int(std::floor(planner::GetDegFromRadians(m_angle) + 180 + 1e-9));
}

double TCPRCurve::GetCPRHeight() const {
    return m_view ? m_view->GetCPRHeight() : 0;
}

void TCPRCurve::SetCPRHeight(double mm) {
    if (!m_view || !Host().Volume()) return;
    const double whole = Host().Volume()->ConvertScalar3D_mm({Host().Volume()->Get3DDims()[2]}).mm;
    const double height = std::clamp(mm, whole / 4, whole * 2);
    m_view->SetCPRHeight(height);
    WriteFloatSetting({}, "CPRHeight", height);
}

std::array<std::vector<VolumePoint>, 2> TCPRCurve::GetHeightCurves() const {
    std::array<std::vector<VolumePoint>, 2> edges;
    if (!GetSpline() || !Host().Volume()) return edges;
    const double half = Host().Volume()->ConvertScalar_mm_3D({GetCPRHeight() / 2}).units;
    for (int i = 0; i < GetSplinePointCount(); ++i) {
        const CurveFrame frame = GetSpline()->GetCrossImageVectors(i);
        edges[0].push_back(frame.Point + frame.Binormal * half);
        edges[1].push_back(frame.Point - frame.Binormal * half);
    }
    return edges;
}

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
    SaveOwner(MainView(Host(), TImageType::Axial));
}

static void Place(IxPlannerView* view, const ViewPlane& plane) {
    if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view)) widget->SetWidgetPosition3D(plane);
}

void TCPRCurve::SetOwner(const VolumePoint& origin, const VolumeVector& normal) {
    const VolumeVector down = normal.v[2] > 0 ? -normal : normal;
    m_owner.Tangent = Unit(Cross(down, {{0, 1, 0}}));
    m_owner.ViewUp = Unit(Cross(m_owner.Tangent, down));
    m_owner.Normal = -down;
    m_owner.Origin = origin;
    m_ownerSaved = true;
    Place(MainView(Host(), TImageType::Axial), m_owner);
}

void TCPRCurve::UpdateOwner(IxPlannerView* view) const {
    if (m_ownerSaved) {
        Place(view, m_owner);
    } else if (auto* const widget = dynamic_cast<xViewWidgetBase*>(view)) {
        widget->ResetPlane();
    }
}

void TCPRCurve::ResetOwner(IxPlannerView* view) {
    ProjectInputPoints(*view);
    SaveOwner(view);
    CreateSpline();
}

void TCPRCurve::TransfromCPR(vtkTransform* transform) {
    transform->Update();
    for (VolumePoint& point : Points()) transform->InternalTransformPoint(point.v, point.v);
    transform->InternalTransformPoint(m_owner.Origin.v, m_owner.Origin.v);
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
    const bool shown = event != TViewEvent::Destroyed && IsVisible() && IsVisibleOnSender(view);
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
           "pressing CPR button."));
}

void TCPRCurve::EndDraw() {
    TCurve3D::EndDraw();
    Reset(1);
    if (IsVisible() && GetSubType() == _CPR_DENTAL_OBJECT) SaveAxialOwner();
    Host().UpdateToolbar();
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
        m_ownerSaved = document.GetVector(prefix + "OWNER_O::", owner.Origin.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_N::", owner.Normal.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_S::", owner.ViewUp.v, 3) == 0 &&
                       document.GetVector(prefix + "OWNER_T::", owner.Tangent.v, 3) == 0;
        if (m_ownerSaved) m_owner = owner;
    }
    m_jawSide = 1;
    document.GetData(prefix + "Maxiilla_0_Mandibla::", m_jawSide);
    SetOriginalColor(Qt::magenta);
    SetVisible(false);
    SetModified(false);
    return {};
}
