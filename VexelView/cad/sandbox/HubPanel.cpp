/*
 * Fills the sandbox's start page with buttons that import objects or lead to a tool, and keeps
 * them enabled according to what the project holds. A press may first ask for objects; Open then
 * stores the choice in the design and switches the workflow page to the step. Changes to the
 * project's objects come in as events and lead to UpdateButtons. A flag that Open sets tells the
 * next panel whether the user is returning from a tool or starting a new visit.
 */
#include "VexelView/cad/sandbox/HubPanel.h"

#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/OfStudy.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/reconstructions/engine/Reconstruction.h"
#include "VexelCAD/reconstructions/sandbox/SandboxWorkflow.h"
#include "VexelCAD/tools/voxels/xDatasetResampleWidget.h"
#include "VexelView/cad/crowns/CrownRootMenu.h"
#include "VexelView/cad/libraries/CustomObjects.h"
#include "VexelView/cad/sandbox/PlanObjects.h"
#include "VexelView/cad/sandbox/SandboxObjects.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/cad/workflows/TWorkflowPage.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

using namespace SandboxWorkflow;

/// The user comes back from there, and his visit goes on.
static OfStudy<bool> isInTool;

HubPanel::HubPanel(xReconstruction& workflow, TMainForm& form, QWidget* parent)
    : QWidget(parent), m_workflow(workflow), m_form(form) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    xDocument& document = *xDocument::GetInstance();
    page::Section(column, "lblImport", tr("Import"));
    AddButton(column, "btnImportFromFile", tr("Import From File"), "ik_scanFromFile", 0, [this, &document] {
        const ScanImport::Choice chosen = TImportFromFileWidget::Ask(document, std::nullopt, &m_form);
        // No files means that the dialog was left without a choice.
        if (!chosen.files.isEmpty()) ScanImport::Import(m_form, document, chosen);
    });
    AddButton(column, "btnImportFromPlanner", tr("Import From Planner"), "ik_scanFromPlanner", 0, [this, &document] {
        if (!planobjects::Import(m_form, document))
            xError::ShowError(tr("The plan has nothing that isn't here already."), tr("Import From Planner"));
    });
    AddButton(column, "btnImportDesign", tr("Import From Reconstructions"), "ik_projectOpen", 0,
              [this, &document] { sandboxobjects::ImportDesigns(m_form, document); });

    // Here `needs` is how many objects the project must hold for the button to be enabled, and
    // `chosen` how many the user must pick after pressing it. Add Connectors has 2 and 2; Boolean
    // Operations has 2 and 0, so it opens at once with an empty choice.
    const auto tool = [&](const char* name, const QString& text, const char* icon, int step, std::size_t needs,
                          std::size_t chosen = 0) {
        // The inner function copies step, text and count, because it is called long after this
        // constructor's locals are gone.
        AddButton(column, name, text, icon, needs, [=, this] {
            const auto objects = chosen ? sandboxobjects::Choose(text, chosen, m_form) : std::vector<int>();
            // A choice that was given up has the wrong size and opens nothing, while 0 matches the
            // empty list.
            if (objects.size() == chosen) Open(step, text, objects);
        });
    };
    page::Section(column, "lblCreate", tr("Create"));
    tool("btnGeometricPrimitives", tr("Geometric Primitives"), "ik_geometricPrimitives_128", Primitives, 0);
    tool("btnVolumeBar", tr("Custom Bar"), "ik_customBar_128", CustomBar, 1);
    tool("btnCreateModel", tr("Model From Scan"), "ik_modelFromScan_128", CreateModel, 1, 1);
    tool("btnBoneGraft", tr("Volume From Contact Surface"), "ik_volumeFromContact_128", VolumeFromContact, 1);
    // This is decided once, when the panel is built, so the button may not exist and can't be
    // looked up by name without a check.
    if (xDatasetResampleWidget::GetCt())
        tool("btnContouring", tr("Volume From Manual Contours"), "ik_volumeFromManualContours_128", Contouring, 0);
    tool("btnBlockout", tr("Blockout Surface"), "ik_blockoutSurface_128", BlockoutStep, 1, 1);
    tool("btnCrownRootMerge", tr("Crown and Root Merging"), "ik_crownAndRootMerging_128", CrownRootMerge, 2);
    tool("btnMergeTeeth", tr("Merge Teeth"), "ik_mergeTeeth_128", MergeTeeth, 2);
    AddButton(column, "btnLoadObjectFromLibrary", tr("Load Object From Library"), "ik_loadFromLibrary_128", 0,
              [this] { CustomObjects::Load(m_form); });
    page::Section(column, "lblProcess", tr("Process"));
    tool("btnBoolean", tr("Boolean Operations"), "ik_boolean_128", Boolean, 2);
    AddButton(column, "btnVolumeSplitting", tr("Volume Splitting"), "ik_volumeSplitting_128", 1, [this] {
        // The picked body stays at the front and the other visible ones follow without repeating
        // it: picking 7 among 5, 7 and 9 gives 7, 5, 9.
        std::vector<int> bodies = sandboxobjects::Choose(tr("Volume Splitting"), 1, m_form);
        if (bodies.empty()) return;
        // Slots go through all that is seen there.
        for (const xVisualObject* const other : sandboxobjects::Find(sandboxobjects::CanBeCut))
            if (other->GetVisibility() && other->GetId() != bodies[0]) bodies.push_back(other->GetId());
        Open(VolumeSplitting, tr("Volume Splitting"), bodies);
    });
    tool("btnAddConnectors", tr("Add Connectors"), "ik_addConnectors_128", Connectors, 2, 2);
    tool("btnEdit", tr("Edit Object"), "ik_editObject_128", EditObject, 1);
    AddButton(column, "btnVolumeEdit", tr("Edit STL As Volume"), "ik_editSurfaceAsVolume_128", 1, [this] {
        if (const auto bodies = sandboxobjects::ChooseBodies(m_form); !bodies.empty())
            Open(EditAsVolume, tr("Edit STL As Volume"), bodies);
    });
    AddButton(column, "btnCarveObject", tr("Carve Object"), "ik_carveObject_128", 1, [this] {
        const auto bodies = sandboxobjects::Choose(tr("Carve Object"), 0, m_form);
        // Any number of objects will do here, so only an empty choice stops it, unlike the exact
        // count that the shared helper demands.
        if (!bodies.empty()) Open(CarveObject, tr("Carve Object"), bodies);
    });
    tool("btnAlignment", tr("Object Placement"), "ik_objectPlacement_128", Alignment, 2);
    tool("btnText", tr("Add Text"), "ik_addText_128", Text, 1);
    column->addStretch();
    // Events report later changes only, so the first state has to be set by hand.
    UpdateButtons();
    xDocument::GetDocumentState()->xObjectsChangeEventSource::Register(this);
    // Who comes from the plan works on what it has.
    dispatch([this, &document] {
        // The plan's objects are imported only into a project that has none of its own yet.
        if (sandboxobjects::Find().empty())
            planobjects::Import(m_form, document);
        else
            planobjects::Follow(m_form, document);
        // The flag is read and cleared in one go. After Open has set it, the next panel passes
        // false and the visit goes on; the one after that passes true unless a tool was opened
        // again.
        planobjects::BeginVisit(!std::exchange(*isInTool, false));
    });
}

HubPanel::~HubPanel() {
    // The document state may already be gone when the panel is destroyed, and then there is
    // nothing to leave.
    if (const auto& state = xDocument::GetDocumentState()) state->xObjectsChangeEventSource::Unregister(this);
}

void HubPanel::AddButton(QBoxLayout* column, const char* name, const QString& text, const char* icon, std::size_t needs,
                         std::function<void()> press) {
    QToolButton* const button = page::Button(column, name, text);
    button->setIcon(ThemedIcon(icon));
    button->setIconSize(adjustSz({20, 20}));
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    // The press must be over before a dialog opens.
    connect(button, &QToolButton::clicked, this, [this, press] { dispatch(press); });
    // The count is kept beside the button so that UpdateButtons can compare it again after each
    // change.
    m_buttons.emplace_back(button, needs);
}

void HubPanel::Open(int step, const QString& title, const std::vector<int>& objects) {
    // The cast is to a reference, so a workflow of another kind throws std::bad_cast instead of
    // going on.
    auto& own = dynamic_cast<Reconstruction<SandboxDesign>&>(m_workflow);
    // The choice must be in the design before the tool's page opens. If storing it fails, the user
    // stays here and the flag is left alone.
    if (!Succeeded(own.Change(title, {SandboxWorkflow::Choose(objects)}), title)) return;
    *isInTool = true;
    if (TWorkflowPage* const page = TWorkflowPage::FindOpen(m_form)) page->OpenTool(step);
}

void HubPanel::OnObjectsChange(IxObjectsChangeEvent*, TVisualObjectEvent, int) {
    // Counting is put off until the event is over, as it may arrive in the middle of a change to
    // the objects.
    dispatch([this] { UpdateButtons(); });
}

void HubPanel::UpdateButtons() {
    // A dispatched update can come when the document has closed.
    if (!xDocument::GetInstance()) return;
    const std::size_t count = sandboxobjects::Find().size();
    // With one object in the project, Add Text (1) is enabled and Boolean Operations (2) is not; a
    // need of 0 is met even by an empty project.
    for (const auto& [button, needs] : m_buttons) button->setEnabled(count >= needs);
    const auto enable = [this](const char* name, bool on, const QString& needs) {
        // The name must belong to a button that the constructor adds unconditionally, since
        // findChild gives null for an unknown one.
        auto* const button = findChild<QToolButton*>(name);
        // This can only narrow what the loop above allowed, so it must run after it. Two objects
        // without a tooth among them enable Merge Teeth for a moment, and then it is disabled with
        // the reason as its tooltip.
        button->setEnabled(button->isEnabled() && on);
        button->setToolTip(on ? QString() : needs);
    };
    const auto isTooth = [](const xVisualObject* object) {
        return std::ranges::count(sandboxobjects::SingleTeeth, static_cast<int>(object->GetType())) > 0;
    };
    enable("btnCrownRootMerge", !FindSingleCrowns().empty(), tr("This needs single crowns and their teeth."));
    // One single tooth among the objects satisfies this condition; the minimum of two objects was
    // checked in the loop.
    enable("btnMergeTeeth", std::ranges::any_of(sandboxobjects::Find(), isTooth), tr("This needs single teeth."));
}
