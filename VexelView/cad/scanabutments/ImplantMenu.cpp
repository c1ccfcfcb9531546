/*
 * Builds the menu entries that lead from an object in the scene back to the steps and dialogs
 * where its implant and the inside of its crown are set. AddImplantEntries asks the crown
 * workflows of the document which tooth the object belongs to and adds what that tooth's design
 * allows. An entry keeps only ids and tooth numbers; when chosen, it looks up the workflow and its
 * open page afresh and hands them to one of the helpers above. These either send the page back to
 * a step or open a dialog.
 */
#include "VexelView/cad/scanabutments/ImplantMenu.h"

#include <QApplication>
#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/scanabutments/ScanAbutmentWorkflow.h"
#include "VexelCAD/reconstructions/steps/Implants.h"
#include "VexelCAD/reconstructions/steps/Steps.h"
#include "VexelCAD/reconstructions/waxups/GumSteps.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/scanabutments/TModifyBottomMarginWidget.h"
#include "VexelView/cad/scanbodies/GoToScanBody.h"
#include "VexelView/cad/scanbodies/TImplantRotationWidget.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/xError.h"

using namespace ScanAbutmentWorkflow;

namespace {

// Goes through the listed roles of each crowned tooth and compares addresses, so only the very
// object that the workflow holds counts. 0 stands for an object that is none of these, and callers
// test for it.
int FindTooth(const CrownReconstruction& workflow, const xVisualObject& object) {
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Crowned())
            for (const Role& role : {Roles::ScanBody, Roles::Implant, Roles::Support, CrownWorkflow::Bottom,
                                     CrownWorkflow::MinimalThickness, CrownWorkflow::Merged, GumSteps::Profile})
                if (workflow.Find({role, tooth}) == &object) return tooth;
    return 0;
}

void FindScanBody(CrownReconstruction& workflow, TWorkflowPage& page, int tooth, bool replace) {
    GoToScanBody(page, FindStep(workflow, "ScanBodies").value_or(0), tooth, replace, {});
}

/// Crowns that were cut back or finished are made anew after that.
void Turn(CrownReconstruction& workflow, TWorkflowPage& page, int tooth, bool only) {
    // A workflow without a modelation step stays at its current one, and the dialog is opened
    // there all the same. The dialog is made in the callback because it needs the window of the
    // panel that GoBackTo hands over.
    page.GoBackTo(FindModelation(workflow).value_or(workflow.GetWizardStep()), {}, [=, &workflow](QWidget& panel) {
        TImplantRotationWidget(workflow, tooth, only, panel.window(), {Workflow<CrownDesign>::Any(TurnSupports)})
            .exec();
    });
}

void ModifyMargins(CrownReconstruction& workflow, TMainForm& form, int tooth, bool all) {
    // No acts come back when the dialog was discarded or left as it was, and the crowns then stay
    // untouched.
    const auto acts = TModifyBottomMarginWidget(workflow.TakeJaw(JawOf(tooth)), tooth, all, &form).showDialog();
    if (!acts.empty()) ChangeShapedTeeth(workflow, QObject::tr("Modify Bottom Margin"), acts, tooth, form);
}

/// The one that crowns have, or a new one.
QMenu& FindModify(QMenu& menu) {
    // The submenu is recognised by its translated title, so this text has to be the same one that
    // the crown entries use, or a second submenu appears.
    const QString title = QObject::tr("Modify");
    for (QAction* const entry : menu.actions())
        if (entry->menu() && entry->text() == title) {
            entry->menu()->addSeparator();
            return *entry->menu();
        }
    return *menu.addMenu(title);
}

}  // namespace

void AddImplantEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const CrownReconstruction* const workflow = FindCrownWorkflow(id);
        // Workflows whose table has no step for bottom margins are passed over, and so are those
        // that show the scan body panel at the moment.
        if (!workflow || !Steps::Find(workflow->GetTable(), Steps::BottomMargins) || workflow->Panel() == "ScanBodies")
            continue;
        const int tooth = FindTooth(*workflow, object);
        if (!tooth) continue;
        const CrownDesign design = workflow->TakeJaw(JawOf(tooth));
        const auto add = [id](QMenu& to, const QString& text,
                              const std::function<void(CrownReconstruction&, TWorkflowPage&, TMainForm&)>& act) {
            // The workflow can be closed while the menu is open, so the entry holds its id and
            // looks it up when triggered; without a workflow or an open page nothing happens. The
            // queued connection lets the menu finish first, as the acts may switch pages or run a
            // dialog.
            QObject::connect(
                to.addAction(text), &QAction::triggered, qApp,
                [id, act] {
                    auto* const found = FindCrownWorkflow(id);
                    auto* const form = dynamic_cast<TMainForm*>(frmmainform.data());
                    TWorkflowPage* const page = form ? TWorkflowPage::FindOpen(*form) : nullptr;
                    if (found && page) act(*found, *page, *form);
                },
                Qt::QueuedConnection);
        };
        if (ScanBodies::IsImplantReplaceEnabled(design.implants.Registered(tooth)))
            add(menu, QObject::tr("Replace Implant Connection"),
                [tooth](auto& found, auto& page, auto&) { FindScanBody(found, page, tooth, true); });
        QMenu& modify = FindModify(menu);
        const auto profiles = FindStep(*workflow, "GumProfiles");
        // First the entries for this crown, then those in the plural, which need at least two
        // crowns in the jaw.
        for (const bool all : {false, true}) {
            if (all && design.Crowned().size() < 2) continue;
            add(modify, all ? QObject::tr("Marker Registrations") : QObject::tr("Marker Registration"),
                [tooth](auto& found, auto& page, auto&) { FindScanBody(found, page, tooth, false); });
            add(modify, all ? QObject::tr("Implant Rotations") : QObject::tr("Implant Rotation"),
                [=](auto& found, auto& page, auto&) { Turn(found, page, tooth, !all); });
            if (design.Mesh(CrownWorkflow::Bottom, tooth))
                add(modify, all ? QObject::tr("Bottom Margins") : QObject::tr("Bottom Margin"),
                    [=](auto& found, auto&, auto& form) { ModifyMargins(found, form, tooth, all); });
            // Going back makes sense only where the workflow has this step and isn't standing on
            // it already.
            if (profiles && *profiles != workflow->GetWizardStep())
                add(modify, all ? QObject::tr("Emergence Profiles") : QObject::tr("Emergence Profile"),
                    [=](auto& found, auto& page, auto&) {
                        page.GoBackTo(*profiles, [tooth, &found] { found.SetActiveTooth(tooth); }, {});
                    });
        }
    }
}
