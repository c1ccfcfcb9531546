/*
 * Adds to the object menu what a hybrid workflow offers for a clicked crown, and registers the
 * pages and side panels of its steps. For each reconstruction of the document, the menu code looks
 * up which tooth the clicked object belongs to and adds entries only when there is one. The
 * entries carry the reconstruction's id, and their callbacks receive the workflow as an argument.
 * Changes of kind go through the workflow's Change as acts, while the way back to the assignment
 * step goes through the open workflow page.
 */
#include "VexelView/cad/hybrids/HybridPanels.h"

#include <QMenu>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/waxups/WaxupWorkflow.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownReview.h"
#include "VexelView/cad/crowns/CrownShapeMenu.h"
#include "VexelView/cad/crowns/RegisterCrownPanel.h"
#include "VexelView/cad/crowns/ToothOptionsMenu.h"
#include "VexelView/cad/hybrids/DetectScrewsPanel.h"
#include "VexelView/cad/hybrids/ImportScrewsPanel.h"
#include "VexelView/cad/hybrids/TeethAssignmentPanel.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// 0 when it isn't the crown of one.
int FindTooth(const CrownReconstruction& workflow, const xVisualObject& object) {
    // The object is recognised by its address among the meshes that the workflow holds for each
    // restored tooth, so a copy with the same shape would not match.
    for (const CrownDesign& design : workflow.Take())
        for (const int tooth : design.Restored())
            for (const Role& role : {CrownWorkflow::Merged, CrownWorkflow::Crown, CrownWorkflow::Bottom})
                if (workflow.Find({role, tooth}) == &object) return tooth;
    return 0;
}

/// Leads back to where that is decided. What was traced, found and shaped comes back on the way on.
bool LeadToKinds(CrownReconstruction& workflow, TMainForm& form) {
    // Gives false, and leaves the page where it is, when the workflow has no such step or no
    // workflow page is open in the form.
    const auto step = FindStep(workflow, "TeethAssignment");
    TWorkflowPage* const page = TWorkflowPage::FindOpen(form);
    if (!step || !page) return false;
    page->GoBackTo(*step, {}, {});
    return true;
}

/// On the same base a crown is screwed down itself, or glued onto an abutment that is.
std::optional<ToothKind> OtherWay(ToothKind kind) {
    // Works in both directions: TiBaseScrew gives TiBaseAbutment and TiBaseAbutment gives
    // TiBaseScrew. Kinds in neither pair, such as Pontic, have no other way and give nothing.
    for (const auto& [crown, abutment] : {std::pair(ToothKind::TiBaseScrew, ToothKind::TiBaseAbutment),
                                          {ToothKind::ScanBodyScrew, ToothKind::ScanBodyAbutment}}) {
        if (kind == crown) return abutment;
        if (kind == abutment) return crown;
    }
    return {};
}

void AddToggles(QMenu& menu, const CrownReconstruction& workflow, int id, int tooth) {
    const std::map<int, ToothKind> kinds = HybridTeeth::Find(workflow);
    // Each tooth gets its own opposite, so a mixed set is swapped and not made uniform: with 11 as
    // TiBaseScrew and 21 as TiBaseAbutment, 11 becomes the abutment and 21 the screwed crown.
    std::vector<Act<CrownDesign>> all;
    for (const auto& [one, kind] : kinds)
        if (const auto other = OtherWay(kind)) all.push_back(HybridTeeth::Set({one}, *other));
    const auto own = kinds.count(tooth) ? OtherWay(kinds.at(tooth)) : std::nullopt;
    // The inner callback captures by value because it runs when the entry is chosen, long after
    // these locals are gone.
    const auto add = [&](const QString& text, const std::vector<Act<CrownDesign>>& acts) {
        AddCrownEntry(menu, text, id,
                      [=](CrownReconstruction& found, TMainForm&) { Succeeded(found.Change(text, acts), text); });
    };
    if (!own) return;
    menu.addSeparator();
    add(QObject::tr("Toggle Abutment/Crown Type"), {HybridTeeth::Set({tooth}, *own)});
    // With a single tooth that can be toggled, this entry would do the same as the one above it.
    if (all.size() > 1) add(QObject::tr("Toggle Abutment/Crown Types"), all);
}

void AddKindEntries(QMenu& menu, const xVisualObject& object) {
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        const int id = known->GetId();
        const CrownReconstruction* const workflow = FindCrownWorkflow(id);
        const auto step = workflow ? FindStep(*workflow, "TeethAssignment") : std::nullopt;
        // A missing workflow leaves the step empty, so it is not dereferenced here. While the
        // assignment step itself is the current one the tooth stays 0 too, since there is nothing
        // to go back to.
        const int tooth = step && *step != workflow->GetWizardStep() ? FindTooth(*workflow, object) : 0;
        if (!tooth) continue;
        AddCrownEntry(menu, QObject::tr("Modify Reconstruction Type"), id,
                      [](CrownReconstruction& found, TMainForm& form) { LeadToKinds(found, form); });
        // Toggling in place is offered only on the modelation panels and on WaxupScrews; elsewhere
        // just the way back to the assignment is.
        if (IsModelation(workflow->Panel()) || workflow->Panel() == "WaxupScrews")
            AddToggles(menu, *workflow, id, tooth);
    }
}

}  // namespace

void RegisterHybridPanels() {
    OfferObjectEntries(AddKindEntries);
    OfferKinds(LeadToKinds);
    OfferImportOfScrews();
    OfferDetectionOfScrews();
    RegisterCrownPanel<TeethAssignmentPanel>("TeethAssignment");
    // The page edits the waxup of the jaw at hand, which is kept under number 0 and not under a
    // tooth. The text is for a jaw that has none.
    RegisterToolPage("WaxupEdit", {.object =
                                       [](const xReconstruction& workflow, int jaw) {
                                           return workflow.Find({WaxupWorkflow::Waxup, 0}, jaw);
                                       },
                                   .nothing = QObject::tr("Waxup has to be selected first."),
                                   .panel = MakeEditPanel});
}
