#include "VexelView/cad/waxups/AbutmentsPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/pages/PageForm.h"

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
    std::vector<ExportPart> parts;
    for (const CrownDesign& design : m_workflow.Take())
        for (const auto& [part, mesh] : design.meshes)
            if (part.first == WaxupAbutments::Abutment)
                parts.push_back(ExportPart::Stl(ToothText(part.second) + "_abutment", mesh));
    ExportParts(m_workflow.GetName(), parts, form);
}
