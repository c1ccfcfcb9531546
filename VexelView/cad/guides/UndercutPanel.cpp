#include "VexelView/cad/guides/UndercutPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/tools/area/xVolumeUndercutWidget.h"

using GuideWorkflow::Undercut;
using Roles::Model;

UndercutPanel::UndercutPanel(Reconstruction<GuideDesign>& workflow, TMainForm& form, QWidget* parent)
    : GuidePanel(workflow, form, parent) {
    const GuideDesign design = Design();
    m_params.SetBottomSideOffsetEmit(design.blockoutOffset, false);
    m_params.SetBottomSideUppercutsEmit(design.retention, false);
    m_params.SetBiteSplintBottomSmoothingEmit(design.smoothDiameter, false);
    m_params.InsertDirectionFromView.InvokeCallback = [this] {
        if (!Tool()) return;
        Tool()->SetInsertDirectionFromView();
        Change(tr("Insert Direction"), {Take()});
    };
    for (params::Number<float>* const number :
         {&m_params.BottomSideOffset, &m_params.BottomSideUppercuts, &m_params.BiteSplintBottomSmoothing}) {
        const auto keep = number->ChangedCallback;
        number->ChangedCallback = [this, keep](float now, float before) {
            keep(now, before);
            Change(tr("Undercut"), {Take()});
        };
    }
    m_params.GenerateUndercut.InvokeCallback = [this] {
        dispatch([this] {
            Change(tr("Undercut"), {Take(), GuideWorkflow::MakeUndercut});
            Follow();
        });
    };
    m_params.DeleteUndercut.InvokeCallback = [this] {
        dispatch([this] {
            const Act<GuideDesign> remove = [](GuideDesign& design, Job&) -> Status {
                design.meshes.erase({Undercut, 0});
                return {};
            };
            Change(tr("Delete Undercut"), {remove});
            Follow();
        });
    };
    TakeScan();
    Follow();
    AddControls(m_params);
    m_items->addStretch();
}

UndercutPanel::~UndercutPanel() {
    for (QWidget* const controls : m_controls) delete controls;
}

xVolumeUndercutWidget* UndercutPanel::Tool() const {
    return dynamic_cast<xVolumeUndercutWidget*>(xDocument::GetInputMode()->GetToolWidget());
}

Act<GuideDesign> UndercutPanel::Take() const {
    const float offset = m_params.BottomSideOffset.Value, retention = m_params.BottomSideUppercuts.Value,
                smooth = m_params.BiteSplintBottomSmoothing.Value;
    const ml::vec3d direction = Tool() ? Tool()->GetDirection() : Design().direction;
    return [=](GuideDesign& design, Job&) -> Status {
        design.blockoutOffset = offset;
        design.retention = retention;
        design.smoothDiameter = smooth;
        design.direction = direction;
        return {};
    };
}

/// No guide was made yet, so the design follows the scan in the plan.
void UndercutPanel::TakeScan() {
    const MeshPtr surface = FindChangedScan();
    if (!surface) return;
    const Act<GuideDesign> take = [surface](GuideDesign& design, Job&) -> Status {
        design.meshes[{Model, 0}] = surface;
        design.meshes.erase({Undercut, 0});
        return {};
    };
    Change(tr("Surgical Guide"), {take});
    xDocument::GetUndoManager()->Reset();
}

void UndercutPanel::Follow() {
    xMeshLabel *const model = Find(Model), *const undercut = Find(Undercut);
    m_params.SetDeleteUndercutEnable(undercut != nullptr);
    m_params.SetGenerateUndercutEnable(!undercut && model);
    if (model) model->SetVisibility(!undercut, false);
    if (undercut || !model) {
        xDocument::GetInputMode()->ResetTools();
    } else if (!Tool()) {
        model->SetUndercutDirection(Design().direction.data());
        xDocument::GetInputMode()->SetTool(xVolumeUndercutWidget::Kind, ToolFor(model));
    }
}
