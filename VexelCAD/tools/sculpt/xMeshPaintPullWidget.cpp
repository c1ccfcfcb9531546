#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"

#include <vtkTransform.h>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/deform/ComputeDistanceField.h"
#include "VexelCAD/views/xViewWidget.h"

using ml::vec3d;
using ml::vec3f;

namespace {

constexpr double HandleRadius = 0.8;

}  // namespace

xMeshPaintPullWidget::xMeshPaintPullWidget(xMeshLabel* object)
    : xReshapeWidget(object), m_object(object), m_alive(object->track_lifetime()) {
    m_parts.Add(m_tints, m_handleActor);
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_remembered.Keep(m_params.LocalityScale, "LocalityScale");
    m_params.ToolSize.ChangedCallback = [this](float size, float) {
        for (Region& region : m_regions) region.area->SetToolSize(size / 2);
    };
    m_params.LocalityScale.ChangedCallback = [this](float, float) { CancelPull(); };
    const auto bind = [this](params::Button& button, auto&& action) {
        button.InvokeCallback = [this, action] {
            CancelPull();
            action();
        };
    };
    bind(m_params.BrushMode, [this] { SetMarkMode(TAreaSelectionMode::Brush); });
    bind(m_params.LassoMode, [this] { SetMarkMode(TAreaSelectionMode::Lasso); });
    bind(m_params.PaintMoving, [this] { SetPaintMode(TPaintMode::Moving); });
    bind(m_params.PaintFixed, [this] { SetPaintMode(TPaintMode::Fixed); });
    bind(m_params.Reset, [this] { ResetMasks(); });
    bind(m_params.Invert, [this] { SwapRegionMasks(); });
    bind(m_params.Cancel, [] {});
    m_params.PullMovingParts.InvokeCallback = [this] { IsInStroke() ? CancelPull() : BeginPull(); };
    SetHint(QObject::tr("Paint what moves, then press Transform and drag the ball."));
    m_params.Apply.InvokeCallback = [this] { ApplyPull(); };

    m_tints.Add(m_regions[0].tint, xColor(1, 1, 0, 0.4f))->SetUserTransform(object->GetTransform());
    m_tints.Add(m_regions[1].tint, xColor(0.1f, 0.2f, 1, 0.4f))->SetUserTransform(object->GetTransform());
    m_handleActor.Add(m_ball, xColor(0.22f, 0.87f, 0.13f));
    MakeRegions();
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { ShowTints(); });
}

xMeshPaintPullWidget::~xMeshPaintPullWidget() {
    xDocument::GetUndoManager()->UnregisterLambda(this);
    EndStroke(false);
    xDocument::GetUndoManager()->Remove(&m_marks, false);
}

void xMeshPaintPullWidget::MakeRegions() {
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    for (Region& region : m_regions) {
        const auto scalars = region.area ? region.area->GetScalars() : std::vector<float>();
        m_parts.Remove(region.area);
        region.area = m_parts.Own(std::make_unique<xAreaSelectionWidget>(m_object, &m_marks, m_markMode));
        region.area->SetToolSize(m_params.ToolSize.Value / 2);
        region.area->SetScalars(scalars);
    }
    m_time = m_object->GetMesh()->structure_mod_time();
    ShowTints();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshPaintPullWidget::ShowTints() {
    if (!m_alive) return;
    for (Region& region : m_regions) {
        region.tint->Initialize();
        const auto& scalars = region.area->GetScalars();
        ml::vtk::poly::scalar_cutter cutter;
        if (static_cast<long long>(scalars.size()) != m_object->GetMesh()->GetNumberOfPoints() ||
            std::none_of(scalars.begin(), scalars.end(), [](float value) { return value < 0; }) ||
            !cutter.build<float>(m_object->GetMesh(), scalars, 0))
            continue;
        const auto part = MakePolyData();
        if (!part->Adopt(cutter.take(ml::csg::classification::below, false).mesh)) continue;
        part->ComputeNormals(false);
        // Above the surface, and above the shade that marks the part.
        constexpr float Lift = 0.06f;
        const auto* normal = reinterpret_cast<const vec3f*>(part->GetPointNormalsPointer());
        for (vec3f& point : part->Points()) point += *normal++ * Lift;
        region.tint->ShallowCopy(part.get());
    }
    UpdateButtons();
}

void xMeshPaintPullWidget::UpdateButtons() {
    const bool pulls = IsInStroke();
    for (const Region& region : m_regions) m_parts.SetActive(region.area, !pulls && region.area == &Active());
    m_params.SetBrushModeState(m_markMode == TAreaSelectionMode::Brush);
    m_params.SetLassoModeState(m_markMode == TAreaSelectionMode::Lasso);
    m_params.SetPaintMovingState(m_paintMode == TPaintMode::Moving);
    m_params.SetPaintFixedState(m_paintMode == TPaintMode::Fixed);
    m_params.SetPullMovingPartsState(pulls);
    m_params.SetPullMovingPartsEnable(m_regions[0].area->IsSelectionValid());
    m_params.SetApplyEnable(pulls);
    m_params.SetCancelEnable(pulls);
}

void xMeshPaintPullWidget::SetMarkMode(TAreaSelectionMode mode) {
    m_markMode = mode;
    for (Region& region : m_regions) region.area->SetMode(mode);
    UpdateButtons();
}

void xMeshPaintPullWidget::SetPaintMode(TPaintMode mode) {
    Active().OnLeave(nullptr);
    m_paintMode = mode;
    UpdateButtons();
}

void xMeshPaintPullWidget::ResetMasks() {
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    for (Region& region : m_regions) region.area->ClearSelection();
    ShowTints();
}

void xMeshPaintPullWidget::SwapRegionMasks() {
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    const auto moving = m_regions[0].area->GetScalars();
    m_regions[0].area->SetScalars(m_regions[1].area->GetScalars());
    m_regions[1].area->SetScalars(moving);
    ShowTints();
}

std::vector<float> xMeshPaintPullWidget::GetInfluence() const {
    const auto& moving = m_regions[0].area->GetScalars();
    const auto& fixed = m_regions[1].area->GetScalars();
    std::vector<long long> seeds, ends;
    for (std::size_t i = 0; i < moving.size(); ++i)
        if (moving[i] < 0)
            seeds.push_back(static_cast<long long>(i));
        else if (fixed[i] < 0)
            ends.push_back(static_cast<long long>(i));
    if (seeds.empty()) return {};
    double bounds[6];
    m_object->GetMesh()->GetBounds(bounds);
    const vec3d size(bounds[1] - bounds[0], bounds[3] - bounds[2], bounds[5] - bounds[4]);
    vec3d placed;
    m_object->GetTransform()->TransformVector(size.data(), placed.data());
    const float reach = std::max(1e-3f, static_cast<float>(length(placed)) / 2 * m_params.LocalityScale.Value);
    std::vector<float> near, far;
    xMeshLibrary::ComputeDistanceFieldFromPoints(m_object->GetMesh(), seeds, near, reach, m_object->GetTransform());
    if (!ends.empty())
        xMeshLibrary::ComputeDistanceFieldFromPoints(m_object->GetMesh(), ends, far, reach, m_object->GetTransform());
    std::vector<float> influence(moving.size());
    for (std::size_t i = 0; i < influence.size(); ++i) {
        float share = 1 - near[i] / reach;
        if (!far.empty()) share = std::min(share, far[i] / std::max(near[i] + far[i], 1e-6f));
        influence[i] = moving[i] < 0 ? 1 : std::max(0.f, share * share * (3 - 2 * share));
    }
    return influence;
}

void xMeshPaintPullWidget::BeginPull() {
    if (!m_alive || IsInStroke() || m_object->GetLocked() || !(m_object->GetFreeformOptions() & MayPull)) return;
    const std::vector<float> influence = GetInfluence();
    if (influence.empty()) return;
    const auto& protection = m_object->GetProtectionMask();
    const auto points = m_object->GetMesh()->Points();
    std::vector<int> ids;
    std::vector<float> weights;
    vec3d middle;
    int count = 0;
    for (std::size_t i = 0; i < influence.size(); ++i) {
        if (influence[i] <= 0 || (i < protection.size() && protection[i])) continue;
        ids.push_back(static_cast<int>(i));
        weights.push_back(influence[i]);
        if (influence[i] < 1) continue;
        middle += vec3d(points[i]);
        ++count;
    }
    if (count == 0) return;
    BeginStroke(GetLabel());
    const auto mesh = Sculpt(m_object);
    Join(*mesh, nullptr);
    mesh->GetTool().hold(std::move(ids), std::move(weights));
    m_handle = mesh->ToWorld(vec3f(middle / count));
    Active().OnLeave(nullptr);
    ShowHandle();
    UpdateButtons();
}

void xMeshPaintPullWidget::EndPull(bool keep) {
    if (!IsInStroke()) return;
    m_dragging = false;
    EndStroke(keep);
    ShowHandle();
    if (m_alive) MakeRegions();
}

void xMeshPaintPullWidget::ShowHandle() {
    shapes::SetBalls(m_ball, IsInStroke() ? std::vector{m_handle} : std::vector<vec3d>(), HandleRadius);
    xDocument::GetDocumentState()->SceneRefresh();
}

bool xMeshPaintPullWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive) return false;
    if (!IsInStroke()) {
        if (m_time != m_object->GetMesh()->structure_mod_time()) MakeRegions();
        return xReshapeWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
    }
    if (!m_dragging) return false;
    const vec3d target = view->DisplayToWorld(x, y, &m_handle);
    const auto mesh = Sculpt(m_object);
    mesh->GetTool().LocalTranslate(mesh->WayToMesh(target - m_handle));
    mesh->Refresh(view);
    m_handle = target;
    ShowHandle();
    return true;
}

bool xMeshPaintPullWidget::OnMouseLeftBeginDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive) return false;
    if (!IsInStroke()) return xReshapeWidget::OnMouseLeftBeginDrag(x, y, keys, view);
    m_dragging = distance(view->DisplayToWorld(x, y, &m_handle), m_handle) < HandleRadius;
    return m_dragging;
}

bool xMeshPaintPullWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive) return false;
    if (!IsInStroke()) return xReshapeWidget::OnMouseLeftEndDrag(x, y, keys, view);
    return std::exchange(m_dragging, false);
}

bool xMeshPaintPullWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    const auto& size = m_params.ToolSize;
    m_params.SetToolSizeEmit(size.Value + 2 * static_cast<float>(steps) * size.Step, true);
    return true;
}
