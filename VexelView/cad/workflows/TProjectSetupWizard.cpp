/*
 * Runs the panel from which a CAD project is filled and its scans are aligned, edited and matched.
 * Presses go through dispatch, so that a button's handler is over before the work starts. Some
 * work is done in dialogs, some by a tool in the scene, and some in a task: a widget that ShowTask
 * puts in place of the button list until CloseTask deletes it. ShowAlone hides the objects a task
 * doesn't concern and notes their visibility in m_shown, from which CloseTask brings it back.
 */
#include "VexelView/cad/workflows/TProjectSetupWizard.h"

#include <QFileDialog>
#include <QMenu>
#include <QTemporaryDir>
#include <QToolButton>
#include <QVBoxLayout>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xMeshLabel.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xScene.h"
#include "VexelCAD/document/volumes/xVolumeLabel.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/choose/TSelectObjectToEditWidget.h"
#include "VexelCAD/gui/params/TActiveToolWidget.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/tools/handles/xTransformSelectionWidget.h"
#include "VexelCAD/tools/registration/TMatchingWidgetParams.h"
#include "VexelCAD/views/menu/ObjectCommands.h"
#include "VexelView/cad/workflows/AssetFiles.h"
#include "VexelView/cad/workflows/ObjectPanel.h"
#include "VexelView/cad/workflows/OcclusionPanel.h"
#include "VexelView/cad/workflows/PictureImport.h"
#include "VexelView/cad/workflows/PlanImport.h"
#include "VexelView/cad/workflows/ScanImport.h"
#include "VexelView/cad/workflows/TImportFromFileWidget.h"
#include "VexelView/cad/workflows/TImportFromPlannerUpdatedWidget.h"
#include "VexelView/cad/workflows/TImportImageFromFileWidget.h"
#include "VexelView/cad/workflows/TImportImageFromPlannerUpdatedWidget.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TImplant.h"
#include "VexelView/items/TSurface.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Icons.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

// Created on first use, so OfferLibrary can be called even while other static objects are being
// set up.
std::vector<TProjectSetupWizard::Library>& Libraries() {
    static std::vector<TProjectSetupWizard::Library> libraries;
    return libraries;
}

}  // namespace

// Has to be called before a wizard is made: its constructor reads the list once, and later entries
// show up only in the next wizard.
void TProjectSetupWizard::OfferLibrary(const Library& library) {
    Libraries().push_back(library);
}

TProjectSetupWizard::TProjectSetupWizard(TMainForm& form, xDocument& document) : m_form(form), m_document(document) {
    setObjectName("ProjectSetupWizard");
    auto* const whole = new QVBoxLayout(this);
    whole->setContentsMargins(0, 0, 0, 0);
    whole->addWidget(m_list = new QWidget);
    QVBoxLayout* const column = page::Column(m_list, tr("CAD Project"));
    const auto button = [&](const char* name, const QString& text, const char* icon, std::function<void()> press) {
        QToolButton* const made = page::Button(column, name, text);
        made->setIcon(ThemedIcon(icon));
        made->setIconSize(adjustSz({20, 20}));
        made->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
        // The press must be over before a dialog opens.
        connect(made, &QToolButton::clicked, this, [this, press] { dispatch(press); });
        return made;
    };
    page::Section(column, "lblImportScans", tr("Import New Files"));
    button("btnImportFromFile", tr("Scans"), "ik_scanFromFile", [this] {
        if (ImportScans()) MatchObjects();
    });
    button("btnImport2DImage", tr("Pictures"), "ik_imageFromFile", [this] { ImportPictures(); });
    page::Section(column, "lblImportFromPlanner", tr("Import From Quvero Project"));
    button("btnImportFromPlanner", tr("3D Objects"), "ik_scanFromPlanner", [this] { ImportFromPlan(); });
    button("btnImportPlanner2DImage", tr("Pictures"), "ik_imageFromPlanner", [this] { ImportSavedPictures(); });
    // Whether there are images is looked up once, while the list is built; the two buttons don't
    // follow later changes.
    for (QToolButton* const planned : {button("btnImportTeethAsWaxup", tr("Reference Teeth"), "TB_42_a",
                                              [this] { PlanImport::TeethAsWaxup(m_form, m_document); }),
                                       button("btnImportImplants", tr("Planned Implants"), "ik_implant",
                                              [this] { PlanImport::Implants(m_form, m_document); })})
        planned->setEnabled(m_form.Volume()->HasImages());
    page::Section(column, "lblManageScans", tr("Manage Scans"));
    button("btnEditObject", tr("Edit Object"), "ik_editObject", [this] { EditObject(); });
    button("btnMatching", tr("Matching"), "ik_matching", [this] { MatchObjects(); });
    // The lambda reads the member on the press, when this assignment has long filled it.
    btnScanOrientering = button("btnScanOrientering", tr("Scan Orientering"), "ik_scanOrientering",
                                [this] { Toggle(*btnScanOrientering, &TProjectSetupWizard::OrientateScans); });
    btnObjectPlacement = button("btnObjectPlacement", tr("Object Placement"), "ik_objectPlacement",
                                [this] { Toggle(*btnObjectPlacement, &TProjectSetupWizard::PlaceObject); });
    for (QToolButton* const mover : {btnScanOrientering, btnObjectPlacement}) {
        mover->setCheckable(true);
        // MoveScans registers a lambda that refers to the button, with the button's address as
        // key. It must go with the button, or the next change of tool would write to a deleted
        // one. The input mode may be gone already, hence the test.
        connect(mover, &QObject::destroyed, [mover] {
            if (const auto& input = xDocument::GetInputMode()) input->UnregisterLambda(mover);
        });
    }
    button("btnOcclusionCollision", tr("Occlusion Collision"), "ik_occlusionCollision",
           [this] { CorrectOcclusion(false); });
    button("btnOcclusionCut", tr("Occlusion Cut"), "ik_occlusionCut", [this] { CorrectOcclusion(true); });
    page::Section(column, "lblTools", tr("Tools"));
    button("btnOpenProject", tr("Import CAD Project"), "ik_projectOpen", [this] { OpenProject(); });
    button("btnCloneProject", tr("Clone"), "ik_projectNew", [this] {
        if (m_form.Project && m_form.Project->CloneProjectFile())
            xError::ShowError(tr("You are working on the copy now: %1").arg(m_form.ProjectName()), tr("Clone"));
    });
    AddLibraries(column);
    // Each library shows up once: here with a button of its own, or in the menu that AddLibraries
    // makes.
    for (const Library& library : Libraries())
        if (!library.isInMenu)
            button(library.name, tr(library.text), "ik_loadFromLibrary", [this, library] { library.open(m_form); });
    // EncryptFiles casts these numbers to AssetFiles::Form, so they have to keep in step with its
    // values.
    button("btnEncryptFilesXSTL", tr("Encrypt Files (*.xstl)"), "TB_47_a", [this] { EncryptFiles(0); });
    button("btnEncryptFilesESTL", tr("Encrypt Files (*.estl)"), "TB_47_a", [this] { EncryptFiles(1); });
    button("btnEncryptFilesEXPDC", tr("Encrypt Files (*.expdc)"), "TB_47_a", [this] { EncryptFiles(2); });
    button("btnDecryptFiles", tr("Decrypt Files"), "TB_47_a", [this] { DecryptFiles(); });
    column->addStretch();
}

void TProjectSetupWizard::AddLibraries(QVBoxLayout* column) {
    QToolButton* const button = page::Button(column, "btnLibraries", tr("Libraries"));
    button->setIcon(ThemedIcon("ik_loadFromLibrary"));
    button->setIconSize(adjustSz({20, 20}));
    button->setToolButtonStyle(Qt::ToolButtonTextBesideIcon);
    button->setPopupMode(QToolButton::InstantPopup);
    auto* const all = new QMenu(button);
    // Entries are dispatched like the buttons. Each lambda has its own copy of the library, as the
    // vector's elements may move when it grows.
    for (const Library& library : Libraries())
        if (library.isInMenu)
            connect(all->addAction(tr(library.text)), &QAction::triggered, this,
                    [this, library] { dispatch([this, library] { library.open(m_form); }); });
    button->setMenu(all);
}

void TProjectSetupWizard::Import(const QString& file) {
    ScanImport::Import(m_form, m_document, {{file}});
}

// Each round puts its files into the document before the next dialog opens, which can then offer
// them under Same As. Returns whether Matching was picked in any round: picked in the first, it
// still gives true when the second is cancelled. Opening the matching is left to the caller, as
// Need calls this too and goes on by itself.
bool TProjectSetupWizard::ImportScans() {
    bool matches = false;
    for (bool again = true; again;) {
        const ScanImport::Choice chosen = TImportFromFileWidget::Ask(m_document, std::nullopt, &m_form);
        if (chosen.files.isEmpty()) break;
        ScanImport::Import(m_form, m_document, chosen);
        again = chosen.again;
        matches |= chosen.matches;
    }
    return matches;
}

void TProjectSetupWizard::ImportPictures() {
    for (bool again = true; again;) {
        const TImportImageFromFileWidget::Choice chosen = TImportImageFromFileWidget::Ask(&m_form);
        if (chosen.pictures.empty()) return;
        PictureImport::Import(m_document, chosen.pictures);
        again = chosen.again;
    }
}

void TProjectSetupWizard::ImportSavedPictures() {
    TImportImageFromPlannerUpdatedWidget dialog(PictureImport::FindSaved(m_form), &m_form);
    // The dialog leaves out files it can't read, so it has to be built before it is known whether
    // there is something to show.
    if (!dialog.HasPictures())
        return (void)xError::ShowError(tr("No screenshots of this patient were saved."), tr("Pictures"));
    if (const auto chosen = dialog.showDialog(); !chosen.empty()) PictureImport::Import(m_document, chosen);
}

void TProjectSetupWizard::ImportFromPlan() {
    if (planmesh::All(m_form).empty())
        return (void)xError::ShowError(tr("The plan has no surfaces."), tr("3D Objects"));
    std::vector<std::shared_ptr<xVisualObject>> objects;
    // A surface for which InCad gives no mesh is left out. The others are gathered first and go in
    // with a single Add.
    for (const auto& [object, type] : TImportFromPlannerUpdatedWidget(m_form).showDialog())
        if (xPolyDataPtr mesh = planmesh::InCad(*object, *m_form.Volume()))
            objects.push_back(
                ScanImport::Object({{std::move(mesh), {}, {}}, object->GetDisplayText(), {}, {}}, type, {}));
    ScanImport::Add(m_document, objects, tr("Import Object"));
}

// Scans that are there.

bool TProjectSetupWizard::MayGoOn() {
    // Without unarranged objects there is nothing to ask. Otherwise the answer 0 lets the caller
    // go on; any other starts the alignment and returns false, and the caller has to stop.
    if (m_document.GetUnarrangedVisualObjects().empty() ||
        xError::ShowError(tr("Did you align the imported objects according to the annotation head?"),
                          tr("Objects Alignment"), true, &m_form, true) == 0)
        return true;
    // Comes first, as an open task would still hide the button list and the objects that ShowAlone
    // switched off while the scans are being aligned.
    CloseTask();
    OrientateScans();
    return false;
}

// Makes sure of `count` objects that aren't arranged yet, if need be by an import the user picks.
// On false the caller has to give up: he picked none, or there are still too few.
bool TProjectSetupWizard::Need(std::size_t count, const QString& what) {
    // Pictures don't count, and a volume does only when one object is enough. With one mesh and
    // one volume, Need(1) passes, while Need(2) finds just the mesh and asks.
    const auto has = [&] {
        const std::vector<xVisualObject*> all = m_document.GetUnarrangedVisualObjects();
        return static_cast<std::size_t>(std::ranges::count_if(all, [count](const xVisualObject* object) {
                   const bool alone = count == 1 && dynamic_cast<const xVolumeLabel*>(object);
                   return !IsPicture(object->GetType()) && (alone || dynamic_cast<const xMeshLabel*>(object));
               })) >= count;
    };
    if (has()) return true;
    QList<xError::QuestionOption> ways;
    std::vector<std::function<void()>> imports;
    // Texts and imports grow together, so the answer's number finds its function even when an
    // offer is left out: if the plan has teeth but no surfaces, 1 means the teeth.
    const auto offer = [&](const QString& text, const char* icon, std::function<void()> import) {
        ways << xError::QuestionOption{text, icon};
        imports.push_back(std::move(import));
    };
    offer(tr("Import From File"), "ik_scanFromFile", [this] { ImportScans(); });
    if (!planmesh::All(m_form).empty())
        offer(tr("Import From Planner"), "ik_scanFromPlanner", [this] { ImportFromPlan(); });
    if (PlanImport::HasTeeth(m_form))
        offer(tr("Import Teeth As Waxup"), "TB_42_a", [this] { PlanImport::TeethAsWaxup(m_form, m_document); });
    const int way = xError::AskQuestion(what, tr("Error"), ways, &m_form);
    if (way < 0 || way >= static_cast<int>(imports.size())) return false;
    imports[way]();
    // Counted again, for the import may have been cancelled or have brought only one of two.
    return has();
}

// Expects that no task is open, as m_task is overwritten. The layout makes the wizard the parent
// of the task, but CloseTask is what ends it.
void TProjectSetupWizard::ShowTask(QWidget* task) {
    m_task = task;
    m_list->hide();
    layout()->addWidget(task);
}

bool TProjectSetupWizard::CloseTask() {
    if (!m_task) return false;
    // m_task is null before the widget's destructor runs, so a call to CloseTask from there finds
    // nothing to close.
    delete std::exchange(m_task, nullptr);
    objectcommands::EnableRemoving(true);
    // Looked up by id, because an object may have been deleted since. m_shown is emptied at the
    // same time, ready for the next task.
    for (const auto& [id, visible] : std::exchange(m_shown, {}))
        if (xVisualObject* const object = m_document.GetVisualObjectById(id)) object->SetVisibility(visible, false);
    if (const auto& state = xDocument::GetDocumentState()) {
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
        state->SceneRefresh();
    }
    m_list->show();
    return true;
}

void TProjectSetupWizard::EditObject() {
    // Looks at all objects, while Need counts only the unarranged ones. So a project whose objects
    // are all arranged can be edited without a new import.
    const bool hasAny = std::ranges::any_of(m_document.GetVisualObjects(), [](const auto& object) {
        return !IsPicture(object->GetType());  // those of workflows can be copied
    });
    if (!hasAny && !Need(1, tr("An object has to be imported first."))) return;
    const auto all = [](const xVisualObject&) { return true; };
    const auto chosen =
        TSelectObjectToEditWidget({TSelectObjectToEditWidget::tr("Select Object To Edit"), all}, &m_form).showDialog();
    if (!chosen.object) return;
    int id = chosen.object->GetId();
    // Only a mesh chosen with `reconstruction` set is copied; anything else is edited itself.
    if (const auto* const source = dynamic_cast<const xMeshLabel*>(chosen.object); source && chosen.reconstruction) {
        // A workflow makes its own anew; the user's changes go into a copy.
        const auto copy = std::make_shared<xMeshLabel>(source, m_document.GetFirstAvailableObjectId());
        m_document.AddVisualObject(copy, false);
        id = copy->GetId();
    }
    // Comes after the copy was added, so that its source is hidden with the rest and the two don't
    // cover each other.
    ShowAlone({id});
    auto* const task = new QWidget;
    QVBoxLayout* const column = page::Column(task, tr("Edit Object"));
    page::Text(column, "lblObject", chosen.object->GetDisplayText());
    column->addWidget(MakeEditPanel(*m_document.GetVisualObjectById(id), task), 1);
    ShowTask(task);
    // The panel was made for this very object, so it has to stay until CloseTask allows removing
    // again.
    objectcommands::EnableRemoving(false);
}

// Shows the given objects opaque and hides the rest. Only the visibility of the rest is noted, so
// the given ones stay visible after CloseTask. There has to be a CloseTask between two calls:
// otherwise the second would note the hidden state as the one to return to.
void TProjectSetupWizard::ShowAlone(const std::vector<int>& objects) {
    xDocument::GetInputMode()->ResetTools();  // one from an object's menu may work on what is hidden now
    for (const auto& object : m_document.GetVisualObjects()) {
        const bool isMeant = std::ranges::count(objects, object->GetId()) > 0;
        if (!isMeant) m_shown[object->GetId()] = object->GetVisibility();
        object->SetVisibility(isMeant, false);
        if (isMeant) object->SetOpacity(1, false);
    }
    xDocument::GetDocumentState()->NotifyObjectsChange(nullptr, TVisualObjectEvent::Changed, -1);
    xDocument::GetDocumentState()->SceneRepaint(true);
}

void TProjectSetupWizard::CorrectOcclusion(bool cuts) {
    const auto scans = TDefineOcclusionWidget::FindScans(m_document);
    // For a jaw without scans of its kind the dialog preselects the second of all scans, so it
    // needs two.
    if (scans.size() < 2)
        return (void)xError::ShowError(tr("Lower and upper jaws have to be imported first."), tr("Error"));
    const TDefineOcclusionWidget::Jaws jaws = TDefineOcclusionWidget::Ask(scans, &m_form);
    if (!jaws.lower) return;
    // The dialog may have offered a scan of the other kind, so its type can differ from what the
    // user chose it for. His choice is set on both before the panels work with them.
    SetJaw(*jaws.lower, false);
    SetJaw(*jaws.upper, true);
    ShowAlone({jaws.lower->GetId(), jaws.upper->GetId()});
    auto* const task = new QWidget;
    QVBoxLayout* const column = page::Column(task, cuts ? tr("Occlusion Cut") : tr("Occlusion Collision"));
    // The collision panel can end its own task. As CloseTask deletes that panel, it is dispatched,
    // to run after the panel's call has returned.
    if (cuts)
        column->addWidget(new OcclusionCutPanel(jaws, task), 1);
    else
        column->addWidget(new OcclusionCollisionPanel(
                              jaws, [this] { dispatch([this] { CloseTask(); }); }, task),
                          1);
    ShowTask(task);
    objectcommands::EnableRemoving(false);
}

void TProjectSetupWizard::MatchObjects() {
    // Need leaves out pictures, so with a picture there one other object makes the pair; without
    // one it takes two.
    const bool hasPicture = std::ranges::any_of(m_document.GetUnarrangedVisualObjects(),
                                                [](const xVisualObject* one) { return IsPicture(one->GetType()); });
    if (!Need(hasPicture ? 1 : 2, tr("Two objects have to be imported first."))) return;
    auto* const task = new QWidget;
    QVBoxLayout* const column = page::Column(task, tr("Matching"));
    auto* const params = new TMatchingWidgetParams;
    params->FillLists();
    auto* const tools = new TActiveToolWidget(params, task);
    params->setParent(tools);
    column->addWidget(tools);
    column->addStretch();
    ShowTask(task);
    params->OnShow();
}

// A checkable button has already changed when clicked fires, so checked means that the user wants
// to start, and a second press just ends the tool. The button is unchecked at once, and MoveScans
// checks it again only when the tool runs; if `start` gives up, as after a failed Need, it stays
// off.
void TProjectSetupWizard::Toggle(QToolButton& button, void (TProjectSetupWizard::*start)()) {
    const bool starts = button.isChecked();
    button.setChecked(false);
    xDocument::GetInputMode()->ResetTool(TToolLayer::Top);
    if (starts) (this->*start)();
}

void TProjectSetupWizard::MoveScans(QToolButton& button, std::unique_ptr<xObject> parameters) {
    xInputMode& input = *xDocument::GetInputMode();
    input.SetTool(xTransformSelectionWidget::Kind, std::move(parameters), TToolLayer::Top);
    // Shows what is really active, in case the tool wasn't taken on.
    button.setChecked(input.GetTool(TToolLayer::Top) == xTransformSelectionWidget::Kind);
    // Drops the lambda of an earlier start, so that a button has one at most. From here on a
    // change on the top layer unchecks the button.
    input.UnregisterLambda(&button);
    input.RegisterLambda(&button, [&button](TTool, TTool, TToolLayer layer, xInputMode::TToolEndChange) {
        if (layer == TToolLayer::Top) button.setChecked(false);
    });
}

void TProjectSetupWizard::OrientateScans() {
    if (!Need(1, tr("An object has to be imported first."))) return;
    QVariantList ids;
    for (const xVisualObject* const object : m_document.GetUnarrangedVisualObjects()) ids << object->GetId();
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty("Objects", ids);
    // There is a first one, as Need has passed.
    parameters->SetProperty("MeshLabel", ids.first());  // when it is the only one
    MoveScans(*btnScanOrientering, std::move(parameters));
}

void TProjectSetupWizard::PlaceObject() {
    if (!Need(1, tr("An object has to be imported first."))) return;
    // One object has to be visible, unlocked and movable all at once; several that each lack one
    // of these won't do.
    if (std::ranges::none_of(m_document.GetUnarrangedVisualObjects(), [](const xVisualObject* one) {
            return one->GetVisibility() && !one->GetLocked() && one->CanBeTransformed();
        }))
        return m_form.ShowInfo(tr("Show an object that isn't locked first."));
    auto parameters = std::make_unique<xObject>();
    parameters->SetProperty("UnarrangedOnly", true);
    MoveScans(*btnObjectPlacement, std::move(parameters));
}

void TProjectSetupWizard::OpenProject() {
    const QString file = QFileDialog::getOpenFileName(
        &m_form, tr("Open Quvero Project"), ReadStringSetting("OpenCADProject", "Path", m_form.ProjectFolder()),
        tr("Quvero Project") + " (*.qvpr *.zip)");
    if (file.isEmpty()) return;
    WriteStringSetting("OpenCADProject", "Path", QFileInfo(file).absolutePath());
    // An empty project is replaced without a question. With any answer but 0 the objects stay as
    // they are.
    if (!m_document.GetVisualObjects().empty() &&
        xError::ShowError(tr("This replaces what the CAD project holds now. Do you want to proceed anyway?"),
                          tr("Warning"), true, true) != 0)
        return;
    QFileInfo project(file);
    // Deletes its folder at the end of the function. It has to be declared out here, because
    // LoadProject still reads from it after the branch for archives.
    const QTemporaryDir unpacked;
    if (project.suffix().toLower() == "zip") {
        if (!unpacked.isValid() || TZIPUtil::decompress(file, unpacked.path(), true) != 0)
            return (void)xError::ShowError(tr("Error decompressing Quvero project file!"), tr("Error"));
        // Looks only at the top level of the archive and takes the first by name, regardless of
        // case: of b.qvpr and A.qvpr it is A.qvpr.
        const auto found = QDir(unpacked.path()).entryInfoList({"*.qvpr"}, QDir::Files, QDir::Name | QDir::IgnoreCase);
        if (found.isEmpty())
            return (void)xError::ShowError(tr("This file does not contain a valid Quvero project file!"), tr("Error"));
        project = found.first();
    }
    // The name comes from the project file, not from the archive around it, and only the last
    // ending goes: a.b.qvpr gives a.b.
    const Status loaded = m_document.LoadProject(project.absolutePath(), project.completeBaseName(), true);
    const QString text = loaded ? m_document.GetLoadWarning() : QString::fromStdString(loaded.error().text);
    if (!text.isEmpty()) xError::ShowError(text, tr("Error"));
}

void TProjectSetupWizard::EncryptFiles(int kind) {
    TurnFiles(tr("Encrypting Files..."), [kind](const QString& folder, Job& job) {
        return AssetFiles::Encrypt(folder, AssetFiles::Form(kind), job);
    });
}

void TProjectSetupWizard::DecryptFiles() {
    TurnFiles(tr("Decrypting Files..."), &AssetFiles::Decrypt);
}

// Runs `turn` on a folder the user picks. Failure comes in two forms: an error in the Result when
// the run as a whole failed, and a list of single files when it came to its end without them. An
// empty list ends without a message.
void TProjectSetupWizard::TurnFiles(const QString& title,
                                    const std::function<QStringList(const QString&, Job&)>& turn) {
    const QString folder = QFileDialog::getExistingDirectory(
        &m_form, tr("Select Target Folder"), ReadStringSetting("EncryptFiles", "Path", QDir::homePath()));
    if (folder.isEmpty()) return;
    WriteStringSetting("EncryptFiles", "Path", folder);
    const Result<QStringList> failed =
        RunWithProgress(title, [&](Job& job) -> Result<QStringList> { return turn(folder, job); });
    if (!failed) return (void)xError::ShowError(QString::fromStdString(failed.error().text), tr("Error"));
    if (!failed->isEmpty())
        xError::ShowError(tr("These files couldn't be read or written:") + '\n' + ScanImport::List(*failed),
                          tr("Error"));
}
