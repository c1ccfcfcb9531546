#include "VexelView/cad/waxups/AbutmentsPanel.h"

#include <QFileInfo>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelView/cad/review/MayExport.h"
#include "VexelView/cad/waxups/Handles.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"

void xWaxupAbutmentParams::Show(const TAbutmentParams& params) {
    m_shown = params;
    SetShapeSelectedItemEmit(static_cast<int>(params.Shape), false);
    SetDiameterEmit(params.Diameter, false);
    SetShrinkValueEmit(params.ShrinkValue, false);
    SetAngleEmit(params.Angle, false);
    SetFlatTopEmit(params.FlatTop, false);
    SetBottomRadiusEmit(params.BottomRadius, false);
    const bool telescopic = params.Kind == TAbutmentKind::Telescopic,
               anatomical = params.Kind == TAbutmentKind::Anatomical;
    SetDiameterVisible(telescopic);
    SetShrinkValueVisible(!telescopic);
    SetBottomRadiusVisible(anatomical);
    SetFlatTopVisible(!telescopic && !anatomical);
}

TAbutmentParams xWaxupAbutmentParams::Get() const {
    TAbutmentParams params = m_shown;
    params.Shape = static_cast<TAbutmentShape>(Shape.Selected);
    params.Diameter = Diameter.Value;
    params.ShrinkValue = ShrinkValue.Value;
    params.Angle = Angle.Value;
    params.BottomRadius = BottomRadius.Value;
    params.FlatTop = FlatTop.Value;
    params.Height = TAbutmentParams().Height;
    return params;
}

WaxupAbutmentsPanel::WaxupAbutmentsPanel(CrownReconstruction& workflow, QWidget* parent)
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
    m_items->addStretch();
    ShowTeeth();
}

void WaxupAbutmentsPanel::OnToothChosen() {
    if (const auto plan = WaxupBridge::FindChannel(m_workflow, Tooth())) m_params.Show(plan->params);
}

WaxupNotchesPanel::WaxupNotchesPanel(CrownReconstruction& workflow, QWidget* parent) : CrownPanel(workflow, parent) {
    const auto bind = [this](params::Button& button, const std::function<Act<CrownDesign>()>& act) {
        button.InvokeCallback = [this, &button, act] {
            dispatch([this, &button, act] {
                Change(button.Label, {act()});
                Follow();
            });
        };
    };
    const auto remove = [this](auto change) {
        return [this, change] {
            return WaxupAbutments::ChangeNotches(
                [change, tooth = Tooth()](::Design& design, AbutmentPlans& plans) { change(design, plans, tooth); });
        };
    };
    bind(m_params.AddNotch, [this] { return WaxupAbutments::AddNotch(Tooth(), m_params.Get(), TowardsViewer()); });
    bind(m_params.RemoveLastNotch, remove(AbutmentNotches::RemoveLast));
    bind(m_params.RemoveAllNotches, remove(AbutmentNotches::RemoveAll));
    m_params.OnChanged([this] { dispatch([this] { Reshape(); }); });
    m_params.Notch.Expanded = true;
    AddControls(m_params);
    m_items->addStretch();
    ShowTeeth();
    Follow();
}

std::vector<TAbutmentNotchParams> WaxupNotchesPanel::Notches() const {
    const auto plan = WaxupBridge::FindChannel(m_workflow, Tooth());
    return plan ? plan->notches : std::vector<TAbutmentNotchParams>();
}

void WaxupNotchesPanel::Reshape() {
    const auto notches = Notches();
    if (notches.empty() || notches.back() == m_params.Get()) return;
    const auto change = [tooth = Tooth(), last = notches.size() - 1, notch = m_params.Get()](::Design& design,
                                                                                             AbutmentPlans& plans) {
        AbutmentNotches::Change(design, plans, tooth, last, notch);
    };
    Change(tr("Notch"), {WaxupAbutments::ChangeNotches(change)});
    Follow();
}

void WaxupNotchesPanel::Follow() {
    const auto notches = Notches();
    if (!notches.empty()) m_params.Show(notches.back());
    MoveByHandles(notches.empty() ? nullptr
                                  : m_workflow.Find({AbutmentNotches::Notch,
                                                     AbutmentDesign::NotchKey(Tooth(), notches.size() - 1)}));
}

WaxupAbutmentFinishPanel::WaxupAbutmentFinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : ShapePanel(workflow, WaxupAbutments::Abutment, parent) {
    AddFindings([this] { return TakeBodies(); }, {}, form);
    const auto button = [&](const char* name, const QString& text, std::optional<ConstructionFormat> metadata = {}) {
        connect(
            page::Button(m_items, name, text), &QToolButton::clicked, this,
            [this, &form, metadata] { Export(form, metadata); }, Qt::QueuedConnection);
    };
    button("btnExportAbutments", tr("Export STL"));
    button("btnExportMetadata", tr("Export Production Metadata"), ConstructionFormat::ProductionMetadata);
    button("btnExportHyperDENT", tr("Export HyperDENT"), ConstructionFormat::HyperDENT);
    ProtectFit();
    AddTools();
}

void WaxupAbutmentFinishPanel::ProtectFit() const {
    constexpr float Same = 0.01f;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Crowned()) {
            xMeshLabel* const body = m_workflow.Find({WaxupAbutments::Abutment, tooth});
            xPolyData* const top = design.Mesh(WaxupAbutments::Top, tooth);
            if (!body || !top) continue;
            auto& mask = body->GetProtectionMask();
            mask.clear();
            for (const ml::vec3f& p : design.Mesh(WaxupAbutments::Abutment, tooth)->Points())
                mask.push_back(!top->polygon_tree()->closest(p, Same * Same));
        }
}

std::vector<FinishedBody> WaxupAbutmentFinishPanel::TakeBodies() const {
    std::vector<FinishedBody> bodies;
    for (const CrownDesign& design : m_workflow.Take()) {
        const MeshPtr other = design.Shared(CrownWorkflow::Antagonist);
        for (const int tooth : design.Crowned())
            if (xPolyData* const mesh = design.Mesh(WaxupAbutments::Abutment, tooth))
                bodies.push_back(TakeBody(tooth, design.DirectionOf(tooth), *mesh, other));
    }
    return bodies;
}

void WaxupAbutmentFinishPanel::Export(TMainForm& form, std::optional<ConstructionFormat> metadata) const {
    QStringList missing;
    std::vector<ExportPart> parts;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Crowned()) {
            const MeshPtr mesh = design.Shared(WaxupAbutments::Abutment, tooth);
            if (!mesh) {  // its object was deleted
                missing << ToothText(tooth);
                continue;
            }
            const QString name = ToothText(tooth) + "_abutment";
            parts.push_back(ExportPart::Stl(name, mesh));
            if (metadata)
                parts.push_back({'_' + name + ".xml", [design, tooth, format = *metadata](const QString& path) {
                                     const QString file = QFileInfo(path).completeBaseName() + ".stl";
                                     return WriteFile(path, MakeTelescopeInfo(design, tooth, file, format));
                                 }});
        }
    if (!parts.empty() && !MayExport(TakeBodies(), {}, &form)) return;
    ExportParts(m_workflow, parts, form,
                missing.isEmpty() ? QString() : tr("Without an abutment: %1").arg(missing.join(", ")));
}
