/*
 * Lets the user mark two regions of a mesh and drag the first while the second stays put. A mark
 * is one number per point, negative inside, held by two selection areas that exist only between
 * pulls. BeginPull turns the marks into masks, puts them aside in the regions and gives the
 * handles a separate hand object to move. Follow carries the hand's motion over to the mesh, both
 * from the handles and from the undo manager's lambda. EndPull keeps or drops the result and makes
 * the areas again, so code that touches an area must first rule out a pull.
 */
#include "VexelCAD/tools/sculpt/xMeshPaintPullWidget.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include <cmath>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/volume/affine.h"
#include "VexelCAD/tools/base/OwnLength.h"
#include "VexelCAD/tools/base/ToolLock.h"
#include "VexelCAD/views/xViewWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

using ml::vec3d;
using ml::vec3f;

/// What a stroke in one region took from the other.
class TakenMarks : public xWidgetUndo {
public:
    // Takes the scalars from before the change. The area must outlive the step, which is why
    // RemoveRegions clears the history before it destroys the areas.
    TakenMarks(xAreaSelectionWidget* area, std::vector<float> before) : m_area(area), m_kept(std::move(before)) {}
    // Swaps the kept scalars with the current ones, so m_kept then holds what the next call puts
    // back and redo can be the same call.
    void OnUndo() override {
        std::vector<float> now = m_area->GetScalars();
        m_area->SetScalars(std::move(m_kept));
        m_kept = std::move(now);
    }
    void OnRedo() override { OnUndo(); }
    // In thousands of bytes, rounded down: 500,000 points of 4 bytes give 2000.
    unsigned long long GetMemory() const override { return m_kept.size() * sizeof(float) / 1000; }

private:
    xAreaSelectionWidget* m_area;
    std::vector<float> m_kept;
};

xMeshPaintPullWidget::xMeshPaintPullWidget(xMeshLabel* object)
    : xReshapeWidget(object), m_object(object), m_alive(object->track_lifetime()) {
    m_parts.Add(m_tints);
    m_remembered.Keep(m_params.ToolSize, "ToolSize");
    m_remembered.Keep(m_params.LocalityScale, "LocalityScale");
    m_remembered.Keep(m_params.PlasticRegion, "PlasticRegion");
    m_params.ToolSize.ChangedCallback = [this](float size, float) {
        for (Region& region : m_regions)
            if (region.area) region.area->SetToolSize(size / 2);
    };
    m_params.FromView.ChangedCallback = [this](bool, bool) { SetMarkMode(m_markMode); };
    // BeginPull reads both values once, so a change ends the pull rather than let it go on with
    // the old ones.
    m_params.LocalityScale.ChangedCallback =
        m_params.PlasticRegion.ChangedCallback = [this](float, float) { CancelPull(); };
    // Ends a running pull before the action, because that brings back the areas which the actions
    // work on.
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
    // Empty because bind has already cancelled the pull.
    bind(m_params.Cancel, [] {});
    // The local bind would end the pull before IsPulling is asked, and a second press would start
    // a new pull instead of stopping. Apply below avoids it too, or nothing would be left to keep.
    Bind(m_params.PullMovingParts, [this] { IsPulling() ? CancelPull() : BeginPull(); });
    m_params.Apply.InvokeCallback = [this] { ApplyPull(); };

    m_tints.Add(m_regions[0].tint, xColor(1, 1, 0, 0.4f))->SetUserTransform(object->GetTransform());
    m_tints.Add(m_regions[1].tint, xColor(0.1f, 0.2f, 1, 0.4f))->SetUserTransform(object->GetTransform());
    MakeRegions();
    // During a pull a step may have changed the hand's matrix, otherwise the marks, so either the
    // surface or the tints are brought up to date.
    xDocument::GetUndoManager()->RegisterLambda(this, [this] { IsPulling() ? Follow() : ShowTints(); });
}

xMeshPaintPullWidget::~xMeshPaintPullWidget() {
    // The lambda captures this, so it has to go before the state it reads.
    xDocument::GetUndoManager()->UnregisterLambda(this);
    // Drops an unfinished pull. For a living object this makes the areas again, so the steps of
    // marking are removed after it.
    EndPull(false);
    xDocument::GetUndoManager()->Remove(&m_marks, false);
}

// Saves the marks in the regions for the next MakeRegions. The steps go first, since TakenMarks
// holds a bare pointer to an area.
void xMeshPaintPullWidget::RemoveRegions() {
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    for (Region& region : m_regions) {
        if (!region.area) continue;
        region.marked = region.area->GetScalars();
        m_parts.Remove(std::exchange(region.area, nullptr));
    }
}

void xMeshPaintPullWidget::MakeRegions() {
    RemoveRegions();
    for (Region& region : m_regions) {
        region.area =
            m_parts.Own(std::make_unique<xAreaSelectionWidget>(m_object, &m_marks, TAreaSelectionMode::Brush));
        // The parameter is a diameter and the area takes half of it: the default 10 gives 5.
        region.area->SetToolSize(m_params.ToolSize.Value / 2);
        region.area->SetScalars(std::move(region.marked));
    }
    // OnMouseMove compares this with the mesh to notice that the areas were made for an older
    // structure.
    m_time = m_object->GetMesh()->structure_mod_time();
    SetMarkMode(m_markMode);
    ShowTints();
    xDocument::GetDocumentState()->SceneRepaint();
}

// Cuts the mesh along the zero line of the scalars and shows the part below it. A region with no
// negative value, or whose scalars don't match the number of points, ends up with an empty tint
// because the old one is cleared first.
void xMeshPaintPullWidget::ShowTints() {
    if (!m_alive || !m_regions[0].area) return;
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
        // The lift below reads one normal for each point, so they must be computed after the cut.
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
    const bool pulls = IsPulling(), brushes = m_markMode == TAreaSelectionMode::Brush;
    // During a pull both areas are null, and the test keeps Active() from being evaluated then.
    for (const Region& region : m_regions)
        if (region.area) m_parts.SetActive(region.area, region.area == &Active());
    m_params.SetBrushModeState(brushes);
    m_params.SetLassoModeState(!brushes);
    m_params.SetPaintMovingState(m_paintMode == TPaintMode::Moving);
    m_params.SetPaintFixedState(m_paintMode == TPaintMode::Fixed);
    m_params.SetPullMovingPartsState(pulls);
    // The order matters: a pull has no areas, so the left side must spare the right one from being
    // evaluated.
    m_params.SetPullMovingPartsEnable(pulls || m_regions[0].area->IsSelectionValid());
    m_params.SetApplyEnable(pulls);
    m_params.SetCancelEnable(pulls);
    m_params.SetBrushModeEnable(!pulls);
    m_params.SetLassoModeEnable(!pulls);
    m_params.SetPaintMovingEnable(!pulls);
    m_params.SetPaintFixedEnable(!pulls);
    m_params.SetToolSizeEnable(!pulls && brushes);
    m_params.SetFromViewEnable(!pulls && brushes);
    m_params.SetResetEnable(!pulls);
    m_params.SetInvertEnable(!pulls);
    SetHint(pulls ? QObject::tr("Rings turn, cones and the ball move the part.")
                  : QObject::tr("Paint what moves, with Control the brush wipes. Then press Transform."));
}

// m_markMode keeps Brush or Lasso as chosen, and From View is worked out anew here. It changes the
// brush alone, so a lasso stays a lasso with the switch on.
void xMeshPaintPullWidget::SetMarkMode(TAreaSelectionMode mode) {
    m_markMode = mode;
    const bool seen = mode == TAreaSelectionMode::Brush && m_params.FromView.Value;
    for (Region& region : m_regions)
        if (region.area) region.area->SetMode(seen ? TAreaSelectionMode::FromView : mode);
    UpdateButtons();
}

void xMeshPaintPullWidget::SetPaintMode(TPaintMode mode) {
    // Active() depends on m_paintMode, so the old area is left before the mode changes.
    Active().OnLeave(nullptr);
    m_paintMode = mode;
    UpdateButtons();
}

void xMeshPaintPullWidget::ResetMasks() {
    // The steps hold scalars from before the reset, so undoing one later would bring back old
    // marks.
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    for (Region& region : m_regions) region.area->ClearSelection();
    ShowTints();
}

void xMeshPaintPullWidget::SwapRegionMasks() {
    xDocument::GetUndoManager()->Remove(&m_marks, false);
    // A copy, because the next line overwrites the scalars it comes from.
    const auto moving = m_regions[0].area->GetScalars();
    m_regions[0].area->SetScalars(m_regions[1].area->GetScalars());
    m_regions[1].area->SetScalars(moving);
    ShowTints();
}

// Gives points in both regions to the one just painted. Both areas must hold equally many scalars,
// as one index serves both.
void xMeshPaintPullWidget::Separate() {
    const std::vector<float>& taken = Active().GetScalars();
    xAreaSelectionWidget* const other = m_regions[1 - static_cast<int>(m_paintMode)].area;
    std::vector<float> left = other->GetScalars();
    bool overlap = false;
    for (std::size_t i = 0; i < left.size(); ++i) {
        overlap |= left[i] < 0 && taken[i] < 0;
        // Inside the new marks the other region is pushed out: -0.8 against -0.5 becomes 0.5. Near
        // them its edge is drawn in: -0.8 against 0.3 becomes -0.3. A value of 1 or more changes
        // nothing.
        left[i] = std::max(left[i], taken[i] < 1 ? -taken[i] : left[i]);
    }
    xUndoManager& history = *xDocument::GetUndoManager();
    if (!overlap || !history.Merge()) return;
    // Copies the old scalars before they are replaced, so that undo can return them.
    history.Add(&m_marks, std::make_unique<TakenMarks>(other, other->GetScalars()));
    other->SetScalars(std::move(left));
    history.Pop();
}

vec3d xMeshPaintPullWidget::GetHandle() const {
    vec3d place;
    if (m_hand) m_hand->GetTransform()->TransformPoint(m_hand->GetOrigin().data(), place.data());
    return place;
}

void xMeshPaintPullWidget::BeginPull() {
    if (!m_alive || IsPulling() || m_object->GetLocked() || !(m_object->GetFreeformOptions() & MayPull)) return;
    const auto inside = [](const Region& region) {
        PulledSurface::Mask mask;
        for (const float value : region.area->GetScalars()) mask.push_back(value < 0);
        return mask;
    };
    PulledSurface::Mask moving = inside(m_regions[0]), fixed = inside(m_regions[1]);
    const auto& protection = m_object->GetProtectionMask();
    // Protected points count as fixed. The protection mask may be shorter than the marks, and
    // points beyond its end keep their own.
    for (std::size_t i = 0; i < std::min(fixed.size(), protection.size()); ++i) fixed[i] |= protection[i];
    const xPolyDataPtr mesh = MakePolyData();
    m_object->GetMesh(mesh.get());
    const PulledSurface::Options options{m_params.LocalityScale.Value, OwnLength(*m_object, m_params.ToolSize.Value),
                                         OwnLength(*m_object, m_params.PlasticRegion.Value)};
    const ToolLock lock(m_toolLayer);
    auto prepared =
        RunWithProgress(QObject::tr("Preparing Transform"), [&](Job& job) -> Result<std::unique_ptr<PulledSurface>> {
            return PulledSurface::Prepare(mesh.get(), moving, fixed, options, job);
        });
    // Nothing of the widget's state has changed up to here, so a failure leaves the marks ready
    // for another try. The object is checked again because it may have gone during the
    // preparation.
    if (!Succeeded(prepared, GetLabel()) || !*prepared || !m_alive) return;

    const xPolyDataPtr part = MakePolyData();
    part->ShallowCopy(m_regions[0].tint);
    RemoveRegions();
    m_pulled = std::move(*prepared);
    Join(*Sculpt(m_object), nullptr);
    m_hand = std::make_unique<xMeshLabel>(QObject::tr("Paint & Transform Handle"), TCADObjectType::Model, -1,
                                          part.get(), false, RenderInView);
    // The hand starts with the object's matrix, so the motion between them starts as identity.
    // m_followed gets the same matrix, and Follow does nothing until the hand moves.
    m_hand->SetMatrix(m_object->GetTransform()->GetMatrix());
    m_hand->SetOrigin(m_pulled->GetMiddle().data());
    m_followed->DeepCopy(m_hand->GetTransform()->GetMatrix());
    // The yellow tint now goes with the hand instead of the object.
    m_tints.Get(0)->SetUserTransform(m_hand->GetTransform());
    m_handles = m_parts.Own(std::make_unique<xMeshLabelTransformWidget>(m_hand.get()));
    m_handles->SetOriginTranslationOptions(7);
    // Turning parts that don't hang together would tear at what lies between them.
    m_handles->SetRotationOptions(m_pulled->GetParts() > 1 ? 0 : 15);
    m_handles->OnTransformChanged = [this](vtkTransform*) { Follow(); };
    UpdateButtons();
    xDocument::GetDocumentState()->SceneRepaint();
}

void xMeshPaintPullWidget::Follow() {
    if (!m_alive || !m_hand) return;
    vtkMatrix4x4* const now = m_hand->GetTransform()->GetMatrix();
    // Undo steps that leave the hand alone also lead here, and need no new surface.
    if (std::equal(now->GetData(), now->GetData() + 16, m_followed->GetData())) return;
    m_followed->DeepCopy(now);
    const auto mesh = Sculpt(m_object);
    if (!mesh->IsCurrent()) return;
    vtkNew<vtkMatrix4x4> motion;
    // Expresses the hand's motion in the object's own coordinates. With an unturned object at x =
    // 10 and the hand dragged to x = 15, points move by -10 + 15 = 5.
    vtkMatrix4x4::Multiply4x4(m_object->GetInverseTransform()->GetMatrix(), now, motion);
    if (!m_pulled->Move([&](const vec3d& p) { return ml::voxel::moved(motion->GetData(), p); })) return;
    std::vector<vec3f> places;
    for (const int point : m_pulled->GetChanged()) places.emplace_back(m_pulled->GetPlace(point));
    mesh->GetTool().place(m_pulled->GetChanged(), places);
    xDocument::GetDocumentState()->SceneRefresh();
}

void xMeshPaintPullWidget::EndPull(bool keep) {
    if (!IsPulling()) return;
    // From here IsPulling is false, so a nested call returns at once and the buttons show the
    // state without a pull.
    m_pulled.reset();
    const auto& history = xDocument::GetUndoManager();
    // The drags' steps belong to the hand, so they leave the history before it is destroyed.
    history->Remove(static_cast<xUndo*>(m_hand.get()), false);
    if (m_alive) {
        const xUndoStep step(history.get(), GetLabel(), TUndoEvent::Refresh);
        Sculpt(m_object)->EndStroke(keep);
    }
    // The handles point to the hand and must go before it.
    m_parts.Remove(std::exchange(m_handles, nullptr));
    m_hand.reset();
    if (!m_alive) return;
    m_tints.Get(0)->SetUserTransform(m_object->GetTransform());
    MakeRegions();
}

bool xMeshPaintPullWidget::OnMouseMove(int x, int y, int lastX, int lastY, TModifierKeys keys, xViewWidget* view) {
    if (!m_alive) return false;
    if (!IsPulling() && m_time != m_object->GetMesh()->structure_mod_time()) MakeRegions();
    return xReshapeWidget::OnMouseMove(x, y, lastX, lastY, keys, view);
}

bool xMeshPaintPullWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    // The areas must finish the stroke first, as Separate reads its final scalars.
    const bool used = xReshapeWidget::OnMouseLeftEndDrag(x, y, keys, view);
    if (used && m_alive && !IsPulling()) Separate();
    return used;
}

bool xMeshPaintPullWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget*) {
    if (keys != TModifierKeys::Shift) return false;
    const auto& size = m_params.ToolSize;
    // One wheel step changes the size by two parameter steps: from 10 to 10 + 2 * 1 * 0.5 = 11.
    m_params.SetToolSizeEmit(size.Value + 2 * static_cast<float>(steps) * size.Step, true);
    return true;
}
