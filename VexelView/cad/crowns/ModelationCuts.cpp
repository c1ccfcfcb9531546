/*
 * Adds the controls that cut merged crowns against the other jaw, their neighbours, the gum, each
 * other or a plane, and runs the tool for it. StartCut puts the tool on the scan that suits the
 * kind and hands it the area painted earlier. The tool then calls Cut, which stores the area and
 * cuts in a single change, while EndCut stores the area when the tool is left without a cut. The
 * tool is searched for whenever it is needed and not kept, since it can end between two calls. The
 * cut buttons go into m_forMerged, whose controls Follow enables only while the crowns are merged.
 */
#include <QCheckBox>
#include <QHBoxLayout>
#include <QToolButton>

#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/tools/abutments/xVirtualGingivaWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/ShapePanels.h"
#include "VexelView/cad/crowns/xCrownBridgeSelectAreaCutIntersectionsWidget.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/pages/PageForm.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/xError.h"

using namespace CrownWorkflow;

namespace {

xCrownBridgeSelectAreaCutIntersectionsWidget* CutTool() {
    return FindStepTool<xCrownBridgeSelectAreaCutIntersectionsWidget>();
}

}  // namespace

bool ModelationPanel::IsCutting() {
    return CutTool();
}

void ModelationPanel::AddCuts() {
    page::Section(m_items, "lblCuts", tr("Cut Intersections"));
    auto* row = new QHBoxLayout;
    m_items->addLayout(row);
    const CrownDesign design = Design();
    // Teeth without a crown of their own count as pontics: three teeth of which two are crowned
    // give 3 != 2, and the Pontic button is offered.
    const bool pontics = design.teeth.size() != design.Crowned().size(), several = design.teeth.size() > 1;
    const auto button = [&](const char* name, const QString& text, TCutIntersections kind, bool offered) {
        if (!offered) return;
        QToolButton* const cut = page::Button(row, name, text);
        m_forMerged.push_back(cut);
        connect(
            cut, &QToolButton::clicked, this, [this, kind] { StartCut(kind); }, Qt::QueuedConnection);
    };
    button("btnCutOcclusal", tr("Occlusal"), TCutIntersections::Occlusal, m_workflow.Find({Antagonist, 0}, Jaw()));
    button("btnCutApproximal", tr("Approximal"), TCutIntersections::Approximal, true);
    const bool hasGum = FindGingiva(Jaw());
    // Breaks the buttons into rows by what is offered. A single tooth without gum needs one row;
    // several teeth or gum give a second; both together give a third, so that Approximal Gingiva
    // stands alone in the middle one.
    if (several || hasGum) m_items->addLayout(row = new QHBoxLayout);
    button("btnCutApproximalGingiva", tr("Approximal Gingiva"), TCutIntersections::ApproximalGingiva, hasGum);
    if (several && hasGum) m_items->addLayout(row = new QHBoxLayout);
    button("btnCutPontic", tr("Pontic"), TCutIntersections::Pontic, pontics);
    button("btnCutInterdental", tr("Interdental"), TCutIntersections::Interdental, several);
    button("btnCutPlane", tr("Plane"), TCutIntersections::Plane, true);
    auto* const controls = new TActiveToolWidget(this);
    controls->SetEnabledFor({xCrownBridgeSelectAreaCutIntersectionsWidget::Kind});
    m_items->addWidget(controls);
    auto* const thickness = Named(new QCheckBox(tr("Anticipate Minimal Thickness")), "chkMinimalThickness");
    thickness->setToolTip(tr("Thin walls grow outwards when the crowns are finished."));
    thickness->setChecked(design.anticipatesThickness);
    m_items->addWidget(thickness);
    // Listens to clicked, which setChecked doesn't emit, so only the user's own click makes a
    // change.
    connect(
        thickness, &QCheckBox::clicked, this,
        [this](bool on) { Change(tr("Minimal Thickness"), {AnticipateThickness(on)}); }, Qt::QueuedConnection);
}

void ModelationPanel::StartCut(TCutIntersections kind) {
    const auto* const now = CutTool();
    // Asked before EndCut, which ends the tool. A second click on the same kind thus only switches
    // it off.
    const bool ends = now && now->GetCut() == kind;
    EndCut();
    // An occlusal cut is painted on the other jaw and a gingival one on the gum; all other kinds,
    // the plane included, use the model of this jaw.
    const Role& role = kind == TCutIntersections::Occlusal ? Antagonist : Roles::Model;
    xMeshLabel* const scan =
        kind == TCutIntersections::ApproximalGingiva ? FindGingiva(Jaw()) : m_workflow.Find({role, 0}, Jaw());
    if (ends || !scan) return;
    StartStepTool<xCrownBridgeSelectAreaCutIntersectionsWidget>(scan);
    auto* const tool = CutTool();
    if (!tool) return;
    // Read after EndCut, so that it already holds an area which that call has just stored.
    const CrownDesign design = Design();
    const auto areas = design.cutAreas.find(0);
    // A pointer to the member that holds the areas of this kind, or null. Without it, or without
    // stored areas, the tool begins with an empty vector.
    const auto own = AreaOf(kind);
    if (kind == TCutIntersections::Plane) {
        std::vector<vtkActor*> crowns;
        ml::vec3f up;
        for (const int tooth : design.Restored()) {
            up += design.DirectionOf(tooth);
            if (const xMeshLabel* const shape = m_workflow.Find({Merged, tooth})) crowns.push_back(shape->GetActor());
        }
        // The sum of the directions, brought to unit length, lies between them: (0, 0, 1) and (0,
        // 1, 0) give about (0, 0.71, 0.71).
        tool->BeginPlane(std::move(crowns), normalized(ml::vec3d(up)));
    } else
        tool->Begin(kind, own && areas != design.cutAreas.end() ? areas->second.*own : std::vector<float>(),
                    kind == TCutIntersections::Pontic ? design.gum : 0);
    // Keeps the id and not the pointer, and looks the objects up at each call, so nothing is
    // touched that was replaced meanwhile. The antagonist is switched only if it is the very scan
    // being painted.
    tool->Painting = [this, id = scan->GetId()](bool on) {
        // The scan lies behind the crowns, and the other jaw isn't shown otherwise.
        for (const CrownDesign& one : m_workflow.Take())
            for (const int tooth : one.Restored())
                if (xMeshLabel* const shape = m_workflow.Find({Merged, tooth})) shape->SetOpacity(on ? 0.5 : 1, false);
        if (xMeshLabel* const other = m_workflow.Find({Antagonist, 0}, Jaw()); other && other->GetId() == id)
            other->SetVisibility(on, false);
        xDocument::GetDocumentState()->SceneRepaint();
    };
    tool->Cut = [this, kind](const CutParams& params) { Cut(kind, params); };
}

/// Gum that the patient lacks, for teeth that stand on different things.
void ModelationPanel::AddGums() {
    if (m_workflow.GetTable().waxup || !Steps::Find(m_workflow.GetTable(), Steps::TeethAssignment)) return;
    QToolButton* const gum = page::Button(m_items, "btnVirtualGingiva", tr("Virtual Gingiva"));
    m_forMerged.push_back(gum);
    connect(
        gum, &QToolButton::clicked, this,
        [this] {
            if (xMeshLabel* const jaw = m_workflow.Find({Roles::Model, 0}, Jaw()))
                StartObjectTool(xVirtualGingivaWidget::Kind, {jaw});
        },
        Qt::QueuedConnection);
}

/// What was painted stays for the next time.
void ModelationPanel::EndCut() {
    auto* const tool = CutTool();
    if (!tool) return;
    // Kind and area have to be taken before ResetTools, after which the tool must not be used.
    const TCutIntersections kind = tool->GetCut();
    const auto area = tool->TakeArea();
    // Gives crowns and antagonist their usual look back while the callback still exists.
    if (tool->Painting) tool->Painting(false);
    xDocument::GetInputMode()->ResetTools();
    // Without an area there is no change, and so no empty step of undo.
    if (area) Change(tr("Define Cutting Area"), {SetCutArea(Jaw(), kind, *area)});
}

void ModelationPanel::Cut(TCutIntersections kind, const CutParams& params) {
    const auto report = std::make_shared<CutReport>();
    // The area and the cut go into one change, so a single undo takes back both.
    std::vector<Act<CrownDesign>> acts;
    if (auto* const tool = CutTool())
        if (const auto area = tool->TakeArea()) acts.push_back(SetCutArea(Jaw(), kind, *area));
    // A copy, since for the gingival cut the surface is replaced by the mesh of the gum.
    CutParams own = params;
    if (const xMeshLabel* const gum = FindGingiva(Jaw()); gum && kind == TCutIntersections::ApproximalGingiva)
        own.surface = PatientMesh(*gum);
    // CutPontics gets only the offset and no report, so for pontics the report stays empty and
    // none of the messages about refused cuts appears.
    acts.push_back(kind == TCutIntersections::Pontic ? CutPontics(params.offset)
                                                     : CutIntersections(Jaw(), kind, own, report));
    if (!Change(tr("Cut Intersections"), acts)) return;
    if (kind == TCutIntersections::Plane && !report->cut.isEmpty())
        dispatch([this] { EndCut(); });  // the tool has called this
    else if (kind == TCutIntersections::Plane && report->refused.isEmpty())
        xError::ShowError(tr("The cutting plane did not intersect any eligible mesh."), tr("Cut With Plane"));
    if (report->refused.isEmpty()) return;
    const QString pairs = report->refused.join(", ");
    // Here the entries are pairs of teeth and fit into one sentence; for the other kinds each
    // entry gets its own line.
    if (kind == TCutIntersections::Interdental)
        xError::ShowError(tr("Following pairs (%1) will not be cut, due to mesh border collisions.").arg(pairs),
                          tr("Interdental Cut Warning"));
    else
        xError::ShowError(report->refused.join('\n'), tr("Cut Intersections"));
}
