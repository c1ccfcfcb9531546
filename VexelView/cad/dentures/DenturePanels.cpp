/*
 * Registers what the denture workflow shows at its steps and what happens when a denture is
 * exported, handed to the plan or questioned on the way to the next step. Panels are tied together
 * by name: an outer panel adds its own buttons or prepares the body, then opens the registered
 * tool page inside itself. Export gathers a list of parts from the designs, each with a name and
 * its content or a function that writes it, and passes the list on in one go. Which parts these
 * are depends on the wizard step and on whether the denture was imported.
 */
#include "VexelView/cad/dentures/DenturePanels.h"

#include <QDir>
#include <QFileInfo>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/library/dentures/Thicken.h"
#include "VexelCAD/reconstructions/dentures/DentureFiles.h"
#include "VexelCAD/reconstructions/dentures/DentureGuide.h"
#include "VexelCAD/reconstructions/smile/MockupWorkflow.h"
#include "VexelCAD/tools/voxels/xVolumeAddTextWidget.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/crowns/CrownMenu.h"
#include "VexelView/cad/dentures/BasePanel.h"
#include "VexelView/cad/dentures/FinalizePanel.h"
#include "VexelView/cad/dentures/ImportFolder.h"
#include "VexelView/cad/dentures/ProtectFit.h"
#include "VexelView/cad/workflows/BlockoutPanel.h"
#include "VexelView/cad/workflows/EndLabels.h"
#include "VexelView/cad/workflows/ExportParts.h"
#include "VexelView/cad/workflows/FirstText.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/OrderButton.h"
#include "VexelView/cad/workflows/StepTool.h"
#include "VexelView/cad/workflows/ToPlan.h"
#include "VexelView/cad/workflows/ToolPage.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/files/WriteFile.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

using namespace DentureWorkflow;

namespace {

/// All tools for one body of a jaw.
void RegisterEditPanel(const char* name, const Role& role) {
    RegisterToolPage(name, {.object =
                                [role](const xReconstruction& workflow, int jaw) {
                                    return workflow.Find({role, 0}, jaw);
                                },
                            .nothing = QObject::tr("Denture bases have to be defined first."),
                            .panel = MakeEditPanel});
}

/// For what a guide consists of: the base and its splint.
void RegisterGuidePanel(const char* name, QWidget* (*panel)(xVisualObject&, QWidget*)) {
    RegisterToolPage(name, {.object =
                                [](const xReconstruction& workflow, int jaw) {
                                    return workflow.Find({DentureGuide::Guide, 0}, jaw);
                                },
                            .nothing = QObject::tr("Denture bases have to be defined first."),
                            .panel = panel,
                            .pieces = &DentureGuide::Guide,
                            .others =
                                [](const xReconstruction& workflow, int jaw) {
                                    // The list has one entry for the splint even when the lookup
                                    // finds none and gives null.
                                    return std::vector<xVisualObject*>{workflow.Find({DentureGuide::Splint, 0}, jaw)};
                                }});
}

// Puts an order button above the guide tools. The button gets a function instead of a finished
// list, so the parts can be gathered from the designs as they are when it is called.
QWidget* MakeGuidesPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    const auto guides = [&workflow] {
        std::vector<ExportPart> parts;
        // Two jaws with guide and splint each give four parts; a body that a jaw lacks is left out
        // without a message.
        for (const DentureDesign& design : Take(workflow))
            for (const Role& role : {DentureGuide::Guide, DentureGuide::Splint})
                if (const MeshPtr body = design.Shared(role))
                    parts.push_back(ExportPart::Stl(DentureFiles::JawName(design) + ' ' + role.name, body));
        return parts;
    };
    AddOrderButton(column, QObject::tr("Send Denture Guides to ZazAdaz"), QObject::tr("Denture Guides Preview"),
                   workflow, guides, form);
    column->addWidget(WorkflowPanels::Open("DentureGuideTools", workflow, form, panel), 1);
    return panel;
}

/// Texts are written into the guide one after the other.
QWidget* MakeTextPanel(xVisualObject& guide, QWidget* parent) {
    using Text = xVolumeAddTextWidget;
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    // The button works as a switch: press starts or ends the tool, and the lambda registered below
    // sets the checked state.
    QToolButton* const add = page::Button(column, "btnAddText", QObject::tr("Add Text"), true);
    auto* const controls = new TActiveToolWidget(panel);
    controls->SetEnabledFor({Text::Kind});
    column->addWidget(controls);
    // Keeps the id instead of the reference, because the guide can be replaced or removed while
    // the panel lives.
    column->addWidget(MakeFreeformTools(
        [id = guide.GetId()]() -> const xVisualObject* { return xDocument::GetInstance()->GetVisualObjectById(id); },
        panel));
    column->addStretch();
    const auto press = [id = guide.GetId()] {
        // Whether a text is being placed is read from the running tool, not from the button, whose
        // own state has already changed with the click.
        if (FindStepTool<Text>()) return EndStepTool<Text>();  // pressed again: rather not
        xMeshLabel* const own = xDocument::GetInstance()->GetMeshLabelById(id);
        // Without the guide there is nothing to write on, so the selection stays as it was.
        if (!own) return;
        xSelection only;
        only.Add(own);
        xDocument::GetInstance()->SetSelection(only, nullptr, false);
        Text* const tool = StartStepTool<Text>(own);
        // The first text is typed only if the tool has started and the main window is a TMainForm.
        // Otherwise a started tool simply waits.
        if (const auto* const form = qobject_cast<TMainForm*>(frmmainform); tool && form) TypeFirstText(*tool, *form);
    };
    // Queued, so the tool starts or ends from the event loop, after the button is done with its
    // click.
    QObject::connect(add, &QToolButton::clicked, panel, press, Qt::QueuedConnection);
    // Keeps the button in step with the active tool, also when the tool was ended by something
    // other than the button.
    xDocument::GetInputMode()->RegisterLambda(
        panel, [add](TTool now, TTool, TToolLayer, xInputMode::TToolEndChange) { add->setChecked(now == Text::Kind); });
    // The registered lambda holds the button, a child of the panel, so it must not outlive the
    // panel. It is unregistered before the tool ends, so that this last tool change no longer
    // reaches the button. The input mode itself may be gone by then.
    QObject::connect(panel, &QObject::destroyed, [panel] {
        if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(panel);
        EndStepTool<Text>();
    });
    return panel;
}

// Masks the side of each base that lies on the jaw, so that brushes leave the fit alone. A jaw
// without a base or a blockout surface gives null here, which ProtectFit skips.
void ProtectInside(const xReconstruction& workflow) {
    for (const DentureDesign& design : Take(workflow))
        ProtectFit(workflow.Find({Base, 0}, design.jaw), design.Mesh(Roles::BlockoutSurface), design.Offset);
}

// The lambda holds its own copy of the text, since the part may be written after this has
// returned.
ExportPart TextPart(const QString& name, const QByteArray& text) {
    return {'_' + name, [text](const QString& path) { return WriteFile(path, text); }};
}

/// The other program knows them by their names.
ExportPart SourcePart(const QString& name, const QByteArray& content) {
    return {'_' + name, [=](const QString& path) -> Status {
                // Only the folder of the chosen path counts: for out/case_scan.stl and the name
                // scan.stl, the file is out/scan.stl, without the prefix that the path carries.
                const QString own = QFileInfo(path).dir().filePath(name);
                // A file already there is compared before anything is written. The same bytes
                // count as done, so a second export into the folder works; other bytes fail, so
                // that a file of another case isn't overwritten.
                if (QFile known(own); known.open(QFile::ReadOnly)) {
                    if (known.readAll() == content) return {};
                    return Fail(Failure::Kind::BadInput,
                                QObject::tr("Another file with the name %1 is there already.").arg(name).toStdString());
                }
                return WriteFile(own, content);
            }};
}

/// The bodies of each jaw, and what their maker's program reads beside them.
void ExportAs(ConstructionFormat format, xReconstruction& workflow, TMainForm& form) {
    std::vector<ExportPart> parts;
    // Handed to Find for each jaw; if it isn't zero in the end, the export comes with the note
    // about prefabricated teeth.
    int bought = 0;
    std::vector<DentureDesign> designs = Take(workflow);
    // Everything below, down to the info file, uses the designs that Laid returns, so this has to
    // come before the first part is made.
    for (DentureDesign& design : designs) design = DentureFiles::Laid(std::move(design));
    // A guide belongs to the denture as it came.
    const bool isGuideForImported =
        designs.front().isImported && workflow.GetWizardStep() == DentureGuide::GenuineCheck;
    // The files that the denture was read from are taken from the first design alone and go out
    // with their bytes unchanged.
    if (const auto& sources = designs.front().importedFiles.all; isGuideForImported && sources)
        for (const auto& [name, content] : *sources) parts.push_back(SourcePart(name, content));
    for (const DentureDesign& design : designs) {
        // For a guide of an imported denture, only files whose `*file.type` is zero are added to
        // the source files. In the other cases each file that Find returns is exported.
        for (const DentureFile& file : DentureFiles::Find(design, bought))
            if (!isGuideForImported || !*file.type) parts.push_back(ExportPart::Stl(file.name, file.mesh));
        // The points and the margin belong to Top, so a jaw without it ends here with its meshes
        // only.
        if (!design.Mesh(Top)) continue;
        const QString jaw = DentureFiles::JawName(design);
        parts.push_back(TextPart(jaw + "_TopCaps.pts", DentureFiles::MakePoints(design)));
        // An empty margin gives no part, so no empty file is written.
        if (const QByteArray margin = DentureFiles::MakeTopMargin(design); !margin.isEmpty())
            parts.push_back(TextPart(jaw + "_TopCaps_Reduced_Addition.txt", margin));
    }
    // True for a finalized denture, and at the genuine check only if the denture wasn't imported.
    // Other steps export without the info file.
    const bool hasInfo = workflow.GetWizardStep() == FinalizedRegular ||
                         (workflow.GetWizardStep() == DentureGuide::GenuineCheck && !isGuideForImported);
    if (hasInfo)
        parts.push_back({"_ConstructionInfo.xml", [designs, format](const QString& path) {
                             // Cuts off the last section after an underscore:
                             // case_7_ConstructionInfo becomes case_7. Underscores within the
                             // case's own name stay, because only the last section goes.
                             const QString stem = QFileInfo(path).completeBaseName().section('_', 0, -2);
                             return WriteFile(path, DentureFiles::MakeInfo(designs, stem, format));
                         }});
    ExportParts(workflow, parts, form,
                bought ? QObject::tr("Exporting prefabricated single-tooth models is disabled; only connected teeth "
                                     "will be included in the export.")
                       : QString());
}

// Fixes the format so that the function can be registered as the export of a table; the other
// format has its own button in MakeFinishedPanel.
void ExportDentures(xReconstruction& workflow, TMainForm& form) {
    ExportAs(ConstructionFormat::ProductionMetadata, workflow, form);
}

// Shows the remarks of the jaws that have some, then a second export format, then the tools for
// the finished body.
QWidget* MakeFinishedPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent) {
    auto* const panel = new QWidget(parent);
    auto* const column = new QVBoxLayout(panel);
    column->setContentsMargins(0, 0, 0, 0);
    for (const DentureDesign& design : Take(workflow))
        if (!design.remarks.isEmpty()) page::Text(column, "lblRemarks", design.remarks)->setWordWrap(true);
    // Queued with the panel as its context: the export starts after the click has been handled,
    // and not at all if the panel is gone by then.
    QObject::connect(
        page::Button(column, "btnExportHyperDENT", QObject::tr("Export HyperDENT")), &QToolButton::clicked, panel,
        [&workflow, &form] { ExportAs(ConstructionFormat::HyperDENT, workflow, form); }, Qt::QueuedConnection);
    column->addWidget(WorkflowPanels::Open("DentureFinalizedTools", workflow, form, panel), 1);
    return panel;
}

// The wizard step picks the bodies: guide and splint at the genuine check, the finished denture
// and its teeth after finalizing, and the separate parts under their role names at any other step.
void GiveToPlan(xReconstruction& workflow, TMainForm& form) {
    const QString done = QObject::tr("The denture is in the plan. Its file is written on the export page.");
    if (workflow.GetWizardStep() == DentureGuide::GenuineCheck)
        ToPlan(workflow, form, {{DentureGuide::Guide, "Denture Guide"}, {DentureGuide::Splint, "Bite Splint"}}, done,
               true);
    else if (workflow.GetWizardStep() == FinalizedRegular)
        ToPlan(workflow, form, {{Finished, "Denture"}, {DentureWorkflow::Tooth, "Denture Tooth"}}, done, true);
    else
        ToPlan(workflow, form, {{Top, Top.name}, {Bottom, Bottom.name}, {Pockets, Pockets.name}, {Caps, Caps.name}},
               done, true);
}

// Judges the designs of all jaws together and only informs; the answer holds nothing up.
void TellWhetherGenuine(const xReconstruction& workflow) {
    xError::ShowError(DentureFiles::AreGenuine(Take(workflow)) ? QObject::tr("Teeth are genuine.")
                                                               : QObject::tr("Teeth are not genuine."),
                      QObject::tr("Genuine Check"));
}

/// In mm.
constexpr BlockoutPanel::Thickness Thickness{0.5f, 3, 0.5f};
// Takes the place of a design's own minimal thickness where that is below the least allowed one: 0
// becomes 2, while 3 stays 3.
constexpr float Usual = 2;

/// A thin base breaks.
bool AskForThickness(xReconstruction& workflow, TMainForm&, int choice) {
    if (workflow.GetWizardStep() == DentureGuide::Texts) TellWhetherGenuine(workflow);
    // Only choice 0 at Gingiva leads to the question. All other ways return true without touching
    // the design.
    if (workflow.GetWizardStep() != Gingiva || choice != 0) return true;
    const QString title = QObject::tr("Minimal thickness");
    // An answer other than 0 leaves the base as it is and still returns true. Only a thickening
    // that was wanted and didn't succeed returns false.
    if (xError::ShowError(QObject::tr("Do you want to anticipate minimal thickness?"), title, true, true) != 0)
        return true;
    const Act<DentureDesign> thicken = [](DentureDesign& design, Job& job) -> Status {
        // Older designs have none of their own.
        const float own = design.blockout.MinimalThickness, least = own < Thickness.least ? Usual : own;
        // A design without a base or a jaw surface has nothing to thicken and counts as a success.
        xPolyData *const base = design.Mesh(Base), *const jaw = design.Mesh(Roles::BlockoutSurface);
        if (!base || !jaw) return {};
        // The base is replaced only when Thicken succeeds; a failure is passed on and the design
        // keeps its old base.
        return dentures::Thicken(base, jaw, design.Offset, least, job).map([&](xPolyDataPtr&& thick) {
            design.Set(Base, 0, std::move(thick));
        });
    };
    return Succeeded(Change(workflow, title, thicken), title);
}

/// While teeth are placed in one jaw, the other one's scan can be replaced or moved.
void AddOtherJaw(QMenu& menu, const xVisualObject& object) {
    // The object only gets entries if it is the other jaw of a denture workflow that is at tooth
    // placement and has exactly one design. The last test compares addresses, so a different
    // object with the same role doesn't count.
    for (const auto& known : xDocument::GetInstance()->GetReconstructions()) {
        auto* const workflow = dynamic_cast<xReconstruction*>(known.get());
        if (!workflow || workflow->GetTable().kind != &DesignKind::Of<DentureDesign>() ||
            workflow->Panel() != "MockupPlacement" || workflow->Take().size() != 1 ||
            workflow->Find({SetupWorkflow::OtherJaw, 0}) != &object)
            continue;
        // The entry may be used after the workflow has gone, so it keeps the id and looks the
        // workflow up again. If none is found, the scan is dropped.
        AddScanEntries(menu, object.GetId(), [id = workflow->GetId()](const MeshPtr& scan) {
            const QString what = QObject::tr("Replace");
            if (auto* const found = dynamic_cast<xReconstruction*>(xDocument::GetInstance()->GetReconstructionById(id)))
                Succeeded(Change(*found, what, ReplaceOtherJaw(scan)), what);
        });
    }
}

}  // namespace

// Connects names, tables and functions. Some panels open others by name, such as DentureGingiva
// with DentureGingivaTools, so a name changed here has to change in the function that opens it,
// too.
void RegisterDenturePanels() {
    OfferObjectEntries(AddOtherJaw);
    RegisterDentureTools();
    RegisterDentureImport();
    RegisterBlockoutPanel<DentureDesign>("DentureBlockout", Thickness);
    WorkflowPanels::Register("DentureBase", [](xReconstruction& workflow, TMainForm&, QWidget* parent) -> QWidget* {
        return new DentureBasePanel(workflow, parent);
    });
    WorkflowPanels::Register("DentureFinalize",
                             [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 return new DentureFinalizePanel(workflow, form, parent);
                             });
    // Copies aren't asked about thickness: CopyTable is missing here, though it is in the loop at
    // the end.
    for (const auto* const table : {&Table, &ImportTable})
        WorkflowPanels::RegisterQuestion(table->element, AskForThickness);
    RegisterEditPanel("DentureBridge", MockupWorkflow::Merged);
    RegisterEditPanel("DentureGingivaTools", Base);
    WorkflowPanels::Register("DentureGingiva",
                             [](xReconstruction& workflow, TMainForm& form, QWidget* parent) -> QWidget* {
                                 // The mask is made anew each time the panel is built, before the
                                 // tools whose brushes heed it are opened.
                                 ProtectInside(workflow);
                                 return WorkflowPanels::Open("DentureGingivaTools", workflow, form, parent);
                             });
    RegisterEditPanel("DentureFinalizedTools", Finished);
    WorkflowPanels::Register("DentureFinalized", MakeFinishedPanel);
    RegisterGuidePanel("DentureTexts", MakeTextPanel);
    RegisterGuidePanel("DentureGuideTools", MakeEditPanel);
    WorkflowPanels::Register("DentureGuides", MakeGuidesPanel);
    RegisterEditPanel("DentureParts", Top);
    // Way back, export and end are the same for the three tables. A further table has to be added
    // here to get them.
    for (const auto* const table : {&Table, &CopyTable, &ImportTable}) {
        EndLabels::RegisterBack(table->element, TeethReplace, QObject::tr("Discard Changes"));
        WorkflowPanels::RegisterExport(table->element, Finished, ExportDentures);
        WorkflowPanels::RegisterEnd(table->element, GiveToPlan);
    }
}
