/*
 * Brings the slot guide workflow into the planner, with its page, the panels of its steps and its
 * ways in and out. Begin() and Choose() start or resume it, and both first renew the document's
 * copy of the plan through TakePlan(). The panels then work on the one design of the workflow, and
 * HandOver() finally puts the guide and the cut parts into the plan. RegisterSlotGuides() ties
 * these functions together under the names of the steps and under Table.element.
 */
#include "VexelView/cad/slotguides/SlotGuidePage.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/reconstructions/engine/FreeObjects.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/slotguides/xRidoDidAddSlotsWidget.h"
#include "VexelCAD/tools/voxels/xVolumeImpressionWidget.h"
#include "VexelView/cad/guides/GuidePanel.h"
#include "VexelView/cad/guides/GuideSupports.h"
#include "VexelView/cad/sandbox/PlanObjects.h"
#include "VexelView/cad/slotguides/NameAfterBone.h"
#include "VexelView/cad/slotguides/SlotsPanel.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/TSelectActiveReconstructionWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Succeeded.h"

using namespace SlotGuideWorkflow;

namespace {

/// Takes the plan as it is now: a nerve may have been drawn anew since the last time. Returns the implants, pins, teeth
/// and nerves, which are seen beside the bones.
std::vector<int> TakePlan(TMainForm& form) {
    constexpr TCADObjectType Seen[]{TCADObjectType{22}, TCADObjectType{33}, TCADObjectType{98}, TCADObjectType{102}};
    xDocument& document = *xDocument::GetInstance();
    std::set<QString> planned;
    // Free objects are matched with the plan by their display text. One that has neither a seen
    // type nor a name in the plan isn't deleted below.
    for (const TObject3D* const item : form.Item3DCollection->AllItems()) planned.insert(item->GetDisplayText());
    std::vector<xVisualObject*> old;
    for (const auto& object : FreeObjects::Find())
        if (std::ranges::count(Seen, object->GetType()) || planned.count(object->GetDisplayText()))
            old.push_back(object.get());
    // The old copies must go before the import, or they would stand beside the new ones.
    document.DeleteVisualObjects(old, false);
    planobjects::Import(form, document);
    std::vector<int> seen;
    // Searched again, since the import has made new objects and the ids of the deleted ones are of
    // no use.
    for (const auto& object : FreeObjects::Find())
        if (std::ranges::count(Seen, object->GetType())) seen.push_back(object->GetId());
    return seen;
}

Result<WorkflowCase> Begin(TMainForm& form) {
    WorkflowCase begin;
    begin.companions = TakePlan(form);
    // The first scan alone decides on the jaw. Without scans, isUpper keeps its default.
    if (const auto scans = FindGuideScans(form); !scans.empty()) begin.isUpper = IsForUpperJaw(form, *scans.front());
    return begin;
}

std::optional<int> Choose(const std::vector<xReconstruction*>& known, TMainForm& form) {
    const auto chosen = TSelectActiveReconstructionWidget::AskForKnown(
        known, QObject::tr("RidoDid plugin reconstruction already exists."), QObject::tr("RidoDid Plugin"), &form);
    // No answer or a negative one goes back to the caller as it is; from 0 on it is the id of a
    // workflow to resume.
    if (!chosen || *chosen < 0) return chosen;
    auto& workflow =
        dynamic_cast<Reconstruction<SlotGuideDesign>&>(*xDocument::GetInstance()->GetReconstructionById(*chosen));
    // TakePlan() has replaced the objects seen beside the bones, so the ids that the workflow held
    // are out of date. The bones are looked for after it, when the plan has been imported.
    workflow.SetCompanions(TakePlan(form));
    // A failure is reported, but the chosen workflow is opened all the same.
    Succeeded(workflow.Change(QObject::tr("Importing Objects"), {AddBones(FindBones())}), workflow.GetName());
    return chosen;
}

/// So that going on tells when a bone was moved in the plan since.
void RememberBones(Reconstruction<SlotGuideDesign>& workflow, const TMainForm& form) {
    const SlotGuideDesign design = workflow.Take().front();
    // Once there are slots, the remembered state stays as it was when they were begun. Renewing it
    // would hide that a bone has moved since.
    if (!SlotsOf(design).empty()) return;
    std::vector<TSurface*> bones = FindGuideScans(form);
    // Of the plan's scans, those count whose display text is a line of boneNames; the others
    // aren't sources of this guide.
    std::erase_if(bones, [names = design.boneNames.split('\n')](const TSurface* scan) {
        return !names.contains(scan->GetDisplayText());
    });
    designsources::Begin(workflow, bones, form);
}

/// The guide is screwed to the bone.
QWidget* MakeFreeformPanel(xVisualObject& guide, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    const QString label = QObject::tr("Cut Screw Hole");
    // The click holds the guide's id and not a reference, as the object may be deleted while the
    // panel stands. If so, the click does nothing.
    QObject::connect(
        page::Button(column, "btnCutScrewHole", label), &QToolButton::clicked, panel,
        [label, id = guide.GetId()] {
            constexpr float Usual = 1.4f;
            xDocument& document = *xDocument::GetInstance();
            xVisualObject* const object = document.GetVisualObjectById(id);
            if (!object) return;
            xSelection only;  // the tool leaves all others alone
            only.Add(object);
            document.SetSelection(only, nullptr, false);
            auto parameters = std::make_unique<xObject>();
            parameters->SetProperty("Label", label);
            parameters->SetProperty("Size", Usual);
            xDocument::GetInputMode()->SetTool(xVolumeImpressionWidget::CylinderKind, std::move(parameters),
                                               TToolLayer::Default, true, nullptr, true);
        },
        Qt::QueuedConnection);
    auto* const controls = new TActiveToolWidget(panel);
    controls->SetEnabledFor({xVolumeImpressionWidget::CylinderKind});
    column->addWidget(controls);
    // Stretch 1 gives the remaining height to the edit panel, so the button and the controls stay
    // together at the top.
    column->addWidget(MakeEditPanel(guide, panel), 1);
    return panel;
}

QWidget* MakeExportPanel(Reconstruction<SlotGuideDesign>& workflow, TMainForm& form, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    // Run anew for an export or an order, so that the guide is taken as it is then and not as it
    // was when the panel was built.
    const auto find = [&workflow] {
        std::vector<ExportPart> parts;  // none when the guide was deleted
        if (const MeshPtr guide = workflow.Take().front().Shared(SlotGuideWorkflow::Guide))
            parts.push_back(ExportPart::Stl("Custom_Volume", guide));
        return parts;
    };
    const QToolButton* const write = page::Button(column, "btnExport", QObject::tr("Export RidoDid Guide"));
    // `find` is copied, because the queued click comes after this function has returned. The
    // workflow and the form are held by reference and must outlive the panel.
    QObject::connect(
        write, &QToolButton::clicked, panel, [&workflow, &form, find] { ExportParts(workflow, find(), form); },
        Qt::QueuedConnection);
    AddOrderButton(column, QObject::tr("Send RidoDid Guide to ZazAdaz"), QObject::tr("RidoDid Guides Preview"),
                   workflow, find, form);
    AddOrderButton(column, QObject::tr("Send RidoDid project to ZazAdaz"), QObject::tr("RidoDid Project Export"), form);
    const MeshPtr guide = workflow.Take().front().Shared(SlotGuideWorkflow::Guide);
    // A deleted guide counts as 0 pieces and gets no text, like one in a single piece. The pieces
    // are counted once, when the panel is made.
    if (const int pieces = guide ? guide->GetNumberOfRegions() : 0; pieces > 1)
        page::Text(column, "lblPieces", QObject::tr("The guide is in %1 pieces.").arg(pieces))->setWordWrap(true);
    column->addStretch();
    return panel;
}

/// Of several slot guides each is found by its bone.
bool NameAndGoOn(xReconstruction& workflow, TMainForm&, int) {
    // The answer is true in either case, so this question doesn't hold the user back. It is used
    // for the naming, which is due when the bone step is left.
    if (workflow.GetWizardStep() != BoneGraft) return true;
    const SlotGuideDesign design = dynamic_cast<Reconstruction<SlotGuideDesign>&>(workflow).Take().front();
    QStringList taken;
    // The workflow's own name is left out. Otherwise, passing this step twice would turn "Guide
    // (Mandible)" into "Guide (Mandible) 2", though no other guide has that name.
    for (const auto& other : xDocument::GetInstance()->GetReconstructions())
        if (other.get() != &workflow) taken << other->GetName();
    // Without a base bone the name stays as it is.
    if (const QString bone = design.BoneName(design.base); !bone.isEmpty())
        workflow.Rename(NameAfterBone(workflow.GetName(), bone, design.boneNames.split('\n'), taken));
    return true;
}

void HandOver(xReconstruction& workflow, TMainForm& form) {
    // Pairs the roles of the design with the names their meshes get in the plan. The parts cut
    // from bone and guide share one name.
    ToPlan(workflow, form,
           {{SlotGuideWorkflow::Guide, QObject::tr("RidoDid Guide")},
            {BonePart, QObject::tr("Subtracted Part")},
            {GuidePart, QObject::tr("Subtracted Part")},
            {CutBone, QObject::tr("Segmented Bone") + " - " + QObject::tr("Cut")}},
           QObject::tr("The guide is in the plan. Its file is written on the export page."));
    // Comes after the hand-over, so the plan has the guide when the export layout opens.
    form.LayoutManager->SetLayoutType(_WIZARD_REPORTS_EXPORT);
}

}  // namespace

void RegisterSlotGuides() {
    using Workflow = Reconstruction<SlotGuideDesign>;
    RegisterMeshTool<xRidoDidAddSlotsWidget>();
    WorkflowPanels::Register("RidoDidAddSlots", [](xReconstruction& any, TMainForm& form, QWidget* parent) -> QWidget* {
        // Done on entering this step and before its panel is made. The subtracting step shows the
        // same kind of panel but leaves the remembered bones alone.
        RememberBones(dynamic_cast<Workflow&>(any), form);
        return new SlotsPanel(dynamic_cast<Workflow&>(any), form, parent);
    });
    WorkflowPanels::Register("RidoDidSubtractSlots",
                             [](xReconstruction& any, TMainForm& form, QWidget* parent) -> QWidget* {
                                 return new SlotsPanel(dynamic_cast<Workflow&>(any), form, parent);
                             });
    RegisterToolPage("RidoDidFreeform", {.object =
                                             [](const xReconstruction& workflow, int jaw) {
                                                 return workflow.Find({SlotGuideWorkflow::Guide, 0}, jaw);
                                             },
                                         .panel = MakeFreeformPanel});
    WorkflowPanels::Register("RidoDidExport", [](xReconstruction& any, TMainForm& form, QWidget* parent) {
        return MakeExportPanel(dynamic_cast<Workflow&>(any), form, parent);
    });
    // The end, the question and the page below must use the same Table.element, since it is what
    // links them to this workflow.
    WorkflowPanels::RegisterEnd(Table.element, HandOver);
    WorkflowPanels::RegisterQuestion(Table.element, NameAndGoOn);
    RegisterPlannerPart("slot guides", 61, [](TMainForm& form) {
        constexpr TabWidgetTab Own{32};
        const QString name = QObject::tr("RidoDid") + "™";
        TMainTabWidget& tabs = *form.MainTabWidget;
        // The Design tab is shared and may exist already. It has to be there before the button is
        // added under it.
        if (!tabs.getTabButton(TabWidgetTab::Design))
            tabs.addTabSubmenuButton(QObject::tr("Design"), TabWidgetTab::Design, Icon("ik_design"));
        tabs.addTabButton(TabWidgetTab::Design, name, name, Own, Icon("ik_guide"));
        // Begin() supplies the case of a new workflow, and Choose() deals with those already in
        // the document. Both hold the form by reference, so it must outlive the page.
        TWorkflowPage::Add(
            form, {.layout = _WIZARD_CAD_RIDODID_PLUGIN, .tab = Own, .autosave = false, .cadMode = TMode::CAD_PLUGINS},
            {Table.element, [&form] { return Begin(form); },
             [&form](const auto& known) { return Choose(known, form); }});
    });
}
