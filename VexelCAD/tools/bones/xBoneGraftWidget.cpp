/*
 * Lets the user mark areas on a bone, lay a pattern on them if wanted, and passes both with the
 * panel's values to the Create callback. The tool is in one of three states: marking with m_area,
 * laying with m_pattern, or made, when m_made is set and neither part exists. DropParts clears the
 * old state before the next one is built. m_marks carries what was marked across these changes,
 * and m_areas the surfaces cut from it. Begin has to follow the constructor, as it brings the
 * marks and picks the first state.
 */
#include "VexelCAD/tools/bones/xBoneGraftWidget.h"

#include <vtkPoints.h>

#include <algorithm>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/library/cut/scalar_cutter.h"
#include "VexelCAD/library/holes/ExtractMeshRegions.h"
#include "VexelCAD/library/shells/xCutSelection.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/bones/xBoneSegmentationWidget.h"
#include "VexelCAD/tools/bones/xToothSegmentationWidget.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/widgets/Succeeded.h"

namespace {

constexpr float Far = 1;  ///< values there don't count

/// Each step back makes the tool anew.
OfStudy<std::optional<TAreaSelectionMode>> lastMode;

/// Most of a bone is nowhere near an area.
std::vector<float> Shorten(const std::vector<float>& values) {
    // The result is a flat list of pairs, point number and value: {1, -0.5, 1, 0.2} becomes {1,
    // -0.5, 3, 0.2}.
    std::vector<float> kept;
    for (std::size_t i = 0; i < values.size(); ++i)
        if (values[i] < Far) kept.insert(kept.end(), {static_cast<float>(i), values[i]});
    return kept;
}

/// Empty for another bone.
std::vector<float> Unfold(const std::vector<float>& kept, std::size_t count) {
    // Undoes Shorten: points without a pair get Far. A point number that the mesh doesn't have
    // shows that the marks belong to another bone: {1, -0.5, 3, 0.2} fits 4 points, but gives an
    // empty list for 3. A last number without a partner is ignored, and a negative one counts as
    // point 0, since it can't be turned into an index.
    std::vector<float> values(count, Far);
    for (std::size_t i = 0; i + 1 < kept.size(); i += 2) {
        const auto point = static_cast<std::size_t>(std::max(kept[i], 0.f));
        if (point >= count) return {};
        values[point] = kept[i + 1];
    }
    return values;
}

/// What a curve on the bone encloses, in the world. Unlike marked points it doesn't need a fine mesh.
std::vector<std::shared_ptr<xPolyData>> CutAlong(const xMeshLabel& bone, const std::vector<ml::vec3f>& curve,
                                                 bool larger) {
    // The copy is moved into the world because the curve's points are used as they are and must
    // share its frame. A failed cut gives an empty list, which FindAreas reports as nothing
    // selected.
    const xPolyDataPtr surface = MakePolyData();
    surface->DeepCopy(bone.GetMesh());
    surface->TransformPoints(bone.GetTransform(), false);
    vtkNew<vtkPoints> loop;
    for (const ml::vec3f& p : curve) loop->InsertNextPoint(p.data());
    const std::shared_ptr<xPolyData> inside = MakePolyData(), rest = MakePolyData();
    xCutSelection cut(surface.get(), inside.get(), rest.get(), loop, xCutSelection::ExtractInsideLoop);
    if (!cut.CutMeshInsideLoop(false) || !inside->HasPolys()) return {};
    // The curve alone doesn't say which of its two sides is meant, so `larger` decides by area.
    // With 30 inside and 70 outside, false returns the inside and true the rest.
    return {(inside->ComputeArea() > rest->ComputeArea()) == larger ? inside : rest};
}

/// The surfaces of what is marked, in the world, without specks that were left by chance.
std::vector<std::shared_ptr<xPolyData>> FindPieces(const xMeshLabel& bone, const std::vector<float>& values) {
    constexpr double Speck = 0.02;  // of the largest
    ml::vtk::poly::scalar_cutter cutter;
    const xPolyDataPtr marked = MakePolyData();
    // Marked points have values below 0, so the cut runs along 0 and the part below it is kept.
    if (!cutter.build<float>(bone.GetMesh(), values, 0) ||
        !marked->Adopt(cutter.take(ml::csg::classification::below, false).mesh))
        return {};
    marked->TransformPoints(bone.GetTransform(), false);
    std::vector<xPolyDataPtr> pieces;
    xMeshLibrary::ExtractMeshes(marked.get(), pieces, false);
    std::vector<std::shared_ptr<xPolyData>> areas;
    // The first piece is kept whatever its size and is the measure for the others, so it has to be
    // the largest. If it has an area of 100, a piece of 1 is dropped and one of 3 stays.
    for (xPolyDataPtr& piece : pieces)
        if (areas.empty() || piece->ComputeArea() > Speck * areas.front()->ComputeArea())
            areas.push_back(std::move(piece));
    return areas;
}

}  // namespace

// Only wires up the panel. The area and the pattern come and go later, so a callback that uses one
// of them tests its pointer first.
xBoneGraftWidget::xBoneGraftWidget(xMeshLabel* bone) : xMeshEditWidget(bone, false) {
    m_remembered.Keep(m_params.MaxThickiness, "Max.Thickness");
    m_remembered.Keep(m_params.PerimeterThickness, "PerimeterThickness");
    m_remembered.Keep(m_params.GraftOffset, "GraftOffset");
    m_remembered.Keep(m_params.Smoothness, "Smoothness");
    m_remembered.Keep(m_params.PatternSize, "PatternSize");
    m_remembered.Keep(m_params.TextureOffset, "BoundaryProtection");
    m_remembered.Keep(m_params.Pattern, "Pattern");
    m_remembered.Keep(m_selection.ToolSize, "ToolSize");
    m_selection.SplineArea.IconPath = "ik_contouringSpline";
    m_selection.BrushArea.IconPath = "ik_contouringBrush";
    m_selection.LassoArea.IconPath = "ik_selectByLasso";

    m_selection.SplineArea.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Spline); };
    m_selection.BrushArea.InvokeCallback = [this] { SetMode(Brush()); };
    m_selection.LassoArea.InvokeCallback = [this] { SetMode(TAreaSelectionMode::Lasso); };
    m_selection.FromView.ChangedCallback = [this](bool, bool) { SetMode(Brush()); };
    m_selection.ToolSize.ChangedCallback = [this](float size, float) {
        if (m_area) m_area->SetToolSize(size / 2);
    };
    m_selection.ResetRegion.InvokeCallback = [this] {
        if (m_area) m_area->ClearSelection();
        KeepMarks();
    };
    m_params.InvertGraftRegion.ChangedCallback = [this](bool, bool) {
        if (m_area) m_area->InvertSelection();
        KeepMarks();
    };
    m_params.Pattern.ChangedCallback = [this](int, int) { FollowLayout(); };
    m_params.PatternSize.ChangedCallback =
        m_params.TextureOffset.ChangedCallback = [this](float, float) { FollowLayout(); };
    // These actions go through Bind and run after the click, since some of them replace the parts
    // of the tool. The plain callbacks above run at once.
    Bind(m_params.DefinePattern, [this] {
        if (FindAreas()) DefinePattern(Layout());
    });
    Bind(m_params.EditRegion, [this] {
        // The marks are taken while the pattern still exists. Its layout is then cleared, or
        // LoadArea would lay the pattern again at once and the user would never get back to
        // marking.
        m_marks = TakeMarks();
        m_marks.Pattern.clear();
        LoadArea();
    });
    Bind(m_params.CreateGraft, [this] { CreateGraft(); });
    Bind(m_params.DeleteGraft, [this] { DeleteGraft(); });
    Bind(m_params.RestoreDefaultSettings, [this] { RestoreDefaults(); });
    UpdateParamsVisibility();
}

void xBoneGraftWidget::Begin(const GraftMarks& marks, bool protects, bool made, Name name) {
    m_params.SetProtectBottomEmit(protects, false);
    if (name == Name::Guide) {
        m_params.CreateGraft.Label = QObject::tr("Generate Guide");
        m_params.DeleteGraft.Label = QObject::tr("Delete Guide");
        m_params.InvertGraftRegion.Label = QObject::tr("Invert Guide Region");
        m_params.ProtectBottom.Label = QObject::tr("Protect Guide Region");
        m_params.GraftOffset.Label = QObject::tr("Guide Offset");
        m_params.SetDefinePatternVisible(false);
        m_mode = TAreaSelectionMode::Brush;
    }
    if (name == Name::Grid) {
        m_params.CreateGraft.Label = QObject::tr("Generate Grid");
        m_params.DeleteGraft.Label = QObject::tr("Delete Grid");
        m_params.InvertGraftRegion.Label = QObject::tr("Invert Grid Region");
        m_params.ProtectBottom.Label = QObject::tr("Protect Grid Region");
        m_params.GraftOffset.Label = QObject::tr("Grid Offset");
    }
    if (name == Name::Volume) {
        m_params.CreateGraft.Label = QObject::tr("Generate Volume");
        m_params.DeleteGraft.Label = QObject::tr("Delete Volume");
        m_params.InvertGraftRegion.Label = QObject::tr("Invert Volume Region");
        m_params.ProtectBottom.Label = QObject::tr("Protect Volume Region");
        m_params.GraftOffset.Label = QObject::tr("Volume Offset");
    }
    m_marks = marks;
    m_made = made;
    // Stored control points call for the spline. Otherwise the last mode of the study wins, except
    // that a spline can't show marks that came without a curve: those open with the brush. With no
    // marks and no last mode, m_mode stays as it is, which is the brush for a guide.
    const std::optional<TAreaSelectionMode> last = *lastMode;
    if (!marks.ContourControlPts.empty())
        m_mode = TAreaSelectionMode::Spline;
    else if (last && (*last != TAreaSelectionMode::Spline || marks.SelectedArea.empty()))
        m_mode = *last;
    else if (!marks.SelectedArea.empty())
        m_mode = TAreaSelectionMode::Brush;
    m_selection.FromView.Value = m_mode == TAreaSelectionMode::FromView;
    // For a graft that is already made the marks just wait in m_marks, until DeleteGraft loads
    // them.
    if (made)
        UpdateParamsVisibility();
    else
        LoadArea();
}

void xBoneGraftWidget::DropParts() {
    // Records under this tool may refer to its parts, so they go first. Each pointer is cleared
    // before its part is removed, so nothing that runs meanwhile finds a part that is going away.
    // Remove also gets null here, for a part that isn't there.
    xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
    m_parts.Remove(std::exchange(m_area, nullptr));
    m_parts.Remove(std::exchange(m_pattern, nullptr));
}

void xBoneGraftWidget::LoadArea() {
    DropParts();
    m_area = m_parts.Own(std::make_unique<xAreaSelectionWidget>(m_object, this, m_mode));
    // A change of mode that starts in the area comes back through SetMode, so that the buttons,
    // the hint and lastMode follow it.
    m_area->ModeChanged = [this] { SetMode(m_area->GetMode()); };
    m_area->SetToolSize(m_selection.ToolSize.Value / 2);
    if (!m_marks.SelectedArea.empty())
        m_area->SetScalars(Unfold(m_marks.SelectedArea, m_object->GetMesh()->Points().size()));
    // Fewer than three points enclose nothing, so such a curve isn't restored.
    if (m_marks.ContourControlPts.size() > 2 && m_mode == TAreaSelectionMode::Spline)
        m_area->GetCurve().SetControlPoints({m_marks.ContourControlPts.begin(), m_marks.ContourControlPts.end()}, true);
    // This sets the state of the brush button, which UpdateParamsVisibility reads later to enable
    // the size and the view switch.
    SetMode(m_mode);
    // This has to be a copy: DefinePattern takes the layout by reference and assigns m_marks
    // before it has finished reading it. If the pattern can't be laid, the area stays open for
    // marking.
    const auto pattern = m_marks.Pattern;
    if (!pattern.empty() && FindAreas() && DefinePattern(pattern.front())) return;
    UpdateParamsVisibility();
}

void xBoneGraftWidget::SetMode(TAreaSelectionMode mode) {
    *lastMode = m_mode = mode;
    if (m_area) m_area->SetMode(mode);
    const bool brush = mode == TAreaSelectionMode::Brush || mode == TAreaSelectionMode::FromView;
    m_selection.SetSplineAreaState(mode == TAreaSelectionMode::Spline);
    m_selection.SetBrushAreaState(brush);
    m_selection.SetLassoAreaState(mode == TAreaSelectionMode::Lasso);
    m_selection.SetToolSizeEnable(brush && m_area);
    m_selection.SetFromViewEnable(brush && m_area);
    if (m_area)
        SetHint(mode == TAreaSelectionMode::Spline ? QObject::tr("Draw a closed curve on the surface.")
                                                   : QObject::tr("Mark the area. With Control it is wiped."));
}

GraftMarks xBoneGraftWidget::TakeMarks() const {
    // Without an area the marks rest in m_marks, and only the layout is read from the live
    // pattern.
    if (!m_area) {
        GraftMarks marks = m_marks;
        marks.Pattern.clear();
        if (m_pattern) marks.Pattern = {m_pattern->GetLayout()};
        return marks;
    }
    GraftMarks marks{Shorten(m_area->GetScalars()), {}, {}};
    // The curve is stored in spline mode only. Begin opens the spline whenever there are control
    // points, so a curve kept beside brush marks would bring back the wrong mode.
    if (m_mode == TAreaSelectionMode::Spline)
        for (const ml::vec3d& p : m_area->GetCurve().GetControlPoints()) marks.ContourControlPts.emplace_back(p);
    return marks;
}

/// In the place of the area's own steps: those end with this tool, and it ends whenever a step is taken back.
void xBoneGraftWidget::KeepMarks() {
    // Runs after the current event, when the area may already be gone, hence the test inside.
    // Marks that are the same as before make no new step, for instance after a click that changed
    // nothing.
    dispatch([this] {
        if (!m_area || !Marked) return;
        const GraftMarks now = TakeMarks();
        if (now.SelectedArea == m_marks.SelectedArea && now.ContourControlPts == m_marks.ContourControlPts) return;
        xDocument::GetUndoManager()->Remove(static_cast<xUndo*>(this), false);
        Marked(m_marks = now);
    });
}

bool xBoneGraftWidget::FindAreas() {
    // Once a pattern lies on the bone there is no area any more. Then m_areas still holds the
    // surfaces that the pattern was laid on, and CreateGraft uses those.
    if (m_area) {
        const std::vector<float>& values = m_area->GetScalars();
        const auto marked = std::ranges::count_if(values, [](float value) { return value < 0; });
        m_areas.clear();
        if (m_area->IsSelectionValid())
            m_areas = m_mode == TAreaSelectionMode::Spline
                          ? CutAlong(*m_object, m_area->GetCurve().GetPath(true), 2 * marked > std::ssize(values))
                          : FindPieces(*m_object, values);
    }
    if (m_areas.empty()) xError::ShowError(QObject::tr("Select at least one region first!"), QObject::tr("Error"));
    return !m_areas.empty();
}

xMeshPattern::Layout xBoneGraftWidget::Layout() const {
    // Starting from the live layout keeps what the panel has no row for. Only the type, the size
    // and the distance to the boundary come from the panel, and a negative selection counts as the
    // first item.
    xMeshPattern::Layout layout = m_pattern ? m_pattern->GetLayout() : xMeshPattern::Layout();
    layout.type = xMeshPattern::PatternType(m_params.Pattern.Items.at(std::max(m_params.Pattern.Selected, 0)));
    layout.shapeSize = m_params.PatternSize.Value;
    layout.boundaryDistance = m_params.TextureOffset.Value;
    return layout;
}

void xBoneGraftWidget::FollowLayout() {
    if (m_pattern) m_pattern->SetLayout(Layout());
}

bool xBoneGraftWidget::DefinePattern(const xMeshPattern::Layout& layout) {
    // Nothing of the tool changes while this runs. After a failure or a cancel the area and its
    // marks are still there to go on with.
    const auto spread = [&](Job& job) -> Result<std::vector<xMeshPattern>> {
        std::vector<xMeshPattern> patterns;
        for (const auto& area : m_areas) {
            if (job.IsCancelled()) return Cancelled();
            xPolyDataPtr copy = MakePolyData();
            // The patch takes over the mesh it is given, while m_areas is needed again in
            // CreateGraft, hence the copy.
            copy->DeepCopy(area.get());
            auto patch = FlatPatch::On(std::move(copy));
            if (!patch) return Fail(Failure::Kind::BadInput, QObject::tr("Provide mesh without holes!").toStdString());
            patterns.emplace_back(std::move(patch));
        }
        return patterns;
    };
    auto patterns = RunWithProgress(QObject::tr("Initializing pattern"), spread);
    if (!Succeeded(patterns, QObject::tr("Mesh parametrization error"))) return false;
    // This must come before DropParts, because the marks are read from the area that goes there.
    m_marks = TakeMarks();
    DropParts();
    // A stored layout may differ from the panel, so its values are shown there. At this point no
    // pattern exists, so FollowLayout can't change anything in between.
    m_params.SetPatternSelectedItemEmit(layout.type, false);
    m_params.SetPatternSizeEmit(layout.shapeSize, false);
    m_params.SetTextureOffsetEmit(layout.boundaryDistance, false);
    m_pattern = m_parts.Own(std::make_unique<xMeshPatternWidget>(m_object, std::move(*patterns), layout));
    SetHint(QObject::tr("Drag the pattern. With Control it turns, and the wheel scales it."));
    UpdateParamsVisibility();
    return true;
}

void xBoneGraftWidget::CreateGraft() {
    // The order of the tests matters: FindAreas cuts the surfaces and shows a message if there are
    // none, so it runs only when a graft can be made at all.
    if (m_made || !IsObjectAlive() || !FindAreas()) return;
    const Order order{{m_params.GraftOffset.Value, m_params.MaxThickiness.Value, m_params.PerimeterThickness.Value,
                       m_params.Smoothness.Value, m_params.ProtectBottom.Value},
                      TakeMarks(),
                      m_areas,
                      m_pattern ? m_pattern->GetHoles() : std::vector<GraftHole>()};
    // If Create refuses, the parts and marks stay as they are for another try.
    if (!Create || !Create(order)) return;
    // These marks include the pattern's layout, so that deleting the graft brings back the pattern
    // and not just the area.
    m_marks = order.marks;
    m_made = true;
    DropParts();
    SetHint({});
    UpdateParamsVisibility();
}

void xBoneGraftWidget::DeleteGraft() {
    if (!m_made || !IsObjectAlive() || !Delete || !Delete()) return;
    // Cleared before LoadArea, which sets up the panel by it.
    m_made = false;
    LoadArea();
}

// The marks and the tool size stay. InvertGraftRegion is left out too, as its callback would turn
// the selection round.
void xBoneGraftWidget::RestoreDefaults() {
    m_params.SetGraftOffsetEmit(m_params.GraftOffset.Default, true);
    m_params.SetMaxThickinessEmit(m_params.MaxThickiness.Default, true);
    m_params.SetPerimeterThicknessEmit(m_params.PerimeterThickness.Default, true);
    m_params.SetSmoothnessEmit(m_params.Smoothness.Default, true);
    m_params.SetPatternSizeEmit(m_params.PatternSize.Default, true);
    m_params.SetTextureOffsetEmit(m_params.TextureOffset.Default, true);
    m_params.SetPatternSelectedEmit(m_params.Pattern.DefaultSelected, true);
    m_params.SetProtectBottomEmit(m_params.ProtectBottom.Default, true);
}

void xBoneGraftWidget::UpdateParamsVisibility() {
    // `marking` and `lies` exclude each other, and both are false once the graft is made; then
    // deleting is the one action left. DefinePattern is only enabled here and not shown, so that
    // it stays hidden for a guide.
    const bool open = !m_made, marking = open && !m_pattern, lies = open && m_pattern;
    m_params.SetInvertGraftRegionEnable(marking);
    m_params.SetGraftOffsetEnable(open);
    m_params.SetMaxThickinessEnable(open);
    m_params.SetPerimeterThicknessEnable(open);
    m_params.SetProtectBottomEnable(open);
    m_params.SetSmoothnessEnable(open);
    m_params.SetCreateGraftEnable(open);
    m_params.SetDeleteGraftEnable(m_made);
    m_params.SetDefinePatternEnable(marking);
    m_params.SetEditRegionVisible(lies);
    m_params.SetPatternVisible(lies);
    m_params.SetPatternSizeVisible(lies);
    m_params.SetTextureOffsetVisible(lies);
    m_params.SetRestoreDefaultSettingsEnable(open);
    m_selection.SetResetRegionEnable(marking);
    m_selection.SetSplineAreaEnable(marking);
    m_selection.SetBrushAreaEnable(marking);
    m_selection.SetLassoAreaEnable(marking);
    const bool brush = marking && m_selection.BrushArea.State;
    m_selection.SetToolSizeEnable(brush);
    m_selection.SetFromViewEnable(brush);
    xDocument::GetDocumentState()->SceneRepaint();
}

bool xBoneGraftWidget::OnMouseLeftEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = xMeshEditWidget::OnMouseLeftEndDrag(x, y, keys, view);
    // Comes after the base class has passed the event to the area, so that the finished stroke is
    // part of the marks.
    KeepMarks();
    return used;
}

bool xBoneGraftWidget::OnMouseRightEndDrag(int x, int y, TModifierKeys keys, xViewWidget* view) {
    const bool used = xMeshEditWidget::OnMouseRightEndDrag(x, y, keys, view);
    KeepMarks();
    return used;
}

bool xBoneGraftWidget::OnMouseWheel(double steps, TModifierKeys keys, xViewWidget* view) {
    const auto way = static_cast<float>(steps);
    // One turn of the wheel moves the pattern's values by ten steps, but the tool size below by
    // one. With a step of 0.01, two turns take a pattern size of 1 to 1.2.
    const auto turned = [way](const params::Number<float>& number) { return number.Value + 10 * way * number.Step; };
    // The keys must match exactly, so Shift and Control together go on to the base class, as does
    // a turn without keys.
    if (m_pattern && keys == TModifierKeys::Shift)
        return m_params.SetTextureOffsetEmit(turned(m_params.TextureOffset), true), true;
    if (m_pattern && keys == TModifierKeys::Control)
        return m_params.SetPatternSizeEmit(turned(m_params.PatternSize), true), true;
    if (m_area && keys == TModifierKeys::Shift)
        return m_selection.SetToolSizeEmit(m_selection.ToolSize.Value + way * m_selection.ToolSize.Step, true), true;
    return xMeshEditWidget::OnMouseWheel(steps, keys, view);
}

void RegisterBoneTools() {
    RegisterMeshTool<xBoneGraftWidget>();
    xInputMode::RegisterTool(xBoneSegmentationWidget::Kind,
                             [](const std::unique_ptr<xObject>&) -> std::unique_ptr<xToolBase> {
                                 vtkImageData* const ct = xDatasetResampleWidget::GetCt();
                                 // Bone segmentation needs a CT; without one the factory gives
                                 // null and no tool is made. Tooth segmentation below is made
                                 // without that test.
                                 return ct ? std::make_unique<xBoneSegmentationWidget>(ct) : nullptr;
                             });
    xInputMode::RegisterTool(xToothSegmentationWidget::Kind,
                             [](const std::unique_ptr<xObject>&) -> std::unique_ptr<xToolBase> {
                                 return std::make_unique<xToothSegmentationWidget>();
                             });
}
