/*
 * Builds the panels in which crowns are placed, merged, modelled and finished, on a common base
 * that colours contacts, offers the sculpting tools and keeps them on the chosen tooth. MergePanel
 * adds the merged state: Follow brings visibility, protected points and enabled controls in line
 * with the design, and the placing and modelling panels extend it with their own controls. It runs
 * once the controls exist and again after the workflow has reported a change. Tools answer through
 * callbacks, and what would end or restart the calling tool is dispatched, so that it doesn't
 * happen during the call.
 */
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
#include "VexelCAD/library/teeth/TeethRow.h"
#include "VexelCAD/library/teeth/ToothNumbers.h"
#include "VexelCAD/reconstructions/crowns/ChooseTeeth.h"
#include "VexelCAD/reconstructions/crowns/OverpressSteps.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/tools/base/xWidget.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelCAD/tools/sculpt/TFreeformToolsPalette.h"
#include "VexelCAD/tools/sculpt/xReshapeWidget.h"
#include "VexelCAD/tools/segmentation/xCrownSegmentationOneClickWidget.h"
#include "VexelCAD/tools/teeth/xFreeTransformObjectsByTypeWidget.h"
#include "VexelCAD/tools/teeth/xLaplacianLandmarkWidget.h"
#include "VexelCAD/tools/teeth/xTeethChainsWidget.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/ExportCrowns.h"
#include "VexelView/cad/crowns/TScrewAccessTubeProtectionWidget.h"
#include "VexelView/cad/review/AddAnalysis.h"
#include "VexelView/cad/review/ReviewPanel.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"

using namespace CrownWorkflow;

namespace {

/// Points that brushes leave where they are.
void ProtectBorder(xMeshLabel& shape, const CrownDesign& design, int tooth) {
    std::vector<std::pair<int, int>> edges;
    xMeshLibrary::BoundaryEdges(shape.GetMesh(), edges);
    auto& mask = shape.GetProtectionMask();
    // Sized to the points of the present mesh, which also wipes marks made for an earlier one.
    mask.assign(static_cast<std::size_t>(shape.GetMesh()->GetNumberOfPoints()), 0);
    for (const auto& [a, b] : edges) mask[a] = mask[b] = 1;
    const auto cut = design.cutSurfaces.find(tooth);
    if (cut == design.cutSurfaces.end()) return;
    // Compared by exact coordinates, without a tolerance: a point counts as held only if all three
    // numbers equal those of a point of the cut surface.
    std::set<std::array<float, 3>> held;
    for (const ml::vec3f& p : cut->second) held.insert({p.x, p.y, p.z});
    const auto points = shape.GetMesh()->Points();
    for (std::size_t i = 0; i < points.size(); ++i) mask[i] |= held.count({points[i].x, points[i].y, points[i].z}) > 0;
}

}  // namespace

// Marks the points of a finished body that brushes must not move. Those of the bottoms and cut
// surfaces are recognised by equal coordinates, while fitted surfaces, the blockout and the screw
// accesses are compared by distance, since their points need not coincide with those of the body.
// The list is taken by value because it is extended here, and it may contain nulls, which are
// removed before use.
void ProtectInsides(xMeshLabel& finished, const CrownDesign& design, int body, std::vector<xPolyData*> fitted) {
    std::set<std::array<float, 3>> inside;
    for (const int tooth : design.TeethOf(body))
        if (xPolyData* const bottom = design.Mesh(Bottom, tooth))
            for (const ml::vec3f& p : bottom->Points()) inside.insert({p.x, p.y, p.z});
    if (const auto cut = design.cutSurfaces.find(body); cut != design.cutSurfaces.end())
        for (const ml::vec3f& p : cut->second) inside.insert({p.x, p.y, p.z});
    fitted.push_back(design.Mesh(Overpress::BlockoutSurface, body));
    for (const int tooth : design.TeethOf(body)) fitted.push_back(design.Mesh(ScrewAccess, tooth));
    std::erase(fitted, nullptr);
    // The search takes the square of the distance, so 0.005 goes in as 0.000025. It gives nothing
    // when no surface lies within that reach.
    constexpr float Same = 0.005f;
    auto& mask = finished.GetProtectionMask();
    // Refilled in the order of the points, so that entry i belongs to point i.
    mask.clear();
    for (const ml::vec3f& p : finished.GetMesh()->Points())
        mask.push_back(inside.count({p.x, p.y, p.z}) > 0 || std::ranges::any_of(fitted, [&](xPolyData* surface) {
                           return bool(surface->polygon_tree()->closest(p, Same * Same));
                       }));
}

// m_top remembers how many items the base has put into the layout. AddTools can thus still insert
// the palette above everything that was added later.
ShapePanel::ShapePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent)
    : CrownPanel(workflow, parent, true), m_shaped(shaped), m_top(m_items->count()) {}

ShapePanel::~ShapePanel() {
    // Hides the colours only if this panel had contact buttons; otherwise they aren't its own.
    if (!m_contacts.empty() && SurfaceColors::Get()) SurfaceColors::Get()->Hide();
    if (const auto& input = xDocument::GetInputMode()) input->DisableFreeformTools(TToolLayer::Default);
}

void ShapePanel::AddContacts(bool finished) {
    auto* row = new QHBoxLayout;
    m_items->addLayout(row);
    // Contacts and measures exclude each other, yet all of them may be off, so the others are
    // unchecked by hand. As clicked isn't emitted by setChecked, this doesn't call the handler
    // again.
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
        // With nothing checked the finished bodies appear first in their own colour.
        m_contacts[Antagonist]->setChecked(false);
        m_items->addLayout(row = new QHBoxLayout);
        alone(m_measures[SurfaceColors::By::Thickness] = page::Button(row, "btnThickness", tr("Thickness"), true));
        alone(m_measures[SurfaceColors::By::Undercuts] = page::Button(row, "btnUndercuts", tr("Undercuts"), true));
    }
    ShowContacts();
}

xMeshLabel* ShapePanel::ShapeOf(const CrownDesign& design, int tooth) const {
    // A merged crown takes the place of the placed one as soon as it exists.
    if (m_shaped == Crown)
        if (xMeshLabel* const merged = m_workflow.Find({Merged, tooth})) return merged;
    return m_workflow.Find({m_shaped, PlaceOf(design, tooth)});
}

std::vector<xMeshLabel*> ShapePanel::FindCrowns(bool ofThisJaw) const {
    std::vector<xMeshLabel*> found;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored()) {
            if ((design.jaw == Jaw()) != ofThisJaw) continue;
            xMeshLabel* crown = ShapeOf(design, tooth);
            // A tooth that lacks the shape of this step is represented by its placed crown, so
            // that neighbours still count.
            if (!crown) crown = m_workflow.Find({Crown, tooth});
            // Teeth of one bridge can lead to the same object, which is taken once: three teeth on
            // one body give one entry.
            if (crown && !std::ranges::count(found, crown)) found.push_back(crown);
        }
    return found;
}

void ShapePanel::ShowContacts() {
    if (m_contacts.empty() || !SurfaceColors::Get()) return;
    const bool bites = m_workflow.Find({Antagonist, 0}, Jaw());
    m_contacts[Antagonist]->setEnabled(bites);
    // Without the other jaw its button is disabled and has to be unchecked too, or it would look
    // active while it shows nothing.
    if (!bites) m_contacts[Antagonist]->setChecked(false);
    for (const auto& [role, button] : m_contacts)
        if (const xMeshLabel* const scan = m_workflow.Find({role, 0}, Jaw()); scan && button->isChecked()) {
            std::vector<const xMeshLabel*> others{scan};
            // Against the antagonist the crowns of the other jaw are added, against the model
            // those of this jaw, which are the neighbours. The first checked button with a scan
            // decides, and the function returns.
            for (const xMeshLabel* const one : FindCrowns(!(role == Antagonist))) others.push_back(one);
            using enum SurfaceColors::By;
            return SurfaceColors::Get()->Show(FindCrowns(true), m_distances->isChecked() ? Distances : Contacts,
                                              others);
        }
    // Reached only when no contact was shown. Thickness and undercuts concern the chosen tooth
    // alone, and its direction has to be set before undercuts are coloured.
    for (const auto& [by, button] : m_measures)
        if (xMeshLabel* const crown = Shape(); crown && button->isChecked()) {
            crown->SetUndercutDirection(ml::vec3d(Design().DirectionOf(Tooth())).data());
            return SurfaceColors::Get()->Show(*crown, by, nullptr);
        }
    SurfaceColors::Get()->Hide();
}

void ShapePanel::AddTools(bool first) {
    AddAnalysis(*m_items, *this, [this] { return ToolParameters(); });
    // An index of -1 appends the palette, while m_top puts it above the panel's own controls.
    m_items->insertWidget(first ? m_top : -1, new TFreeformToolsPalette(new TActiveToolWidget(nullptr), this));
    m_items->addStretch();
    // Gets a function instead of finished parameters, so that a tool receives those of the tooth
    // chosen when it asks.
    xDocument::GetInputMode()->EnableFreeformTools(TToolLayer::Default, false, TFreeformTools{},
                                                   [this] { return ToolParameters(); });
    ShowTeeth();
}

void ShapePanel::AddBottoms(const std::function<void()>& before) {
    m_bottoms = std::make_unique<TCrownBottomWidgetParams>();
    QToolButton* const modify = page::Button(m_items, "btnModifyBottoms", tr("Modify Bottoms"), true);
    // Wires a button to a change. The act is built only when the dispatched call runs, so it uses
    // the view, the tooth and the values of that moment. The functions are captured by value,
    // because these local helpers are gone when the user presses the button.
    const auto change = [this, before](params::Button& button, const QString& what,
                                       const std::function<Act<CrownDesign>()>& act) {
        button.InvokeCallback = [=, this] {
            dispatch([=, this] {
                before();
                Change(what, {act()});
            });
        };
    };
    const auto turn = [&](params::Button& button, const std::function<Act<CrownDesign>()>& act) {
        change(button, tr("Insert Direction"), [act] { return CrownWorkflow::Redirect(act()); });
    };
    turn(m_bottoms->SetInsertDirectionFromView,
         [this] { return CrownWorkflow::SetDirection(TowardsViewer(), {Tooth()}); });
    turn(m_bottoms->ToothBestDirection, [this] { return CrownWorkflow::FindBestDirection({Tooth()}); });
    turn(m_bottoms->BestDirection, [this] { return BestForAll(Jaw()); });
    // These are drawn on the tooth without its crown.
    m_bottoms->SetNoCementGapCurveVisible(false);
    m_bottoms->SetResetNoCementGapCurveVisible(false);
    m_bottoms->SetCustomGapAreaVisible(false);
    m_bottoms->Limit(Design().material);
    ShowBottoms();
    change(m_bottoms->CreateBottom, tr("Modify Bottoms"),
           [this] { return CrownWorkflow::MakeBottoms(m_bottoms->Get(), Tooth()); });
    // The empty braces in place of a tooth stand for all of them.
    change(m_bottoms->CreateAllBottoms, tr("Modify Bottoms"),
           [this] { return CrownWorkflow::MakeBottoms(m_bottoms->Get(), {}); });
    QWidget* const controls = AddControls(*m_bottoms);
    controls->hide();
    connect(modify, &QToolButton::toggled, controls, &QWidget::setVisible);
}

void ShapePanel::ShowBottoms() {
    if (!m_bottoms) return;
    // What belongs to the border is offered only for a tooth that sits on a stump.
    m_bottoms->SetBorderCollapsibleVisible(Design().SeatKindOf(Tooth()) == crowns::Seat::Stump);
    m_bottoms->Show(Design().BottomOf(Tooth()));
}

void ShapePanel::PutAboveTools(QWidget* controls) {
    // Holds only if AddTools was called without `first`, so that palette and stretch are the last
    // two items. With nine items left after the removal, the controls go in at index 7, just above
    // the palette.
    constexpr int Tools = 2;  // the palette and the space below it
    m_items->removeWidget(controls);
    m_items->insertWidget(m_items->count() - Tools, controls);
}

void ShapePanel::AddFindings(std::function<std::vector<FinishedBody>()> take, std::vector<Finding> known,
                             TMainForm& form) {
    auto* const review = new ReviewPanel(std::move(take), std::move(known), this);
    connect(review, &ReviewPanel::Chosen, this, &ShapePanel::Choose);
    // The tooth is read each time the actions are asked for, so they follow the choice.
    review->SetActions(m_workflow, [this, &form] { return GetTeethReviewActions(m_workflow, Tooth(), form); });
    review->SetMargins(m_workflow, FindMargins(m_workflow));
    OfferToothEntries([review](QMenu& menu) { review->AddToothActions(menu); });
    m_items->addWidget(review);
}

std::unique_ptr<xObject> ShapePanel::ToolParameters() const {
    const xMeshLabel* const own = Shape();
    auto parameters = ToolFor(own);
    if (!own) return parameters;
    const CrownDesign design = Design();
    const int other = teeth::MirroredNumber(Tooth());
    // Owns the transformed meshes, while the entries of `placed` only point to them; it has to
    // live until the row is computed. The pointers survive growth of the vector, since it moves
    // the smart pointers and not the meshes.
    std::vector<xPolyDataPtr> meshes;
    std::vector<teeth::PlacedMesh> placed;
    const xMeshLabel* partner = nullptr;
    for (const int tooth : design.Restored()) {
        const xMeshLabel* const shape = ShapeOf(design, tooth);
        if (!shape) continue;
        // If both teeth belong to one object there is no partner, as the shape would otherwise
        // mirror itself.
        if (tooth == other && shape != own) partner = shape;
        shape->GetTransformedMesh(meshes.emplace_back(MakePolyData()).get());
        placed.push_back({tooth, meshes.back().get(), ml::vec3d(design.DirectionOf(tooth))});
    }
    if (!partner) return parameters;
    const auto row = teeth::RowOf(placed);
    const auto poseOf = [&](int tooth) { return std::ranges::find(row, tooth, &teeth::RowTooth::number)->pose; };
    const teeth::ToothPose mirror{{1, 0, 0}, {0, -1, 0}, {0, 0, 1}, {}};
    // Read from right to left: the inverse pose brings a point into the frame of the chosen tooth,
    // the mirror flips its second axis, so (1, 2, 3) becomes (1, -2, 3), and the pose of the
    // partner carries it to the other side. Without a partner the parameters have been returned
    // earlier, without a mirrored tooth.
    MirroredTooth{partner->GetId(), (poseOf(other) * mirror * poseOf(Tooth()).Inverse()).Matrix()}.Write(*parameters);
    return parameters;
}

/// The tool that is on goes over to the other crown.
void ShapePanel::OnToothChosen() {
    ShowBottoms();
    ShowContacts();
    auto& input = *xDocument::GetInputMode();
    const TTool tool = input.GetTool();
    if (tool != TTool::None) input.SetTool(tool, ToolParameters(), TToolLayer::Default, true, nullptr, true);
}

MergePanel::MergePanel(CrownReconstruction& workflow, const Role& shaped, QWidget* parent)
    : ShapePanel(workflow, shaped, parent) {
    m_workflow.RegisterLambda(this, [this] { dispatch([this] { Follow(); }); });
}

MergePanel::~MergePanel() {
    // Otherwise the workflow would go on calling a panel that no longer exists.
    m_workflow.UnregisterLambda(this);
}

void MergePanel::AddMerge() {
    // Stored as a fraction and shown in percent: 0.3 appears as 30, and the merge button divides
    // by 100 again.
    m_params.SetPreservationIndexEmit(Design().preservation * 100, false);
    m_params.ApplyMerge.InvokeCallback = [this] {
        dispatch([this] { Change(tr("Crown Merge"), {CrownWorkflow::Merge(m_params.PreservationIndex.Value / 100)}); });
    };
    m_params.ResetMerge.InvokeCallback = [this] {
        dispatch([this] {
            // Tools may still be working on the merged shapes, which the reset takes away, so they
            // end first.
            xDocument::GetInputMode()->ResetTools();
            Change(tr("Reset Merge"), {CrownWorkflow::ResetMerge()});
        });
    };
    AddControls(m_params);
}

bool MergePanel::AreMerged() const {
    // One missing shape in either jaw makes this false. If no tooth is restored at all, it is
    // true.
    return std::ranges::all_of(m_workflow.Take(), [](const CrownDesign& design) {
        return std::ranges::all_of(design.Restored(), [&](int tooth) { return design.Mesh(Merged, tooth); });
    });
}

/// The border of merged ones lies on the margin, where the tools have to leave it.
void MergePanel::Follow() {
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored()) {
            xMeshLabel* const shape = m_workflow.Find({Merged, tooth});
            if (xMeshLabel* const placed = m_workflow.Find({Crown, tooth}))
                placed->SetVisibility(!shape && design.jaw == Jaw(), false);
            // Renewed each time, because a change can give the shape another mesh, to which the
            // old mask wouldn't fit.
            if (shape) ProtectBorder(*shape, design, tooth);
        }
    const bool merged = AreMerged();
    m_params.SetPreservationIndexEnable(!merged);
    m_params.SetApplyMergeEnable(!merged);
    m_params.SetResetMergeEnable(merged);
    ShowContacts();
    xDocument::GetDocumentState()->SceneRepaint();
}

PlacementPanel::PlacementPanel(CrownReconstruction& workflow, QWidget* parent) : MergePanel(workflow, Crown, parent) {
    auto* const modes = new QHBoxLayout;
    m_items->addLayout(modes);
    const auto mode = [&](const char* name, const QString& text, TTool tool, QBoxLayout* row) {
        QToolButton* const button = m_modes[tool] = page::Button(row, name, text);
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
    // The merge controls appear only if the table says that this step makes merged crowns;
    // otherwise the user just places them here.
    if (workflow.GetTable().steps.at(workflow.GetWizardStep()).makes.count(Merged)) AddMerge();
    AddContacts();
    AddTools();
    LetChangeTeeth();
    Follow();
    // Called by hand for the first tooth. If the crowns aren't merged and no tool is on, this
    // starts the manual mode.
    OnToothChosen();
}

void PlacementPanel::Start(TTool tool) {
    auto& input = *xDocument::GetInputMode();
    input.SetTool(tool, ToolFor(Find(Crown)), TToolLayer::Default, true, nullptr, true);
    // Null when the started tool doesn't work on a row of teeth; then there is nothing more to
    // set. Otherwise it gets the crowns of all designs, not only of this jaw.
    auto* const row = FindStepTool<xTeethSetupWidget>();
    if (!row) return;
    std::vector<xTeethChainsWidget::Tooth> all;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : design.Restored())
            if (const xMeshLabel* const crown = m_workflow.Find({Crown, tooth}))
                all.push_back({tooth, crown->GetId(), ml::vec3d(design.DirectionOf(tooth))});
    row->SetTeeth(std::move(all));
    const auto scans = ScansOfJaws(m_workflow, Roles::Model, Antagonist);
    row->SetScans(scans[0], scans[1]);
    // A tooth that is merely added to the selection leaves the panel's own choice alone.
    row->ToothChosen = [this](int tooth, bool added) {
        if (!added) dispatch([this, tooth] { Choose(tooth); });
    };
}

void PlacementPanel::OnToothChosen() {
    if (AreMerged()) return ShapePanel::OnToothChosen();
    ShowContacts();
    auto* const row = FindStepTool<xTeethSetupWidget>();
    // ToothChosen is set only by Start, so its presence tells that the row has its teeth. Such a
    // tool just moves on to the tooth; if it can't, it is started again with new data.
    if (row && row->ToothChosen && row->Choose(Tooth())) return;
    const TTool tool = xDocument::GetInputMode()->GetTool();
    Start(tool == TTool::None ? xFreeTransformObjectsByTypeWidget::Kind : tool);
}

/// Merged crowns stand where they are.
void PlacementPanel::Follow() {
    MergePanel::Follow();
    const bool merged = AreMerged();
    for (const auto& [tool, button] : m_modes) button->setEnabled(!merged);
    // Ends only a placing tool. Others, such as the brushes, may stay on with merged crowns.
    if (merged && m_modes.count(xDocument::GetInputMode()->GetTool())) xDocument::GetInputMode()->ResetTools();
}

ModelationPanel::ModelationPanel(CrownReconstruction& workflow, QWidget* parent)
    : MergePanel(workflow, Merged, parent) {
    AddMerge();
    AddContacts();
    m_margin = page::Button(m_items, "btnModifyMarginLine", tr("Modify Margin Line"), true);
    connect(m_margin, &QToolButton::toggled, this, &ModelationPanel::ReviseMargin);
    auto* const tracing = new TActiveToolWidget(this);
    tracing->SetEnabledFor({xMarginLinesWidget::Kind, xCrownSegmentationOneClickWidget::Kind});
    m_items->addWidget(tracing);
    // When another tool takes over, the revision of the margin is finished: the hidden objects get
    // their look back and the button comes up. The margin tool itself is left out, or its own
    // start would end it.
    xDocument::GetInputMode()->RegisterLambda(this, [this](TTool tool, TTool, TToolLayer, xInputMode::TToolEndChange) {
        if (tool == xMarginLinesWidget::Kind) return;
        m_hidden.clear();
        m_margin->setChecked(false);
    });
    AddBottoms([] {});
    AddCuts();
    AddGums();
    AddTools();
    LetChangeTeeth();
    // Has to follow the calls above, since it uses the margin button and the list of controls that
    // they fill.
    Follow();
}

ModelationPanel::~ModelationPanel() {
    // Comes first, while workflow and panel are still whole, because a painted area is stored
    // through a change.
    EndCut();
    if (const auto& input = xDocument::GetInputMode()) {
        // Removed before ResetTools, so that ending the tool doesn't call back into a panel that
        // is being destroyed.
        input->UnregisterLambda(this);
        if (m_margin->isChecked()) input->ResetTools();
    }
}

bool ModelationPanel::MayGoOn() {
    constexpr float Usual = 0.2f;  // mm
    QStringList thin;
    for (const CrownDesign& design : m_workflow.Take())
        for (const int tooth : CrownWorkflow::FindThinTubes(design, Usual)) thin << ToothText(tooth);
    if (thin.isEmpty()) return true;
    const std::optional<float> thickness =
        TScrewAccessTubeProtectionWidget(thin.join(", "), Usual, window()).showDialog();
    // Leaving the dialog without a thickness goes on without a cover. Only a change that fails
    // keeps the user in this step.
    return !thickness || Change(tr("Apply Tube Protection"), {CrownWorkflow::CoverScrewAccesses(*thickness)});
}

void ModelationPanel::OnToothChosen() {
    // The button is released and pressed again around the change of tooth. Each toggle runs
    // ReviseMargin, so the tool ends for the old tooth and starts with the line of the new one, or
    // the button stays up if that has none.
    const bool revises = m_margin->isChecked();
    m_margin->setChecked(false);
    auto& input = *xDocument::GetInputMode();
    if (input.GetTool() == xCrownSegmentationOneClickWidget::Kind) input.ResetTools();  // it was for the other tooth
    // During a cut the base version would set the current tool again and so disturb what is being
    // painted; only the values of the bottom are renewed then.
    IsCutting() ? ShowBottoms() : ShapePanel::OnToothChosen();
    Follow();
    m_margin->setChecked(revises);
}

void ModelationPanel::Follow() {
    MergePanel::Follow();
    const CrownDesign design = Design();  // on an implant there is nothing to trace
    m_margin->setEnabled(std::ranges::count(design.Crowned(), Tooth()) > 0 && !design.implants.count(Tooth()));
    for (QWidget* const control : m_forMerged) control->setEnabled(AreMerged());
}

void ModelationPanel::ReviseMargin(bool on) {
    const xMeshLabel* const scan = m_workflow.Find({Roles::Model, 0}, Jaw());
    const CrownDesign design = Design();
    const auto line = design.margins.find(Tooth());
    // Switching off, a missing scan and a tooth without a stored line all end here. Only a margin
    // tool is ended, others stay on. If the button was down, setChecked calls this function once
    // more with false, and there it changes nothing.
    if (!on || !scan || line == design.margins.end()) {
        if (FindStepTool<xMarginLinesWidget>()) xDocument::GetInputMode()->ResetTools();
        return m_margin->setChecked(false);
    }
    auto* const tool = StartStepTool<xMarginLinesWidget>(scan);
    if (!tool) return m_margin->setChecked(false);
    // These would cover the line on the scan. The looks stay in m_hidden until another tool
    // begins.
    for (const Role& role : {Bottom, MinimalThickness, Crown, Merged})
        if (xMeshLabel* const object = Find(role))
            m_hidden.push_back(std::make_unique<BorrowedLook>(object, HideObject));
    tool->CrownOf = [&workflow = m_workflow](int tooth) { return workflow.Find({Crown, tooth}); };
    tool->SetLines({line->second});
    tool->SetTooth(Tooth());
    tool->Keep = [this](const xMarginLine& changed, const QString&) {
        if (!changed.IsDefined() || Change(tr("Modify Margin Line"), {CrownWorkflow::ReviseMargin(changed)})) return;
        // Releasing and pressing the button starts the tool anew with the line that the design
        // still holds. Dispatched, because it ends the very tool that is calling.
        dispatch([this] {  // the tool shows what was refused
            m_margin->setChecked(false);
            m_margin->setChecked(true);
        });
    };
    xDocument::GetDocumentState()->SceneRepaint();
}

void ModelationPanel::AddReview(TMainForm& form) {
    const auto find = [this, &form] { return GetTeethReviewActions(m_workflow, Tooth(), form); };
    PutAboveTools(new ReviewActions(m_workflow, find, this));
    const auto waxup = Steps::Find(m_workflow.GetTable(), Steps::DigitalWaxup);
    // Offered only if the table has such a step and the user has already been through it, as there
    // is nothing to go back to before.
    if (!waxup || !m_workflow.HasPassed(*waxup)) return;
    auto* const modify = Named(new QToolButton, "btnModifyDigitalWaxup");
    modify->setText(tr("Modify Digital Waxup"));
    modify->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    PutAboveTools(modify);
    connect(
        modify, &QToolButton::clicked, this,
        [&form, step = *waxup] {
            if (TWorkflowPage* const page = TWorkflowPage::FindOpen(form)) page->GoBackTo(step, {}, {});
        },
        Qt::QueuedConnection);
}

/// Gum that has become part of a body would shine through it.
static void HideJoinedGum(const CrownDesign& design) {
    constexpr float Same = 0.01f;
    constexpr double Many = 0.2;
    for (const auto& [gum, mesh] : design.meshes) {
        // A negative number in the key stands for an object of the document: -42 leads to the one
        // with id 42. Other meshes give null and are passed over.
        xMeshLabel* const object = gum.second < 0 ? xDocument::GetInstance()->GetMeshLabelById(-gum.second) : nullptr;
        for (const auto& [body, made] : design.meshes) {
            if (!object || !(body.first == Finished)) continue;
            const auto tree = made->polygon_tree();
            const auto points = mesh->Points();
            const auto joined =
                std::ranges::count_if(points, [&](const ml::vec3f& p) { return bool(tree->closest(p, Same * Same)); });
            // Hidden when more than a fifth of its points lie within 0.01 of a single body: of
            // 1000 points, 201 are enough and 200 are not. A gum without points stays as it is.
            if (static_cast<double>(joined) > Many * static_cast<double>(points.size()))
                object->SetVisibility(false, false);
        }
    }
}

FinishPanel::FinishPanel(CrownReconstruction& workflow, TMainForm& form, QWidget* parent)
    : ShapePanel(workflow, Finished, parent) {
    if (workflow.GetTable().pontics && FindModelation(workflow)) {
        page::Text(m_items, "lblHelp", tr("Click on Tooth Marker to add a tooth"));
        LetAddTeeth(
            [this, &form](int tooth) { ChangeReviewedTooth(m_workflow, tooth, ::Tooth{::Tooth::Type::Pontic}, form); });
    }
    // Each line of a design's remarks becomes a finding of its own, and empty lines are dropped.
    std::vector<Finding> known = FindKnown(workflow);
    for (const CrownDesign& design : workflow.Take())
        for (const QString& remark : design.remarks.split('\n', Qt::SkipEmptyParts)) known.push_back({.text = remark});
    // The bodies are passed as a function, so the review can fetch them again after a change and
    // isn't tied to those of now.
    AddFindings([&workflow] { return TakeFinishedBodies(workflow); }, std::move(known), form);
    const auto button = [&](const char* name, const QString& text, std::optional<ConstructionFormat> metadata = {}) {
        QToolButton* const save = page::Button(m_items, name, text);
        connect(
            save, &QToolButton::clicked, this, [this, &form, metadata] { ExportCrowns(m_workflow, form, metadata); },
            Qt::QueuedConnection);
    };
    button("btnExportCrowns", tr("Export STL"));
    button("btnExportMetadata", tr("Export Production Metadata"), ConstructionFormat::ProductionMetadata);
    button("btnExportHyperDENT", tr("Export HyperDENT"), ConstructionFormat::HyperDENT);
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            if (xMeshLabel* const body = workflow.Find({Finished, tooth})) ProtectInsides(*body, design, tooth);
    for (const CrownDesign& design : workflow.Take()) HideJoinedGum(design);
    AddContacts(true);
    // The palette goes above the findings and export buttons, to the place that m_top has
    // remembered.
    AddTools(true);
}
