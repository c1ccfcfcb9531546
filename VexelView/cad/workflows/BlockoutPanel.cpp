#include "VexelView/cad/workflows/BlockoutPanel.h"

#include <QVBoxLayout>

#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelView/cad/workflows/JawButtons.h"
#include "VexelView/cad/workflows/JawView.h"
#include "foundation/widgets/Succeeded.h"

TBlockoutPanelParams::TBlockoutPanelParams() {
    for (params::Switch* const one : {&AllowUndercuts, &AnticipateMilling, &FlatTool})
        one->ChangedCallback = [this](bool, bool) { ShowWhatCounts(); };
    ShowWhatCounts();
}

void TBlockoutPanelParams::ShowWhatCounts() {
    SetRetentionVisible(!AllowUndercuts.Value);
    SetFlatToolVisible(AnticipateMilling.Value);
    SetDiameterVisible(AnticipateMilling.Value);
    SetSmoothVisible(AnticipateMilling.Value);
    SetFlatPercentageVisible(AnticipateMilling.Value && FlatTool.Value);
}

void TBlockoutPanelParams::Show(const TBlockoutParams& values) {
    SetBlockoutOffsetEmit(values.Offset, false);
    SetBlockoutAngleEmit(values.BlockoutAngle, false);
    SetAllowUndercutsEmit(values.AllowUndercuts, false);
    SetRetentionEmit(values.Retention, false);
    SetSmoothDiameterEmit(values.Smooth, false);
    SetRepairMeshFilterEmit(values.RepairMesh, false);
    SetAnticipateMillingEmit(values.ApplyTool, false);
    SetFlatToolEmit(values.FlatTool, false);
    SetDiameterEmit(values.ToolDiameter, false);
    SetFlatPercentageEmit(values.FlatPercentage, false);
    SetSmoothEmit(values.FillIters, false);
    ShowWhatCounts();
}

void TBlockoutPanelParams::Take(TBlockoutParams& values) const {
    values.Offset = BlockoutOffset.Value;
    values.BlockoutAngle = BlockoutAngle.Value;
    values.AllowUndercuts = AllowUndercuts.Value;
    values.Retention = Retention.Value;
    values.Smooth = SmoothDiameter.Value;
    values.RepairMesh = RepairMeshFilter.Value;
    values.ApplyTool = AnticipateMilling.Value;
    values.FlatTool = FlatTool.Value;
    values.ToolDiameter = Diameter.Value;
    values.FlatPercentage = FlatPercentage.Value;
    values.FillIters = Smooth.Value;
}

BlockoutPanel::BlockoutPanel(xReconstruction& workflow, Access access, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_access(std::move(access)) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    std::vector<int> jaws;
    for (const auto& design : workflow.Take()) jaws.push_back(design->jaw);
    column->addWidget(m_jaws = new JawButtons(
                          jaws,
                          [this](int jaw) {
                              dispatch([this, jaw] {
                                  TakeShown();
                                  ShowJaw(jaw);
                              });
                          },
                          this));
    const auto bind = [this](params::Button& button, std::function<void(TBlockoutParams)> act) {
        button.InvokeCallback = [this, act] { dispatch([this, act] { act(TakeShown()); }); };
    };
    bind(m_params.SetInsertDirectionFromView, [this](TBlockoutParams values) {
        values.UndercutDir = ml::vec3d(TowardsViewer());
        Change(m_jaw, tr("Insert Direction"), values, true);
    });
    bind(m_params.GenerateBlockoutSurface,
         [this](const TBlockoutParams& values) { Change(m_jaw, tr("Blockout"), values, true); });
    bind(m_params.DeleteBlockoutSurface,
         [this](const TBlockoutParams& values) { Change(m_jaw, tr("Delete Blockout Surface"), values, false); });
    column->addWidget(m_controls = new TActiveToolWidget(&m_params, this));
    column->addStretch();
    ShowJaw(jaws.front());
}

BlockoutPanel::~BlockoutPanel() {
    delete m_controls;  // they read the parameters as long as they live
}

void BlockoutPanel::ShowJaw(int jaw) {
    m_jaw = jaw;
    m_jaws->Check(jaw);
    m_params.Show(m_seen.try_emplace(jaw, m_access.get(jaw)).first->second);
    m_params.SetDeleteBlockoutSurfaceEnable(m_workflow.Find({Roles::BlockoutSurface, 0}, jaw));
    ShowOneJaw(m_workflow, jaw);
    LookAtJaw(jaw);
}

const TBlockoutParams& BlockoutPanel::TakeShown() {
    m_params.Take(m_seen.at(m_jaw));
    return m_seen.at(m_jaw);
}

bool BlockoutPanel::Change(int jaw, const QString& what, const TBlockoutParams& params, bool make) {
    const bool done = Succeeded(m_workflow.Change(what, {m_access.set(jaw, params, make)}), what);
    if (done) m_seen[jaw] = params;
    m_params.SetDeleteBlockoutSurfaceEnable(m_workflow.Find({Roles::BlockoutSurface, 0}, m_jaw));
    return done;
}

bool BlockoutPanel::MayGoOn() {
    TakeShown();
    for (const auto& design : m_workflow.Take()) {
        if (design->Mesh(Roles::BlockoutSurface)) continue;
        const auto values = m_seen.find(design->jaw);
        if (values == m_seen.end()) return ShowJaw(design->jaw), false;
        if (!Change(design->jaw, tr("Blockout"), values->second, true)) return false;
    }
    return true;
}
