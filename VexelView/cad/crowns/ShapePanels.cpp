#include "VexelView/cad/crowns/ShapePanels.h"

#include <QLabel>
#include <QToolButton>
#include <QVBoxLayout>
#include <array>
#include <set>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/mesh/BoundaryEdges.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/review/ReviewPanel.h"
#include "VexelView/pages/PageForm.h"

using namespace CrownWorkflow;

namespace {

/// Points that brushes leave where they are.
void ProtectBorder(xMeshLabel& shape) {
    std::vector<std::pair<int, int>> edges;
    xMeshLibrary::BoundaryEdges(shape.GetMesh(), edges);
    auto& mask = shape.GetProtectionMask();
    mask.assign(static_cast<std::size_t>(shape.GetMesh()->GetNumberOfPoints()), 0);
    for (const auto& [a, b] : edges) mask[a] = mask[b] = 1;
}

/// The same for the whole inside of a finished crown: its fit was computed.
void ProtectInsides(xMeshLabel& finished, const CrownDesign& design, int body) {
    std::set<std::array<float, 3>> inside;
    for (const int tooth : design.TeethOf(body))
        if (xPolyData* const bottom = design.Mesh(Bottom, tooth))
            for (const ml::vec3f& p : bottom->Points()) inside.insert({p.x, p.y, p.z});
    auto& mask = finished.GetProtectionMask();
    mask.clear();
    for (const ml::vec3f& p : finished.GetMesh()->Points()) mask.push_back(inside.count({p.x, p.y, p.z}) > 0);
}

}  // namespace

ShapePanel::ShapePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent)
    : CrownPanel(workflow, parent, true), m_shaped(shaped) {}

ShapePanel::~ShapePanel() {
    if (!m_contacts.empty() && SurfaceColors::Get()) SurfaceColors::Get()->Hide();
    if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
}

void ShapePanel::AddContacts(bool finished) {
    auto* row = new QHBoxLayout;
    m_items->addLayout(row);
    const auto alone = [this](QToolButton* chosen) {
        connect(chosen, &QToolButton::clicked, this, [this, chosen] {
            for (const auto& [role, one] : m_contacts)
                if (one != chosen) one->setChecked(false);
            for (const auto& [by, one] : m_measures)
                if (one != chosen) one->setChecked(false);
            ShowContacts();
        });
    };
    const auto button = [&](const Role& other, const char* name, const QString& text) {
        alone(m_contacts[other] = page::Button(row, name, text, true));
    };
    button(Antagonist, "btnContacts", tr("Contacts"));
    button(Roles::Model, "btnAdjacentContacts", tr("Adjacent Contacts"));
    m_contacts[Antagonist]->setChecked(true);
    m_distances = page::IconButton(row, "btnDistances", "TB_02", tr("Switch To Distances"), true);
    connect(m_distances, &QToolButton::toggled, this, [this](bool on) {
        m_distances->setToolTip(on ? tr("Switch To Contacts") : tr("Switch To Distances"));
        ShowContacts();
    });
    if (finished) {
        m_contacts[Antagonist]->setChecked(false);
        m_items->addLayout(row = new QHBoxLayout);
        alone(m_measures[SurfaceColors::By::Thickness] = page::Button(row, "btnThickness", tr("Thickness"), true));
        alone(m_measures[SurfaceColors::By::Undercuts] = page::Button(row, "btnUndercuts", tr("Undercuts"), true));
    }
    ShowContacts();
}

std::vector<const xMeshLabel*> ShapePanel::FindCrownsOf(const Role& scan) const {
    std::vector<const xMeshLabel*> found;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored()) {
            const bool beside = std::abs(teeth::OrderOf(tooth) - teeth::OrderOf(Tooth())) == 1;
            if (scan == Antagonist ? design.jaw == Jaw() : design.jaw != Jaw() || !beside) continue;
            const xMeshLabel* crown = m_workflow.Find({m_shaped, PlaceOf(design, tooth)});
            if (!crown) crown = m_workflow.Find({Crown, tooth});
            if (crown) found.push_back(crown);
        }
    return found;
}

void ShapePanel::ShowContacts() {
    if (m_contacts.empty() || !SurfaceColors::Get()) return;
    const bool bites = m_workflow.Find({Antagonist, 0}, Jaw());
    m_contacts[Antagonist]->setEnabled(bites);
    if (!bites) m_contacts[Antagonist]->setChecked(false);
    for (const auto& [role, button] : m_contacts)
        if (button->isChecked())
            if (xMeshLabel* const crown = Shape(), * const other = m_workflow.Find({role, 0}, Jaw()); crown && other) {
                using enum SurfaceColors::By;
                return SurfaceColors::Get()->Show(*crown, m_distances->isChecked() ? Distances : Contacts, other,
                                                  FindCrownsOf(role));
            }
    for (const auto& [by, button] : m_measures)
        if (xMeshLabel* const crown = Shape(); crown && button->isChecked()) {
            crown->SetUndercutDirection(ml::vec3d(Design().DirectionOf(Tooth())).data());
            return SurfaceColors::Get()->Show(*crown, by, nullptr);
        }
    SurfaceColors::Get()->Hide();
}

void ShapePanel::AddTools() {
    m_items->addWidget(new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    m_items->addStretch();
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{},
                                                   [this] { return ToolFor(Shape()); });
    ShowTeeth();
}

/// The tool that is on goes over to the other crown.
void ShapePanel::OnToothChosen() {
    ShowContacts();
    auto& input = *xDocument::GetInputMode();
    const TTool tool = input.GetTool();
    if (tool != TTool::None) input.SetTool(tool, ToolFor(Shape()), TToolLayer::Default, true, nullptr, true);
}

PlacementPanel::PlacementPanel(CrownReconstruction& workflow, QWidget* parent) : ShapePanel(workflow, Crown, parent) {
    auto* const modes = new QHBoxLayout;
    m_items->addLayout(modes);
    const auto mode = [&](const char* name, const QString& text, TTool tool, QBoxLayout* row) {
        QToolButton* const button = page::Button(row, name, text);
        connect(
            button, &QToolButton::clicked, this, [this, tool] { Start(tool); }, Qt::QueuedConnection);
    };
    mode("btnManualMode", tr("Manual Mode"), xFreeTransformObjectsByTypeWidget::Kind, modes);
    mode("btnChainMode", tr("Chain Mode"), xTeethChainsWidget::Kind, modes);
    if (Design().teeth.size() > 1)
        mode("btnAnatomicalMode", tr("Anatomical Mode"), xLaplacianLandmarkWidget::Kind, m_items);
    WarnOfCollisions();
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor(
        {xFreeTransformObjectsByTypeWidget::Kind, xTeethChainsWidget::Kind, xLaplacianLandmarkWidget::Kind});
    m_items->addWidget(controls);
    AddContacts();
    AddTools();
    OnToothChosen();
}

void PlacementPanel::Start(TTool tool) {
    auto& input = *xDocument::GetInputMode();
    input.SetTool(tool, ToolFor(Find(Crown)), TToolLayer::Default, true, nullptr, true);
    auto* const row = dynamic_cast<xTeethSetupWidget*>(input.GetToolWidget());
    if (!row) return;
    std::vector<xTeethChainsWidget::Tooth> all;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored())
            if (const xMeshLabel* const crown = m_workflow.Find({Crown, tooth}))
                all.push_back({tooth, crown->GetId(), ml::vec3d(design.DirectionOf(tooth))});
    row->SetTeeth(std::move(all));
    row->ToothChosen = [this](int tooth) { dispatch([this, tooth] { Choose(tooth); }); };
}

void PlacementPanel::OnToothChosen() {
    ShowContacts();
    const TTool tool = xDocument::GetInputMode()->GetTool();
    Start(tool == TTool::None ? xFreeTransformObjectsByTypeWidget::Kind : tool);
}

ModelationPanel::ModelationPanel(CrownReconstruction& workflow, QWidget* parent)
    : ShapePanel(workflow, Merged, parent) {
    m_params.SetPreservationIndexEmit(Design().preservation * 100, false);
    m_params.ApplyMerge.InvokeCallback = [this] {
        dispatch([this] { Change(tr("Crown Merge"), {CrownWorkflow::Merge(m_params.PreservationIndex.Value / 100)}); });
    };
    m_params.ResetMerge.InvokeCallback = [this] {
        dispatch([this] {
            xDocument::GetInputMode()->ResetTools();
            Change(tr("Reset Merge"), {CrownWorkflow::ResetMerge()});
        });
    };
    AddControls(m_params);
    AddContacts();
    AddBottoms();
    AddPontics();
    AddTools();
    Follow();
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
}

ModelationPanel::~ModelationPanel() {
    m_workflow.UnregisterLambda(this);
}

/// The shapes stay when the insides are made anew.
void ModelationPanel::AddBottoms() {
    QToolButton* const modify = page::Button(m_items, "btnModifyBottoms", tr("Modify Bottoms"), true);
    // These are set on the tooth without its crown.
    m_bottoms.SetDirectionCollapsibleVisible(false);
    m_bottoms.SetNoCementGapCurveVisible(false);
    m_bottoms.SetResetNoCementGapCurveVisible(false);
    m_bottoms.SetCustomGapAreaVisible(false);
    m_bottoms.SetBorderCollapsibleVisible(Design().seat == crowns::Seat::Stump);
    m_bottoms.Show(Design().BottomOf(Tooth()));
    const auto make = [this](params::Button& button, bool all) {
        button.InvokeCallback = [this, all] {
            dispatch([this, all] {
                const std::optional<int> tooth = all ? std::nullopt : std::optional(Tooth());
                Change(tr("Modify Bottoms"), {CrownWorkflow::MakeBottoms(m_bottoms.Get(), tooth)});
            });
        };
    };
    make(m_bottoms.CreateBottom, false);
    make(m_bottoms.CreateAllBottoms, true);
    QWidget* const controls = AddControls(m_bottoms);
    controls->hide();
    connect(modify, &QToolButton::toggled, controls, &QWidget::setVisible);
}

void ModelationPanel::AddPontics() {
    const std::vector<CrownDesign> designs = m_workflow.Take();
    if (std::ranges::all_of(designs, [](const CrownDesign& d) { return d.teeth.size() == d.Crowned().size(); })) return;
    m_pontics.SetOffsetEmit(Design().gum, false);
    m_pontics.Cut.InvokeCallback = [this] {
        dispatch([this] { Change(tr("Cut Pontic"), {CrownWorkflow::CutPontics(m_pontics.Offset.Value)}); });
    };
    AddControls(m_pontics);
}

/// Crowns that aren't merged are shown as they were placed. The border of the others lies on the margin, where the
/// tools have to leave it.
void ModelationPanel::Follow() {
    bool merged = true;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored()) {
            xMeshLabel* const shape = m_workflow.Find({Merged, tooth});
            merged &= shape != nullptr;
            if (xMeshLabel* const placed = m_workflow.Find({Crown, tooth}))
                placed->SetVisibility(!shape && design.jaw == Jaw(), false);
            if (shape) ProtectBorder(*shape);
        }
    m_params.SetApplyMergeEnable(!merged);
    m_params.SetResetMergeEnable(merged);
    ShowContacts();
    xDocument::GetDocumentState()->SceneRepaint();
}

FinishPanel::FinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : ShapePanel(workflow, Finished, parent) {
    auto* const review = new ReviewPanel([&workflow] { return TakeFinishedBodies(workflow); }, this);
    review->SetKnown(FindThinConnectors(workflow));
    connect(review, &ReviewPanel::Chosen, this, &FinishPanel::Choose, Qt::QueuedConnection);
    m_items->addWidget(review);
    for (const CrownDesign& design : workflow.Take())
        if (!design.remarks.isEmpty()) page::Text(m_items, "lblRemarks", design.remarks)->setWordWrap(true);
    const auto button = [&](const char* name, const QString& text, bool metadata) {
        QToolButton* const save = page::Button(m_items, name, text);
        connect(
            save, &QToolButton::clicked, this, [this, &form, metadata] { ExportCrowns(m_workflow, form, metadata); },
            Qt::QueuedConnection);
    };
    button("btnExportCrowns", tr("Export STL"), false);
    button("btnExportMetadata", tr("Export Production Metadata"), true);
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            if (xMeshLabel* const body = workflow.Find({Finished, tooth})) ProtectInsides(*body, design, tooth);
    AddContacts(true);
    AddTools();
}
