#include "VexelView/cad/waxups/AbutmentsPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"

void xWaxupAbutmentParams::Show(const TAbutmentParams& params) {
    m_shown = params;
    SetShapeSelectedItemEmit(static_cast<int>(params.Shape), false);
    SetDiameterEmit(params.Diameter, false);
    SetShrinkValueEmit(params.ShrinkValue, false);
    SetAngleEmit(params.Angle, false);
    SetFlatTopEmit(params.FlatTop, false);
    const bool telescopic = params.Kind == TAbutmentKind::Telescopic;
    SetDiameterVisible(telescopic);
    SetShrinkValueVisible(!telescopic);
    SetFlatTopVisible(!telescopic);
}

TAbutmentParams xWaxupAbutmentParams::Get() const {
    TAbutmentParams params = m_shown;
    params.Shape = static_cast<TAbutmentShape>(Shape.Selected);
    params.Diameter = Diameter.Value;
    params.ShrinkValue = ShrinkValue.Value;
    params.Angle = Angle.Value;
    params.FlatTop = FlatTop.Value;
    params.Height = TAbutmentParams().Height;
    return params;
}

WaxupAbutmentsPanel::WaxupAbutmentsPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : CrownPanel(workflow, parent) {
    for (const bool all : {false, true}) {
        auto& button = all ? m_params.ApplyToAll : m_params.ApplyToSelected;
        button.InvokeCallback = [this, all] {
            dispatch([this, all] {
                const std::optional<int> tooth = all ? std::nullopt : std::optional(Tooth());
                Change(tr("Abutments"), {WaxupAbutments::Shape(m_params.Get(), tooth)});
                OnToothChosen();
            });
        };
    }
    OnToothChosen();
    AddControls(m_params);
    QToolButton* const save = page::Button(m_items, "btnExportAbutments", tr("Export STL"));
    connect(
        save, &QToolButton::clicked, this, [this, &form] { Export(form); }, Qt::QueuedConnection);
    m_items->addStretch();
    ShowTeeth();
}

void WaxupAbutmentsPanel::OnToothChosen() {
    const AbutmentPlans plans = WaxupBridge::FindChannels(m_workflow, Jaw());
    if (const auto plan = plans.find(Tooth()); plan != plans.end()) m_params.Show(plan->second.params);
}

void WaxupAbutmentsPanel::Export(TMainForm& form) const {
    QStringList missing;
    std::vector<ExportPart> parts;
    std::vector<FinishedBody> bodies;
    for (const CrownDesign& design : m_workflow.Take()) {
        const auto other = design.meshes.find({CrownWorkflow::Antagonist, 0});
        for (const int tooth : design.Crowned()) {
            const auto mesh = design.meshes.find({WaxupAbutments::Abutment, tooth});
            if (mesh == design.meshes.end()) {  // its object was deleted
                missing << ToothText(tooth);
                continue;
            }
            parts.push_back(ExportPart::Stl(ToothText(tooth) + "_abutment", mesh->second));
            bodies.push_back(TakeBody(tooth, design.DirectionOf(tooth), *mesh->second,
                                      other == design.meshes.end() ? nullptr : other->second));
        }
    }
    if (!parts.empty() && !MayExport(bodies, {}, &form)) return;
    ExportParts(m_workflow.GetName(), parts, form,
                missing.isEmpty() ? QString() : tr("Without an abutment: %1").arg(missing.join(", ")));
}
