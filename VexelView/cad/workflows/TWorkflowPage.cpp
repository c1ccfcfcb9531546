/*
 * Leads the user through the reconstructions of a project. One stack holds the setup list, the
 * project tools and the current step, and GoOn answers Next and Back for all three. m_workflow is
 * the id of the one shown, or -1, and Workflow() looks it up each time, so a reconstruction that
 * undo took away is noticed. Panels look at objects of the workflow: ClosePanel must come before
 * these may go, and ShowStep builds the panel and buttons anew. Dispatched calls run later, so
 * they test again what they rely on.
 */
#include "VexelView/cad/workflows/TWorkflowPage.h"

#include <QMenu>
#include <QScrollArea>
#include <QScrollBar>
#include <QToolButton>
#include <QVBoxLayout>
#include <span>

#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/io/teeth/xTeethDatabase.h"
#include "VexelCAD/reconstructions/all/AllWorkflows.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/reconstructions/steps/MarkerRemoval.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/menu/DesignMenu.h"
#include "VexelCAD/views/menu/ExportObjects.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelView/cad/workflows/DesignSources.h"
#include "VexelView/cad/workflows/EndLabels.h"
#include "VexelView/cad/workflows/HubVisit.h"
#include "VexelView/cad/workflows/JawView.h"
#include "VexelView/cad/workflows/KeepTeethLibrary.h"
#include "VexelView/cad/workflows/ModelPanels.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/PictureBackdrop.h"
#include "VexelView/cad/workflows/TProjectSetupWizard.h"
#include "VexelView/cad/workflows/TReconstructionSetupWizard.h"
#include "VexelView/cad/workflows/TeethReplay.h"
#include "VexelView/cad/workflows/ToothNumberLabels.h"
#include "VexelView/cad/workflows/ToothSlices.h"
#include "VexelView/cad/workflows/WorkflowPanels.h"
#include "VexelView/cad/workflows/xBlockoutAreaWidget.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "foundation/widgets/Labels.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/PageStack.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

/// The one that the window was opened for; empty: the user chooses.
QString WorkflowOf(PlannerTask task) {
    return task == PlannerTask::Decoding     ? "TessalyDecodingReconstruction"
           : task == PlannerTask::TryInGuide ? "TryInRxGuideReconstruction"
                                             : "";
}

/// The way by which a new workflow leaves its first step at once. Back leads there.
std::optional<int> PassesFirstStep(const xReconstruction& added, PlannerTask task) {
    // An imported table decides before the task does. The optional is needed because 0 is a real
    // way; no value means that the workflow stays at its first step.
    if (added.GetElementName() == DentureWorkflow::ImportTable.element) return DentureWorkflow::GuideFromImport;
    // Who only decodes doesn't lay scans straight before.
    return task == PlannerTask::Decoding ? std::optional(0) : std::nullopt;
}

/// Then there is nothing before the scans.
bool OnlyDecodes(const xReconstruction& workflow, const TMainForm& form) {
    // Both are tested, since a window opened for decoding may also hold a project with other
    // workflows.
    return form.Services.Extra.task == PlannerTask::Decoding &&
           workflow.GetElementName() == WorkflowOf(PlannerTask::Decoding);
}

}  // namespace

void TWorkflowPage::Add(TMainForm& form, PlannerPage page, WorkflowPlace place) {
    xVexelCADPlanner* const cad = xVexelCADPlanner::Of(form);
    if (!cad) return;
    // Copied out because `page` is moved away below, while the lambda needs the layout whenever
    // the page is made. `place` may be moved into it only after its element was read for the
    // registration.
    const TLayoutType layout = page.layout;
    if (!place.element.isEmpty()) WorkflowPanels::RegisterLayout(place.element, layout);
    page.make = [&form, cad, layout, place = std::move(place)] { return new TWorkflowPage(form, *cad, layout, place); };
    form.MainTabWidget->addPage(std::move(page));
}

TWorkflowPage::TWorkflowPage(TMainForm& form, xVexelCADPlanner& cad, TLayoutType layout, WorkflowPlace place)
    : m_form(form), m_cad(cad), m_layout(layout), m_place(std::move(place)) {
    setObjectName("workflowPage");
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->addWidget(m_pages = new PageStack);
    m_pages->addWidget(m_setup = new TReconstructionSetupWizard(form, cad.GetDocument()));
    m_setup->Added = [this] {
        // The setup list was shown before, so m_workflow is -1 and ShowStep takes the active
        // reconstruction, which is the new one. A failed step forward is reported, and the page
        // then shows wherever the workflow stands.
        auto* const added = dynamic_cast<xReconstruction*>(m_cad.GetDocument().GetActiveReconstruction());
        if (const auto way = added ? PassesFirstStep(*added, m_form.Services.Extra.task) : std::nullopt)
            Succeeded(added->WizardNext(*way), added->Title());
        ShowStep();
        xDocument::GetDocumentState()->SceneRepaint(true);  // its objects are new to the views
    };

    m_setup->Changed = [this] {
        // Acts only when an id is set but no longer found. The panel has to go at once, because it
        // looks at what has vanished; the setup list waits until the change is over, and is
        // skipped if the workflow is back by then.
        if (m_workflow < 0 || Workflow()) return;
        ClosePanel();  // undo took its workflow away
        dispatch([this] {
            if (m_workflow >= 0 && !Workflow()) ShowSetup();
        });
    };

    m_pages->addWidget(m_project = new TProjectSetupWizard(form, cad.GetDocument()));

    auto* const step = m_step = Named(new QWidget, "workflowStep");
    m_pages->addWidget(step);
    QVBoxLayout* const items = page::Column(step, {});
    m_title = page::Section(items, "lblTitle", {});
    auto* const row = new QHBoxLayout;
    items->addLayout(row);
    row->addWidget(m_name = Named(new TMultilineLabel, "lblWorkflow"), 1);
    m_name->setProperty("hintText", true);
    m_rename = page::IconButton(row, "btnRename", "ik_editObject", tr("Rename"), false);
    connect(m_rename, &QToolButton::clicked, this, [this] {
        dispatch([this] {
            if (Workflow()) Rename(*Workflow());
        });
    });
    m_return = page::Button(items, "btnApplyChanges", tr("Apply Changes"));
    connect(m_return, &QToolButton::clicked, this, [this] { dispatch([this] { Return(); }); });
    // An empty place in the layout: ShowPanel fills it with the backdrop, the aside buttons and
    // the panel of the step, and ClosePanel empties it.
    items->addLayout(m_items = new QVBoxLayout, 1);
    m_cad.AddStep(m_layout,
                  {[this] { Open(); }, [this] { Close(); }, [this](int direction) { return GoOn(direction); }});
}

TWorkflowPage* TWorkflowPage::FindOpen(TMainForm& form) {
    // Null when the layout now shown belongs to another kind of page.
    return dynamic_cast<TWorkflowPage*>(form.MainTabWidget->getWizard(form.GetLayoutType()));
}

TWorkflowPage::~TWorkflowPage() {
    // Deleted here rather than left to the base class, which removes child widgets only after the
    // members of this page are gone.
    delete m_panel;
    delete m_picture;
}

/// Goes on where the project was left.
void TWorkflowPage::Open() {
    xDocument& document = m_cad.GetDocument();
    // The setup list hears of changes only between Open and Close, so each registration here needs
    // the one that Close takes back.
    xDocument::GetDocumentState()->xReconstructionsChangeEventSource::Register(m_setup);
    // Asked anew at each use, so the labels and slices follow a change of step or guest. While a
    // single object is edited it gives null.
    const auto find = [this] {
        xReconstruction* const workflow = Edited() ? nullptr : Workflow();
        return workflow ? &workflow->GetCurrent() : nullptr;
    };
    m_numbers = std::make_unique<ToothNumberLabels>(find);
    if (m_form.Volume()->HasImages()) m_slices = std::make_unique<ToothSlices>(find);
    // This handler is shared by the views and keeps `this`, hence Close must clear it. A tooth
    // number under the mouse wins over the object behind it; Find gives 0 when no number is hit.
    // With Control held, the settings are taken along.
    ViewInput::LeftClick = [this](const xVisualObject* object, QPoint at, const xViewWidget& view, TModifierKeys keys) {
        if (!Workflow()) return;
        xReconstruction& current = Workflow()->GetCurrent();
        const bool withSettings = keys == TModifierKeys::Control;
        if (const int tooth = m_numbers->Find(at, view))
            current.SetActiveTooth(tooth, withSettings);
        else if (object)
            current.PickActiveTooth(*object, withSettings);
    };
    if (!m_place.element.isEmpty()) {
        const auto own = FindOwn();
        // A page for one element goes on with the last of its own in the document. With none, or
        // where the user is to choose, -1 makes onShow dispatch Begin.
        m_workflow = own.empty() || m_place.choose ? -1 : own.back()->GetId();
        return;
    }
    const auto& left = document.GetActiveReconstructionStepTitle();
    const auto* const active = dynamic_cast<xReconstruction*>(document.GetActiveReconstruction());
    // ShowStep writes the step title into the document and ShowSetup empties it, so the title
    // tells whether the active reconstruction was open or the user had gone back to the list.
    m_workflow = active && active->GetType() == left.type ? active->GetId() : -1;
}

void TWorkflowPage::Close() {
    m_project->CloseTask();
    // Cleared before the numbers are deleted, because the handler uses them.
    ViewInput::LeftClick = nullptr;
    m_numbers.reset();
    m_slices.reset();
    xDocument::GetDocumentState()->xReconstructionsChangeEventSource::Unregister(m_setup);
    ClosePanel();
    m_setup->Clear();
    m_workflow = -1;
    m_visit.reset();
}

void TWorkflowPage::onShow() {
    if (!m_cad.IsLoaded()) return;
    if (Workflow()) return ShowStep();
    // Dispatched, so the page is shown before Begin may ask a question or leave for another
    // layout.
    if (!m_place.element.isEmpty()) return (void)dispatch([this] { Begin(); });
    ShowSetup();
    if (const QString wanted = WorkflowOf(m_form.Services.Extra.task); !wanted.isEmpty())
        dispatch([this, wanted] {
            const auto& known = m_cad.GetDocument().GetReconstructions();
            if (!known.empty() || std::exchange(m_asked, true)) return;  // a saved project has it
            m_setup->AddReconstruction({{}, {}, wanted});
            if (known.empty()) m_form.close();
        });
    // Who comes without a plan gathers scans first.
    if (!m_form.Volume()->HasImages() && m_cad.GetDocument().GetReconstructions().empty()) return ShowProject();
    if (m_cad.GetDocument().GetReconstructions().empty() && !std::exchange(m_asked, true))
        dispatch([this] { m_setup->AddReconstruction(); });
}

// Keeps the order of the document, so back() is the last of them. Reconstructions of another type
// are left out by the cast.
std::vector<xReconstruction*> TWorkflowPage::FindOwn() const {
    std::vector<xReconstruction*> own;
    for (const auto& known : m_cad.GetDocument().GetReconstructions())
        if (auto* const workflow = dynamic_cast<xReconstruction*>(known.get());
            workflow && workflow->GetElementName() == m_place.element)
            own.push_back(workflow);
    return own;
}

void TWorkflowPage::Begin() {
    if (const auto own = FindOwn(); !own.empty() && m_place.choose) {
        const std::optional<int> chosen = m_place.choose(own);
        if (!chosen) return Leave();
        // The chooser gives no value to leave, an id to go on with, or -1 to begin another. After
        // -1, Workflow() finds nothing and the code below creates a new one.
        m_workflow = *chosen;
        if (Workflow()) return ShowStep();
    }
    const auto& all = Workflows::GetAll();
    // The element of the place must be among the known workflows, since `entry` is used without a
    // test.
    const auto entry = std::find_if(all.begin(), all.end(),
                                    [this](const auto& known) { return known.table->element == m_place.element; });
    const auto material = m_place.begin();
    // A failure to get the material and a failure to add the workflow end in the same result, so
    // one branch below handles both.
    const auto begun = material ? Workflows::Add(*entry, *material) : tl::unexpected(material.error());
    if (begun) {
        // Remembers that this one was begun here and is still at its start. Next clears it; until
        // then Abandon may delete the workflow again.
        m_begun = m_workflow = (*begun)->GetId();
        if (m_place.begun) m_place.begun(**begun);
        ShowStep();
        return xDocument::GetDocumentState()->SceneRepaint(true);
    }
    Leave();
    if (begun.error().kind == Failure::Kind::Cancelled) return;
    xError::ShowError(QString::fromStdString(begun.error().text), QObject::tr(entry->table->name));
    // Only missing material leads to the import page. If the material was there and adding failed,
    // the message is all.
    if (!material && begun.error().kind == Failure::Kind::NotFound)  // there is nothing yet to work on
        m_form.LayoutManager->SetLayoutType(_WIZARD_IMPORT_DATA);
}

void TWorkflowPage::OpenScan(const QString& file) {
    // Without a loaded project the switch to this page's layout has to come first, as the import
    // works on the document.
    if (!m_cad.IsLoaded()) m_form.LayoutManager->SetLayoutType(m_layout);
    m_project->Import(file);
    ShowProject();
}

void TWorkflowPage::AddReconstruction(const QString& design) {
    // `before` and `count` are taken when this is called, not when it runs: ShowSetup sets
    // m_workflow to -1. If the number of reconstructions is the same afterwards, none was added
    // and the user returns to where he was. With `before` at -1 nothing is found and the list
    // stays.
    dispatch([this, design, before = m_workflow, count = m_cad.GetDocument().GetReconstructions().size()] {
        ShowSetup();
        m_setup->AddReconstruction({design, before});
        if (m_cad.IsLoaded() && m_cad.GetDocument().GetReconstructions().size() == count) OpenWorkflow(before);
    });
}

void TWorkflowPage::LeaveWorkflow() {
    dispatch([this] { ShowSetup(); });
}

// Takes an id because the reconstruction may be gone when the call runs. The panel and tools are
// ended before the selection changes, while what they look at is still there.
void TWorkflowPage::OpenWorkflow(int id) {
    dispatch([this, id] {
        xReconstructionBase* const wanted = m_cad.GetDocument().GetReconstructionById(id);
        if (!wanted) return;
        ClosePanel();
        xDocument::GetInputMode()->ResetTools(false);
        xReconstructionsSelection selection;
        selection.Add(wanted);
        m_cad.GetDocument().SetReconstructionsSelection(selection, nullptr, false);
        m_workflow = id;
        ShowStep();
    });
}

void TWorkflowPage::Leave() {
    if (!m_form.Volume()->HasImages()) return;  // there is no plan to go back to
    m_form.LayoutManager->SetLayoutType(_IMPLANT_LAYOUT);
}

// Null in three cases: no workflow is shown, its id is no longer in the document, or it is of a
// type without steps.
xReconstruction* TWorkflowPage::Workflow() const {
    return dynamic_cast<xReconstruction*>(m_cad.GetDocument().GetReconstructionById(m_workflow));
}

void TWorkflowPage::Follow(xReconstruction* workflow) {
    // m_followed is a plain pointer, so Follow(nullptr) must run before the followed workflow is
    // deleted. ClosePanel sees to that.
    if (m_followed) m_followed->UnregisterLambda(this);
    m_followed = workflow;
    if (!workflow) return;
    // Undo changes values that the panel shows. A panel that changes them itself shows them already.
    workflow->RegisterLambda(this, [this] {
        // Read at once: when the dispatched call runs, the undo is over and the manager would no
        // longer tell. Only an undo or redo rebuilds the panel; other changes refresh just the
        // buttons and the library.
        const bool undone = xDocument::GetUndoManager()->IsUndoRedoInvoked();
        dispatch([this, undone] {
            if (!Workflow()) return;
            if (undone) ShowPanel();
            ShowButtons();
            KeepTeethLibrary(*Workflow());
        });
    });
}

/// Wherever the page before was scrolled to.
void TWorkflowPage::ScrollToTop(const QWidget& panel) {
    for (QWidget* above = panel.parentWidget(); above; above = above->parentWidget())
        if (const auto* const area = qobject_cast<QScrollArea*>(above)) return area->verticalScrollBar()->setValue(0);
}

void TWorkflowPage::ShowSetup() {
    ClosePanel();
    xDocument::GetInputMode()->ResetTools(false);
    m_workflow = -1;
    m_visit.reset();
    // An empty title makes Open show this list again when the user comes back.
    m_cad.GetDocument().SetActiveReconstructionStepTitle({}, nullptr);
    m_pages->setCurrentWidget(m_setup);
    ScrollToTop(*this);
    m_setup->LoadActiveReconstruction();
    m_form.MainTabWidget->updateNextButtonText(tr("Active Recon."));
    m_form.MainTabWidget->setEnabledForNextButton(m_cad.GetDocument().GetActiveReconstruction());
    m_form.MainTabWidget->updatePrevButtonText(tr("CAD Project"));
    m_form.MainTabWidget->setEnabledForPrevButton(true);
}

void TWorkflowPage::ShowProject() {
    m_pages->setCurrentWidget(m_project);
    ScrollToTop(*this);
    m_form.MainTabWidget->updateNextButtonText(tr("Reconstruction Setup"));
    m_form.MainTabWidget->setEnabledForNextButton(true);
    m_form.MainTabWidget->updatePrevButtonText(tr("Back"));
    // Back leads out to the plan, and without images there is none.
    m_form.MainTabWidget->setEnabledForPrevButton(m_form.Volume()->HasImages());
}

void TWorkflowPage::ShowStep() {
    xReconstruction* workflow = Workflow();
    // Falls back to the active reconstruction when no id is set, as after adding one or on Next
    // from the setup list. The message comes only if that isn't of a known type either.
    if (!workflow) workflow = dynamic_cast<xReconstruction*>(m_cad.GetDocument().GetActiveReconstruction());
    if (!workflow) {
        xError::ShowError(tr("This program doesn't know the reconstruction. It stays in the project as it is."),
                          tr("Warning"));
        return;
    }
    m_workflow = workflow->GetId();
    m_pages->setCurrentWidget(m_step);
    ScrollToTop(*this);
    const xVisualObject* const edited = Edited();
    // An edited object comes first, then an aside, then the step itself. ShowPanel picks the panel
    // in the same order.
    m_title->setText(edited ? tr("Edit") : Aside() ? Aside()->title : workflow->Title());
    m_name->UpdateText(edited ? edited->GetDisplayText() : workflow->GetName());
    m_rename->setVisible(!edited);
    m_cad.GetDocument().SetActiveReconstructionStepTitle(workflow->Title(), workflow);
    workflow->WizardShow();
    KeepTeethLibrary(*workflow);
    // After WizardShow, so that this hiding has the last word and the edited object stands alone.
    if (edited)
        for (const auto& object : m_cad.GetDocument().GetVisualObjects())
            if (object.get() != edited) object->SetVisibility(false, false);
    // The panel before the buttons: ShowButtons decides which of the aside buttons made here are
    // seen.
    ShowPanel();
    ShowButtons();
    // After what the panel itself brings.
    if (workflow->IsAtHub() && !m_visit)
        dispatch([this] {
            // One visit lasts until ShowSetup or Close ends it. Going from the hub into a step and
            // back keeps the same one, so its question at the end covers all that was done since.
            if (Workflow() && Workflow()->IsAtHub() && !m_visit) m_visit = std::make_unique<HubVisit>();
        });
}

void TWorkflowPage::Rename(xReconstruction& workflow) {
    bool accepted = false;
    const QString name =
        GetInputText(window(), tr("Rename"), tr("Rename:"), QLineEdit::Normal, workflow.GetName(), &accepted);
    if (accepted) workflow.Rename(name);
}

xVisualObject* TWorkflowPage::Edited() const {
    return Workflow() ? Workflow()->GetMeshLabelEdit() : nullptr;
}

// An id of -1 ends the editing; GoOn calls it that way. Needs a workflow to be shown.
void TWorkflowPage::EditObject(int id) {
    ClosePanel();
    xDocument::GetInputMode()->ResetTools(false);
    Workflow()->SetMeshLabelEdit(id);
    ShowStep();
}

/// Where a step is shown, that of the other one takes its place.
void TWorkflowPage::AddActivation(QMenu& menu, const xReconstructionBase& owner) {
    xDocument& document = m_cad.GetDocument();
    const bool isVisiting = Edited() || (Workflow() && &Workflow()->GetCurrent() != Workflow());
    // Not offered on a page for one element, while an object is edited or a guest is open, nor
    // when there is no second reconstruction to switch to.
    if (!m_place.element.isEmpty() || isVisiting || document.GetReconstructions().size() < 2) return;
    QAction* const action = menu.addAction(tr("Set As Active Reconstruction"));
    action->setEnabled(&owner != document.GetActiveReconstruction());
    connect(
        action, &QAction::triggered, this,
        [this, &document, id = owner.GetId()] {
            // With a step on the screen, that of the other workflow has to replace it. On the
            // setup list the new selection is enough, as the list follows the event.
            if (Workflow()) return OpenWorkflow(id);
            xReconstructionsSelection selection;
            selection.Add(document.GetReconstructionById(id));
            document.SetReconstructionsSelection(selection, nullptr, true);
        },
        Qt::QueuedConnection);
}

void TWorkflowPage::AddEntries(QMenu& menu, const xVisualObject& object) {
    if (const xReconstructionBase* const owner = GetReconstructionOf(object)) AddActivation(menu, *owner);
    if (!Workflow() || Edited()) return;
    const auto own = Workflow()->GetCurrent().GetFreeformObjects();
    // Compared by address: only freeform objects of the workflow or guest now at work can be
    // edited. The entry keeps the id, since the object may be gone when the queued call comes.
    if (std::ranges::find(own, &object) == own.end()) return;
    connect(
        menu.addAction(tr("Edit")), &QAction::triggered, this, [this, id = object.GetId()] { EditObject(id); },
        Qt::QueuedConnection);
}

void TWorkflowPage::AddEntries(QMenu& menu, const xReconstructionBase& design) {
    if (!m_place.element.isEmpty()) return;
    // Wraps each action so that the design is looked up by id when the entry is chosen; one
    // deleted meanwhile is passed over. The action is returned so that an entry can be disabled.
    const auto add = [&](const QString& text, auto act) {
        QAction* const action = menu.addAction(text);
        connect(
            action, &QAction::triggered, this,
            [this, act, id = design.GetId()] {
                if (xReconstructionBase* const found = m_cad.GetDocument().GetReconstructionById(id)) act(*found);
            },
            Qt::QueuedConnection);
        return action;
    };
    add(tr("Remove"), [this](xReconstructionBase& found) {
        // The shown workflow is left first, or the panel would still look at it while it is
        // deleted.
        if (Workflow() == &found) ShowSetup();
        m_setup->Delete(found);
    });
    add(tr("Rename"), [this](xReconstructionBase& found) {
        if (auto* const workflow = dynamic_cast<xReconstruction*>(&found)) Rename(*workflow);
    });
    menu.addSeparator();
    AddActivation(menu, design);
    menu.addSeparator();
    add(tr("Export Production Metadata"), [this](xReconstructionBase& found) {
        m_setup->ExportConstructionInfo(found);
    })->setEnabled(TReconstructionSetupWizard::CanExport(design));
}

/// Before objects or a guest go that the panel and its tools look at.
void TWorkflowPage::ClosePanel() {
    Follow(nullptr);
    // The member is null before the widget's destructor runs, so nothing called from there meets a
    // half-deleted panel. A second call finds null and does nothing.
    delete std::exchange(m_panel, nullptr);
    delete std::exchange(m_picture, nullptr);
    delete std::exchange(m_asides, nullptr);
}

const WorkflowPanels::Aside* TWorkflowPage::Aside() const {
    // An aside is tied to the workflow and step title where it was opened. As soon as either
    // differs or an object is edited it no longer counts, without anyone having to clear it.
    const bool isHere = m_aside.panel && Workflow() && m_aside.workflow == m_workflow &&
                        m_aside.step == Workflow()->Title() && !Edited();
    return isHere ? m_aside.panel : nullptr;
}

void TWorkflowPage::OpenAside(const WorkflowPanels::Aside* aside) {
    ClosePanel();
    xDocument::GetInputMode()->ResetTools(false);
    // Set before ShowStep, which asks Aside() for the title and the panel. A null aside closes the
    // one that is open.
    m_aside = {aside, m_workflow, Workflow()->Title()};
    if (aside)
        TurnsTo(0);  // the step looks at its tooth again
    else
        xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);  // what the panel showed may have been larger
    ShowStep();
    if (!aside) return;
    LookFromFront(40);
    xDocument::GetViewLayout()->SceneReset(1, TViewMode::View3D);
}

void TWorkflowPage::AddAsideButtons() {
    // Buttons are made for all registered asides, and ShowButtons hides those that don't fit. Each
    // lambda keeps the address of its entry, so the registered list mustn't move while the buttons
    // exist.
    m_asides = new QWidget(this);
    auto* const column = new QVBoxLayout(m_asides);  // beside each other their texts are cut off
    column->setContentsMargins(0, 0, 0, 0);
    for (const WorkflowPanels::Aside& aside : WorkflowPanels::GetAsides())
        connect(
            page::Button(column, aside.button, aside.title), &QToolButton::clicked, this,
            [this, one = &aside] { OpenAside(one); }, Qt::QueuedConnection);
    m_items->addWidget(m_asides);
}

void TWorkflowPage::ShowPanel() {
    ClosePanel();
    xReconstruction& current = Workflow()->GetCurrent();
    // The one followed is the guest if one is open, otherwise the workflow itself, because that is
    // whose values the panel shows.
    Follow(&current);
    if (!Edited()) m_items->addWidget(m_picture = new PictureBackdrop(current, this));
    if (!Edited() && !Aside()) AddAsideButtons();
    m_panel = Edited()  ? MakeEditPanel(*Edited(), this)
              : Aside() ? Aside()->make(*Workflow(), m_form, this)
                        : WorkflowPanels::Open(current.Panel(), current, m_form, this);
    // The panel may be null; then the step has only the backdrop and the aside buttons.
    if (m_panel) m_items->addWidget(m_panel, 1);
}

static QString BackLabel(const xReconstruction& workflow) {
    const xReconstruction& shown = workflow.GetCurrent();
    return EndLabels::GetBack(shown.GetElementName(), shown.GetWizardStep());
}

// Runs after each change of the workflow, not just when a step opens, so it may only update
// widgets and never rebuild them. Editing and asides have their own labels and return early.
void TWorkflowPage::ShowButtons() {
    TMainTabWidget& tabs = *m_form.MainTabWidget;
    m_name->UpdateText(Edited() ? Edited()->GetDisplayText() : Workflow()->GetName());
    if (m_asides) {  // what they are for may be made in the step
        bool any = false;
        for (const WorkflowPanels::Aside& aside : WorkflowPanels::GetAsides()) {
            const bool isFor = aside.isFor(*Workflow());
            m_asides->findChild<QToolButton*>(aside.button)->setVisible(isFor);
            any = any || isFor;
        }
        m_asides->setVisible(any);
    }
    if (Edited()) {
        tabs.updateNextButtonText(tr("Next Step"));
        tabs.setEnabledForNextButton(true);
        // Editing is ended with Next alone, so Back is off.
        return tabs.setEnabledForPrevButton(false);
    }
    if (Aside()) {
        tabs.updatePrevButtonText(tr("Back"));
        tabs.updateNextButtonText(Workflow()->Title());
        tabs.setEnabledForNextButton(true);
        return tabs.setEnabledForPrevButton(true);
    }
    // The step left by GoBackTo is forgotten once another workflow is shown or the user has
    // reached or passed it again. Left at step 7 and now at 3, the button to return is shown; at 7
    // it goes.
    if (m_left.workflow != m_workflow || Workflow()->GetWizardStep() == m_left.step ||
        Workflow()->HasPassed(m_left.step))
        m_left = {};
    m_return->setVisible(m_left.workflow >= 0 && !Edited() && !Aside());
    const auto ways = Ways();
    const bool ends = ways.empty() && WorkflowPanels::GetEnd(Workflow()->GetCurrent().GetElementName());
    // Three cases without a way onward: an end is registered, the general page goes back to its
    // list, or a page for one element has neither and Next is disabled.
    const bool returns = ways.empty() && !ends && m_place.element.isEmpty();  // finished as it is
    const bool atHub = Workflow()->IsAtHub();
    // Two ways or more read "Proceed with", a single one shows its own label, and with none the
    // registered end gives the text.
    tabs.updateNextButtonText(returns && !atHub ? tr("Reconstruction Setup")
                              : ends            ? EndLabels::Get(Workflow()->GetCurrent().GetElementName())
                              : ways.empty()    ? tr("Finalize")
                              : ways.size() > 1 ? tr("Proceed with")
                                                : ways.begin()->second);
    tabs.setEnabledForNextButton(!ways.empty() || ends || returns);
    tabs.updatePrevButtonText(Workflow()->BackDiscards()         ? tr("Discard Changes")
                              : OnlyDecodes(*Workflow(), m_form) ? tr("Import")
                              : Workflow()->CanWizardBack()      ? BackLabel(*Workflow())
                              : atHub                            ? tr("Exit")
                              : m_place.element.isEmpty()        ? tr("Reconstruction Setup")
                                                                 : tr("Back"));
    tabs.setEnabledForPrevButton(true);
}

/// Since the step was opened. The tool that is on may keep them from being undone.
static bool HasChanges() {
    const xUndoManager& history = *xDocument::GetUndoManager();
    // Only the steps up to the current position count. With five in the list and two undone, the
    // first three are looked at; those that could be redone are not.
    const auto steps = std::span(history.GetList()).first(history.GetCurrentUndoStack());
    return std::ranges::any_of(steps, [](const auto& step) { return step->ChangesDocument(); });
}

// A positive direction is Next, a negative one Back. What lies on top is ended first: project
// tools, then an edited object, then an aside, and only then does the workflow itself move. It
// returns true on every path, also when the user stays.
bool TWorkflowPage::GoOn(int direction) {
    xReconstruction* const workflow = Workflow();
    if (m_pages->currentWidget() == m_project) {
        if (direction > 0 && !m_project->MayGoOn()) return true;
        // False when no task was open. Back then leaves the page, whereas with a task open it only
        // returns to the list of tools.
        const bool closed = m_project->CloseTask();
        if (direction > 0)
            ShowSetup();
        else
            closed ? ShowProject() : Leave();
        return true;
    }
    // Next and Back both end the editing.
    if (workflow && Edited()) return EditObject(-1), true;
    if (Aside()) {
        // The panel of an aside may refuse to close, whichever direction was pressed.
        if (auto* const panel = dynamic_cast<AsksBeforeNext*>(m_panel); panel && !panel->MayGoOn()) return true;
        return OpenAside(nullptr), true;
    }
    // On the setup list Back leads to the project tools, and Next opens the active reconstruction
    // through the fallback in ShowStep.
    if (!workflow) return direction < 0 ? ShowProject() : ShowStep(), true;
    if (direction < 0) {
        // Its scans are chosen when it is added, so Back asks for them anew. If the user cancels
        // that, AddReconstruction returns him to this workflow.
        if (OnlyDecodes(*workflow, m_form)) return AddReconstruction(workflow->GetElementName()), true;
        if (workflow->BackDiscards() && HasChanges() &&
            xError::ShowError(tr("Clicking on OK will discard all the operations performed in this tool!"),
                              tr("Warning"), true) != 0)
            return true;
        const auto answer = m_visit && workflow->IsAtHub() ? m_visit->AskToEnd(&m_form) : HubVisit::Answer::Leave;
        if (answer == HubVisit::Answer::Stay) return true;
        if (answer == HubVisit::Answer::Finalize) return Finish(), true;
        // Only after all questions, so that staying leaves the panel untouched, but before
        // WizardBack, which may remove what it shows.
        ClosePanel();
        // False at the very first step, where Back leads out of the workflow.
        if (workflow->WizardBack())
            ShowStep();
        else
            m_place.element.isEmpty() ? ShowSetup() : Abandon(*workflow);
        return true;
    }
    // Asked ahead of the ways, so it holds for finishing as well as for a step forward.
    if (!designsources::MayGoOn(*workflow, m_form)) return true;
    const auto ways = Ways();
    if (ways.empty())
        Finish();
    else if (ways.size() == 1)
        Next(ways.begin()->first);
    else {
        std::map<int, std::pair<QString, bool>> choices;
        for (const auto& [choice, label] : ways) choices[choice] = {label, true};
        // The choice arrives later and is dispatched once more, which is why Next tests again that
        // a workflow is there.
        m_form.MainTabWidget->proceedWith(choices, [this](int choice) { dispatch([this, choice] { Next(choice); }); });
    }
    return true;
}

std::map<int, QString> TWorkflowPage::Ways() const {
    if (Workflow()->IsAtHub()) return {};
    std::map<int, QString> ways = Workflow()->Ways();
    const xReconstruction& current = Workflow()->GetCurrent();
    const auto step = current.GetTable().steps.find(current.GetWizardStep());
    // A step that may also end gets the end as one more way. A single way thus becomes two, and
    // Next lets the user choose instead of going straight on. The current step must be in the
    // table, since it is read without a test.
    if (!ways.empty() && step->second.ends && WorkflowPanels::GetEnd(current.GetElementName()))
        ways.emplace(WorkflowPanels::Finalize, EndLabels::Get(current.GetElementName()));
    return ways;
}

void TWorkflowPage::GoBackTo(int step, std::function<void()> arrived, std::function<void(QWidget&)> opened) {
    dispatch([=, this] {
        if (!Workflow()) return;
        // On the way back to a step of the host a guest may have one of the same number.
        const bool ofHost = &Workflow()->GetCurrent() == Workflow();
        const auto arrives = [&] { return (ofHost ? *Workflow() : Workflow()->GetCurrent()).GetWizardStep() == step; };
        // Without this a step that was never passed would send the loop below all the way back to
        // the start.
        if (!arrives() && !Workflow()->GetCurrent().HasPassed(step)) return;
        ClosePanel();
        // Keeps the first departure: going back from 7 to 5 and then to 2 still offers the return
        // to 7. It is noted only for the workflow's own steps, not for those of a guest.
        if (ofHost && !arrives() && m_left.workflow != m_workflow) m_left = {m_workflow, Workflow()->GetWizardStep()};
        // Stops at the step wanted, or when WizardBack can go no further.
        while (!arrives() && Workflow()->WizardBack()) {
        }
        // `arrived` runs before the panel is built, so the panel shows what it changed; `opened`
        // gets the finished panel.
        if (arrived) arrived();
        ShowStep();
        if (m_panel && opened) opened(*m_panel);
    });
}

void TWorkflowPage::Next(int choice) {
    if (!Workflow()) return;
    if (choice == WorkflowPanels::Finalize) return Finish();
    // The panel and the workflow are asked while the panel still stands; a refusal leaves
    // everything as it was.
    if (auto* const panel = dynamic_cast<AsksBeforeNext*>(m_panel); panel && !panel->MayGoOn()) return;
    if (!WorkflowPanels::MayTake(Workflow()->GetCurrent(), m_form, choice)) return;
    ClosePanel();
    m_begun = -1;
    const Status went = Workflow()->WizardNext(choice);
    // Shown before the result is reported, so a message carries the title of the step where the
    // workflow now stands, also after a failure.
    ShowStep();
    Succeeded(went, m_title->text());
}

void TWorkflowPage::Abandon(xReconstruction& workflow) {
    // Deletes only what Begin created and nobody has touched, so looking in and going back leaves
    // nothing behind. The exchange clears the mark in any case.
    if (workflow.GetId() == std::exchange(m_begun, -1) && !HasChanges()) {
        Follow(nullptr);
        // Before the deletion, so that Changed finds no workflow to miss and doesn't open the
        // setup list.
        m_workflow = -1;
        m_cad.GetDocument().DeleteReconstruction(&workflow, false, true, false);
    }
    Leave();
}

void TWorkflowPage::Return() {
    if (!Workflow()) return;
    if (auto* const panel = dynamic_cast<AsksBeforeNext*>(m_panel); panel && !panel->MayGoOn()) return;
    ClosePanel();
    // m_left isn't cleared here: ShowButtons drops it once the step is reached, so after a failure
    // the button stays for another try.
    const Status went = Workflow()->WizardReturn(m_left.step);
    ShowStep();
    Succeeded(went, m_title->text());
}

void TWorkflowPage::Finish() {
    const auto end = WorkflowPanels::GetEnd(Workflow()->GetCurrent().GetElementName());
    if (end && !WorkflowPanels::MayTake(Workflow()->GetCurrent(), m_form, WorkflowPanels::Finalize)) return;
    // Without an end the general page returns to its list, while a page for one element stays
    // where it is.
    if (!end) return m_place.element.isEmpty() ? ShowSetup() : void();
    // Tools stay, and their undo with them: the user may go back from a question.
    ClosePanel();
    end(Workflow()->GetCurrent(), m_form);
    // Close has reset m_workflow if the end switched the layout, so nothing below may run then.
    if (m_form.GetLayoutType() != m_layout) return;  // it led to another page
    xDocument::GetUndoManager()->OnDataRemoved();    // the plan has shown its own undo
    m_place.element.isEmpty() ? ShowSetup() : ShowStep();
}

/// For an object or a workflow, from the page that the user sees.
static void AddEntriesOfPage(QMenu& menu, const auto& what) {
    if (!frmmainform) return;
    // Each layout with workflows has a page of its own and hidden ones remain, so visibility picks
    // the one that answers. `what` may be an object or a design, and its type selects the overload
    // of AddEntries.
    for (TWorkflowPage* const page : frmmainform->findChildren<TWorkflowPage*>())
        if (page->isVisible()) page->AddEntries(menu, what);
}

void RegisterWorkflowPage() {
    RegisterWorkflows();
    xTeethDatabase::ServeWorkflows();
    static TeethReplay replays;
    RegisterObjectPanel();
    RegisterModelPanels();
    RegisterMeshTool<xBlockoutAreaWidget>();
    OfferObjectEntries([](QMenu& menu, const xVisualObject& object) { AddEntriesOfPage(menu, object); });
    OfferDesignEntries([](QMenu& menu, xReconstructionBase& design) { AddEntriesOfPage(menu, design); });
    RegisterPlannerPart("workflows", 62, [](TMainForm& form) {
        ExportObjects::MayLeave = [&form](const std::vector<xVisualObject*>& objects) {
            return designsources::MayLeave(objects, form);
        };
        constexpr TLayoutType layout = _WIZARD_CAD_RECONSTRUCTION_SETUP;
        TWorkflowPage::Add(form, {.layout = layout,
                                  .tab = TabWidgetTab::CADProject,
                                  .title = TWorkflowPage::tr("CAD Project"),
                                  .icon = "splash",
                                  .starts = true,
                                  .needsImages = false,
                                  .next = TWorkflowPage::tr("Active Recon."),
                                  .previous = TWorkflowPage::tr("CAD Project"),
                                  .cadMode = TMode::CAD_RECONSTRUCTION});
        xReconstruction::Ask = [&form](const QString& question) {
            // The question about markers comes first; the general one is asked only if that gives
            // false.
            return ScanBodies::AskAboutMarkers(question) || form.AskCautiously(TWorkflowPage::tr("Warning"), question);
        };
        if (!form.Cad) return;
        xTeethDatabase::Borrow({});  // a design of the last patient had it
        form.OpenScan = [&form](const QString& file) {
            // The static cast holds because the page of this layout is the one added above.
            static_cast<TWorkflowPage*>(form.MainTabWidget->getWizard(layout))->OpenScan(file);
        };
    });
}
