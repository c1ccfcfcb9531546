/*
 * Lets the user set how undercuts are filled and from which direction the guide is put on.
 * Controls and tool write to the design through Take, which gathers all their values into one act
 * for Change. Follow goes the other way and sets buttons, visibility and tool by the meshes that
 * the design holds. While there is no undercut, the direction tool stands on the model; once there
 * is one, the tool ends and the undercut can be brushed, compared or deleted.
 */
#include "VexelView/cad/guides/UndercutPanel.h"

#include <QPointer>
#include <QVBoxLayout>

#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"
#include "VexelCAD/tools/cutting/xMeshCutByBrushWidget.h"
#include "VexelView/cad/workflows/FillingColors.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/window/TMainForm.h"

using GuideWorkflow::Undercut;
using Roles::Model;

UndercutPanel::UndercutPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : GuidePanel(workflow, form, parent) {
    const GuideDesign design = Design();
    // The design's values go in before this panel attaches its callbacks, so that filling the
    // controls doesn't change the design.
    m_params.SetBottomSideOffsetEmit(design.Offset, false);
    m_params.SetBottomSideAngleEmit(design.BlockoutAngle, false);
    m_params.SetBottomSideUppercutsEmit(design.Retention, false);
    m_params.SetBiteSplintBottomSmoothingEmit(design.Smooth, false);
    m_params.SetBiteSplintSurfaceSmoothingEmit(design.RepairMesh, false);
    m_params.AnticipateMilling.Value = design.ApplyTool;
    m_params.FlatTool.Value = design.FlatTool;
    m_params.Diameter.Value = design.ToolDiameter;
    m_params.FlatPercentage.Value = design.FlatPercentage;
    m_params.FlatPercentage.Visible = design.FlatTool;
    m_params.Smooth.Value = design.FillIters;
    m_params.ObjectPreviewImage.ImageFunction = [this](int width, int height) {
        // Looked up at each call, because the model can change while the panel is open. Without a
        // model or an area to draw in, the image is null.
        xMeshLabel* const model = Find(Model);
        return model && width > 0 && height > 0 ? model->GetScreenshot(width, height, palette().window().color())
                                                : QImage();
    };
    for (params::Switch* const choice : {&m_params.AnticipateMilling, &m_params.FlatTool})
        choice->ChangedCallback = [this](bool, bool) {
            m_params.SetFlatPercentageVisible(m_params.FlatTool.Value);
            Change(tr("Undercut"), {Take()});
        };
    for (params::Number<float>* const number : {&m_params.Diameter, &m_params.FlatPercentage, &m_params.Smooth})
        number->ChangedCallback = [this](float, float) { Change(tr("Undercut"), {Take()}); };
    m_params.ShowColorDifference.InvokeCallback = [this] { ShowDifference(!m_params.ShowColorDifference.State); };
    m_params.OffsetByBrush.InvokeCallback = [this] {
        // The comparison ends first, since the brush changes the very surface whose distances it
        // shows.
        ShowDifference(false);
        if (xMeshLabel* const undercut = Find(Undercut)) {
            undercut->SetPickable(true, false);
            xDocument::GetInputMode()->SetTool(xMeshCutByBrushWidget::OffsetKind, ToolFor(undercut));
        }
    };
    m_params.InsertDirectionFromView.InvokeCallback = [this] {
        if (!Tool()) return;
        Tool()->SetInsertDirectionFromView();
        Change(tr("Insert Direction"), {Take()});
    };
    m_params.ResetInsertDirection.InvokeCallback = [this] {
        if (!Tool()) return;
        // The upper jaw gets (0, 0, -1) and the lower one (0, 0, 1), the same values that
        // ChooseScan sets when the jaw changes.
        Tool()->SetDirection({0, 0, Design().jaw == xDocument::Maxilla ? -1. : 1.});
        Change(tr("Insert Direction"), {Take()});
    };
    for (params::Number<float>* const number :
         {&m_params.BottomSideOffset, &m_params.BottomSideAngle, &m_params.BottomSideUppercuts,
          &m_params.BiteSplintBottomSmoothing, &m_params.BiteSplintSurfaceSmoothing}) {
        // Unlike the numbers above, these five must already have a callback, which is called
        // unchecked and before the design changes. Replacing it without this copy would lose what
        // it does.
        const auto keep = number->ChangedCallback;
        number->ChangedCallback = [this, keep](float now, float before) {
            keep(now, before);
            if (Tool()) Tool()->ShowDepths(m_params.BottomSideUppercuts.Value);
            Change(tr("Undercut"), {Take()});
        };
    }
    m_params.GenerateUndercut.InvokeCallback = [this] {
        dispatch([this] {
            // Take comes first within the same change, so the undercut is made from what the panel
            // shows now, and both are one step.
            Change(tr("Undercut"), {Take(), GuideWorkflow::MakeUndercut});
            Follow();
        });
    };
    m_params.DeleteUndercut.InvokeCallback = [this] {
        dispatch([this] {
            const Act<GuideDesign> remove = [](GuideDesign& design, Job&) -> Status {
                // Only the undercut goes. The model and the settings stay, so that Follow can
                // bring back the direction tool and another undercut can be made.
                design.meshes.erase({Undercut, 0});
                return {};
            };
            Change(tr("Delete Undercut"), {remove});
            Follow();
        });
    };
    const auto scans = FindGuideScans(form);
    const TSurface* const base = FindGuideBase(design, form);
    std::vector<int> items;
    std::vector<QString> names;
    if (!base && !design.scan.isEmpty()) {  // it is still what the design was made on
        items.push_back(0);
        names.push_back(design.scan);
    }
    for (const TSurface* const scan : scans) {
        if (scan == base) m_params.ObjectPreviewCombobox.Selected = static_cast<int>(items.size());
        // The number is the entry's position, since the callback below uses it as an index into
        // `names`. When a scan that isn't in the plan already took 0, the first one found gets 1;
        // otherwise it gets 0.
        items.push_back(static_cast<int>(items.size()));
        names.push_back(scan->GetDisplayText());
    }
    m_params.SetObjectPreviewComboboxItems(items, names);
    m_params.SetObjectPreviewComboboxVisible(items.size() > 1);
    m_params.ObjectPreviewCombobox.ChangedCallback = [this, names](int now, int) {
        dispatch([this, name = names[now]] { ChooseScan(name); });
    };
    // This may put a new model into the design and erase the undercut, so it has to come before
    // Follow, which starts the tool on that model.
    TakeScan();
    Follow();
    AddControls(m_params);
    m_items->addStretch();
}

UndercutPanel::~UndercutPanel() {
    // The document can be gone before the panel is, and then there is no coloring left to take
    // back.
    if (xDocument::GetInstance()) ShowDifference(false);
    // The controls go while m_params still exists. Members are destroyed after this body and
    // before the base class, so leaving this to the base would let controls outlive their
    // parameters.
    for (QWidget* const controls : m_controls) delete controls;
}

xVolumeUndercutWidget* UndercutPanel::Tool() const {
    return FindStepTool<xVolumeUndercutWidget>();
}

// All values are read here and captured as copies, so the act needs neither the panel nor the tool
// when it runs.
Act<GuideDesign> UndercutPanel::Take() const {
    const bool milled = m_params.AnticipateMilling.Value, flat = m_params.FlatTool.Value;
    const float diameter = m_params.Diameter.Value, percentage = m_params.FlatPercentage.Value,
                toolSmoothness = m_params.Smooth.Value;
    const float angle = m_params.BottomSideAngle.Value, repair = m_params.BiteSplintSurfaceSmoothing.Value;
    const float offset = m_params.BottomSideOffset.Value, retention = m_params.BottomSideUppercuts.Value,
                smooth = m_params.BiteSplintBottomSmoothing.Value;
    // There is no tool once an undercut exists; the design then keeps the direction it has.
    const ml::vec3d direction = Tool() ? Tool()->GetDirection() : Design().direction;
    return [=](GuideDesign& design, Job&) -> Status {
        design.Offset = offset;
        design.BlockoutAngle = angle;
        design.RepairMesh = repair;
        design.Retention = retention;
        design.Smooth = smooth;
        design.direction = direction;
        design.ApplyTool = milled;
        design.FlatTool = flat;
        design.ToolDiameter = diameter;
        design.FlatPercentage = percentage;
        design.FillIters = toolSmoothness;
        return {};
    };
}

/// No guide was made yet, so the design follows the scan in the plan.
void UndercutPanel::TakeScan() {
    const MeshPtr surface = FindChangedBase();
    if (!surface) return;
    const Act<GuideDesign> take = [surface](GuideDesign& design, Job&) -> Status {
        design.meshes[{Model, 0}] = surface;
        // The undercut was made from the surface that has just been replaced, so it can't stay.
        design.meshes.erase({Undercut, 0});
        return {};
    };
    Change(tr("Surgical Guide"), {take});
    PlanLink::Of(m_workflow).transform = studyframe::GetPlan();
    // With the history emptied, undo can't go back to the surface from before.
    xDocument::GetUndoManager()->Reset();
}

void UndercutPanel::ChooseScan(const QString& name) {
    // A copy with the new name serves for the search alone; the design itself changes only in the
    // act below.
    GuideDesign chosen = Design();
    chosen.scan = name;
    const TSurface* const scan = FindGuideBase(chosen, m_form);
    // The list can hold the name of a scan that is no longer in the plan. Choosing it leaves the
    // design as it is.
    if (!scan) return;
    const MeshPtr surface = planmesh::InCad(*scan, *m_form.Volume());
    const bool upper = IsForUpperJaw(m_form, *scan);
    const Act<GuideDesign> take = [surface, name, upper](GuideDesign& design, Job&) -> Status {
        design.scan = name;
        // The direction is reset only when the jaw changes, so another scan of the same jaw keeps
        // the one the user set. For an upper scan in a lower jaw's design, true differs from
        // false: the jaw becomes Maxilla and the direction (0, 0, -1).
        if (upper != (design.jaw == xDocument::Maxilla)) {
            design.jaw = upper ? xDocument::Maxilla : xDocument::Mandible;
            design.direction = {0, 0, upper ? -1. : 1.};
        }
        design.meshes[{Model, 0}] = surface;
        design.meshes.erase({Undercut, 0});
        return {};
    };
    // The tool works on the model that is about to be replaced, so it ends first; Follow starts
    // one on the new model.
    xDocument::GetInputMode()->ResetTools();
    Change(tr("Scan"), {take});
    PlanLink::Of(m_workflow).transform = studyframe::GetPlan();
    emit m_params.NotifyObjectPreviewImageImageModified();
    ShowPlan();
    Follow();
}

/// How far the blocked-out surface lies over the scan.
void UndercutPanel::ShowDifference(bool on) {
    xMeshLabel *const undercut = Find(Undercut), *const model = Find(Model);
    // The button stays off unless both surfaces exist, whatever was asked for.
    m_params.SetShowColorDifferenceState(on && undercut && model);
    m_params.SetDifferenceVisible(m_params.ShowColorDifference.State);
    // Turning off what isn't shown ends here, so Follow can call this every time without touching
    // the undercut's look.
    if (!undercut || !model || (!on && !undercut->AreValuesShown())) return;
    ShowFillings(*undercut, on ? model : nullptr, Design().Offset);
}

void UndercutPanel::Follow() {
    xMeshLabel *const model = Find(Model), *const undercut = Find(Undercut);
    m_params.SetDeleteUndercutEnable(undercut != nullptr);
    m_params.SetShowColorDifferenceEnable(undercut != nullptr);
    m_params.SetOffsetByBrushEnable(undercut != nullptr);
    ShowDifference(false);
    ShowOutdated();
    // An existing undercut has to be deleted before another can be generated.
    m_params.SetGenerateUndercutEnable(!undercut && model);
    if (model) model->SetVisibility(!undercut, false);
    if (undercut || !model) {
        xDocument::GetInputMode()->ResetTools();
    } else {
        // Anew, since undo may have turned the direction back.
        model->SetUndercutDirection(Design().direction.data());
        StartStepTool<xVolumeUndercutWidget>(model);
        if (!Tool()) return;
        Tool()->ShowDepths(m_params.BottomSideUppercuts.Value);
        // The tool holds no plain pointer to the panel: the QPointer turns null when the panel is
        // deleted, and a drag reported later is ignored.
        Tool()->Dragged = [panel = QPointer(this)] {
            if (panel) panel->dispatch([panel] { panel->Change(tr("Insert Direction"), {panel->Take()}); });
        };
    }
}
