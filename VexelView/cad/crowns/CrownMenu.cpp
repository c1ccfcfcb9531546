/*
 * Fills the context menu of a scene object according to what the object is in each crown
 * reconstruction: a crown, the gingiva or the antagonist. AddCrownEntries makes that choice and
 * hands over to AddCrown or AddScanEntries. The entries keep ids instead of pointers and look the
 * object or workflow up again when triggered, because either may be gone by then. Their actions
 * are queued on the application, so they run once the menu has returned and do not depend on its
 * lifetime. Changes to a design go through Change, while a gingiva scan is replaced directly with
 * an undo step.
 */
#include "VexelView/cad/crowns/CrownMenu.h"

#include <QApplication>
#include <QMenu>
#include <QTimer>

#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/reconstructions/crowns/ShrinkSteps.h"
#include "VexelCAD/reconstructions/engine/PatientMesh.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/ToothOptionsMenu.h"
#include "VexelView/cad/teeth/choice/TTeethReplaceWidget.h"
#include "VexelView/cad/workflows/AskForMesh.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

using namespace CrownWorkflow;
using CrownReconstruction = Reconstruction<CrownDesign>;

namespace {

/// The tooth that has it in one of these roles, or 0.
int FindTooth(const CrownReconstruction& workflow, const xVisualObject& object, std::initializer_list<Role> roles) {
    // Compares addresses, so the object must be the very one that the workflow shows. Callers use
    // the result as a condition, which works because tooth numbers start at 11.
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            for (const Role& role : roles)
                if (workflow.Find({role, tooth}) == &object) return tooth;
    return 0;
}

void Change(int workflow, const QString& what, const Act<CrownDesign>& act) {
    // If the workflow was closed after the menu had opened, nothing happens.
    auto* const found = FindCrownWorkflow(workflow);
    if (found) Succeeded(found->Change(what, {act}), what);
}

/// The object becomes another scan.
void Reshape(int object, const MeshPtr& scan) {
    xMeshLabel* const changed = xDocument::GetInstance()->GetMeshLabelById(object);
    if (!changed) return;
    {
        // The inner block ends the undo step before the scene is repainted.
        auto& history = *xDocument::GetUndoManager();
        const xUndoStep step(&history, QObject::tr("Replace"));
        history.Add(changed, std::make_unique<xMeshLabelUpdateUndo>(changed, scan.get(), true));
    }
    xDocument::GetDocumentState()->SceneRepaint();
}

/// `single`: only for this tooth. From now on all crowns come from the library that the user takes.
void TakeFromLibrary(int workflow, const std::vector<int>& teeth, bool single) {
    const auto choice = TTeethReplaceWidget::Ask(teeth, single, QApplication::activeWindow());
    // Cancelling, or choosing no teeth, also leaves the library as it was.
    if (!choice || choice->teeth.empty()) return;
    // Must come before the change: the act is given only the teeth, not the name of the library.
    xTeethDatabase::Choose(choice->name);
    Change(workflow, single ? QObject::tr("Replace") : QObject::tr("Replace Teeth"),
           CrownWorkflow::TakeFromLibrary(choice->teeth));
}

void AddCrown(QMenu& object, const CrownReconstruction& workflow, int id, int tooth) {
    QMenu& menu = *object.addMenu(QObject::tr("Replace"));
    QObject::connect(
        menu.addAction(QObject::tr("Tooth From Library")), &QAction::triggered, qApp,
        [=] { TakeFromLibrary(id, {tooth}, true); }, Qt::QueuedConnection);
    // Gathers the teeth of both jaws. The entry for several teeth appears only if there are at
    // least two, as it would otherwise repeat the one above.
    std::vector<int> all;
    for (const CrownDesign& design : workflow.Take())
        for (const int one : design.Restored()) all.push_back(one);
    if (all.size() > 1)
        QObject::connect(
            menu.addAction(QObject::tr("Teeth From Library")), &QAction::triggered, qApp,
            [=] { TakeFromLibrary(id, all, false); }, Qt::QueuedConnection);
    menu.addSeparator();
    AddShapeEntries(menu, id, tooth);
    // The outer lambda is used only while the menu is built and may hold references. The inner one
    // runs later, so it copies the tooth and the function.
    const auto segment = [&](const QString& text, void (*act)(CrownReconstruction&, int tooth, TMainForm&)) {
        AddCrownEntry(menu, text, id, [=](CrownReconstruction& found, TMainForm& form) { act(found, tooth, form); });
    };
    if (IsModelation(workflow.Panel())) segment(QObject::tr("Segment From Intraoral Model"), &SegmentFromModel);
    if (IsModelation(workflow.Panel()) && !FindImported().empty())
        segment(QObject::tr("Segment From Intraoral Object/Situ"), &SegmentCrown);
    QObject::connect(
        menu.addAction(QObject::tr("Import From File")), &QAction::triggered, qApp,
        [=] {
            // Without a mesh, as after a cancelled file dialog, the crown stays as it is.
            if (const MeshPtr crown = AskForMesh(QObject::tr("Import From File")))
                Change(id, QObject::tr("Replace"), ReplaceCrown(tooth, crown));
        },
        Qt::QueuedConnection);
    AddToothOptions(object, id, tooth);
}

}  // namespace

/// The same scan, once the tool that moves it has ended.
static void ReplaceWhenMoved(int id, const std::function<void(const MeshPtr&)>& replace) {
    // Its address is the key for registering, shared by all calls. A second move therefore takes
    // the place of a listener that is still waiting, and only one scan is watched at a time.
    static const int listener = 0;
    const xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(id);
    const auto& input = xDocument::GetInputMode();
    if (!scan || !input) return;
    // `before` is taken now, ahead of the move, and kept for the comparison.
    const auto ended = [id, replace, before = PatientMesh(*scan)] {
        xDocument::GetInputMode()->UnregisterLambda(&listener);
        const xMeshLabel* const moved = xDocument::GetInstance()->GetMeshLabelById(id);
        // A scan deleted in the meantime counts as unmoved, so nothing is replaced.
        const MeshPtr now = moved ? PatientMesh(*moved) : before;
        // A tool closed without moving anything leaves equal points, and what was made of the scan
        // is not computed again.
        if (!std::ranges::equal(now->Points(), before->Points())) replace(now);
    };
    input->UnregisterLambda(&listener);
    // `ended` removes this very listener, so it waits for the next turn of the event loop instead
    // of running while the input mode is still calling its listeners.
    input->RegisterLambda(&listener, [ended](TTool, TTool, TToolLayer, xInputMode::TToolEndChange) {
        QTimer::singleShot(0, qApp, ended);
    });
}

void AddScanEntries(QMenu& object, int id, const std::function<void(const MeshPtr&)>& replace, bool follows) {
    const auto add = [](QMenu& menu, const QString& text, const std::function<void()>& act) {
        QObject::connect(menu.addAction(text), &QAction::triggered, qApp, act, Qt::QueuedConnection);
    };
    QMenu& menu = *object.addMenu(QObject::tr("Replace"));
    QMenu* const imported = menu.addMenu(QObject::tr("Select From Imported"));
    // The scan is not offered as its own replacement. If no other was imported, the submenu stays
    // visible but disabled.
    for (const xMeshLabel* const one : FindImported())
        if (one->GetId() != id)
            add(*imported, one->GetDisplayText(), [replace, number = one->GetId()] {
                const xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(number);
                if (scan) replace(PatientMesh(*scan));
            });
    imported->menuAction()->setEnabled(!imported->isEmpty());
    add(menu, QObject::tr("Import From File"), [replace] {
        if (const MeshPtr scan = AskForMesh(QObject::tr("Import From File"))) replace(scan);
    });
    for (const auto& [text, tool] : {std::pair(QObject::tr("Modify Placement"), xTransformSelectionWidget::Kind),
                                     {QObject::tr("Matching"), xSTLRegistrationWidget::Kind}})
        add(object, text, [id, replace, follows, tool = tool] {
            xMeshLabel* const scan = xDocument::GetInstance()->GetMeshLabelById(id);
            if (!scan) return;
            scan->SetVisibility(true, true);  // the step may hide it
            StartObjectTool(tool, {scan});
            // Starting a tool can end the one before it. Listening begins only afterwards, so that
            // this end is not taken for the end of the move.
            if (follows) ReplaceWhenMoved(id, replace);
        });
}

bool MayReplaceAntagonist(const CrownReconstruction& workflow) {
    // For example, crowns on 11 and 36 give two designs, and the answer is no even if an
    // antagonist is present.
    const std::vector<CrownDesign> designs = workflow.Take();
    return designs.size() == 1 && designs.front().Mesh(Antagonist);
}

void AddCrownEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const auto* const workflow = FindCrownWorkflow(id);
        if (!workflow) continue;
        // These entries do not depend on the step; the replacing ones further down do.
        if (const int tooth =
                FindTooth(*workflow, object, {Crown, Merged, Bottom, MinimalThickness, ShrinkBase, Shrunk}))
            AddModifyEntries(menu, id, tooth);
        const QString step = workflow->Panel();
        const bool hasCrowns = step == "CrownPlacement" || IsModelation(step);
        const QStringList others{"BarModelation", "ProvisionalModelation", "ThimbleModelation"};
        if (!hasCrowns && !others.contains(step)) continue;
        // In the other steps the tooth is 0 even for a crown, which leads on to the tests for
        // gingiva and antagonist. The order matters: an object found as a crown gets the crown's
        // entries and no others.
        if (const int tooth = hasCrowns ? FindTooth(*workflow, object, {Crown, Merged}) : 0)
            AddCrown(menu, *workflow, id, tooth);
        else if (workflow->Take().size() == 1 &&
                 (&object == FindGingiva(xDocument::Mandible) || &object == FindGingiva(xDocument::Maxilla)))
            AddScanEntries(menu, object.GetId(), [gum = object.GetId()](const MeshPtr& scan) { Reshape(gum, scan); });
        else if (MayReplaceAntagonist(*workflow) && workflow->Find({Antagonist, 0}) == &object) {
            // `follows` stays false here, so the placement tools move the antagonist without a
            // ReplaceAntagonist afterwards.
            AddScanEntries(menu, object.GetId(),
                           [id](const MeshPtr& scan) { Change(id, QObject::tr("Replace"), ReplaceAntagonist(scan)); });
            QObject::connect(
                menu.addAction(QObject::tr("Edit")), &QAction::triggered, qApp,
                [scan = object.GetId()] {
                    // The page is looked up when the entry is triggered, since by then another or
                    // none may be open.
                    auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
                    if (TWorkflowPage* const page = form ? TWorkflowPage::FindOpen(*form) : nullptr)
                        page->EditObject(scan);
                },
                Qt::QueuedConnection);
        }
    }
}
