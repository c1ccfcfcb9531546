/*
 * Runs the CAD module inside the planner's main window, as a set of steps that are entered by page
 * layout. Load builds document, views, panels and toolbars over the planner's own views, and
 * Unload stores the design if asked and takes it all down again. Steps that share a mode are
 * exchanged by Switch, which leaves the document standing. Unsaved changes are tracked by
 * comparing the document's revision with the one noted when a step was opened. At the end the
 * module's tools, menus and planner part are registered.
 */
#include "VexelView/cad/xVexelCADPlanner.h"

#include <vtkImageReslice.h>
#include <vtkMatrix4x4.h>

#include <QDir>
#include <QEvent>
#include <QMenu>
#include <QVBoxLayout>

#include "VexelCAD/document/ParseReconstructionData.h"
#include "VexelCAD/document/PlanLink.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xInputMode.h"
#include "VexelCAD/gui/objects/TAdvanceMaterialOptionsWidget.h"
#include "VexelCAD/gui/objects/TToolPanel.h"
#include "VexelCAD/gui/objects/TTreeListWidget.h"
#include "VexelCAD/io/meshes/MeshFiles.h"
#include "VexelCAD/reconstructions/engine/xReconstruction.h"
#include "VexelCAD/tools/area/xDrawSurgicalGuideWidget.h"
#include "VexelCAD/tools/base/EditTools.h"
#include "VexelCAD/tools/base/Preview.h"
#include "VexelCAD/tools/base/ToolPanelInput.h"
#include "VexelCAD/tools/cutting/CuttingTools.h"
#include "VexelCAD/tools/handles/HandleTools.h"
#include "VexelCAD/tools/margins/xMarginLinesWidget.h"
#include "VexelCAD/tools/measures/xMeasuresWidget.h"
#include "VexelCAD/tools/registration/RegistrationError.h"
#include "VexelCAD/tools/registration/RegistrationTools.h"
#include "VexelCAD/tools/registration/xMeshAlignmentWidget.h"
#include "VexelCAD/tools/registration/xMeshToMeshRegistrationMergeWidget.h"
#include "VexelCAD/tools/registration/xSTLRegistrationWidget.h"
#include "VexelCAD/tools/repair/RepairTools.h"
#include "VexelCAD/tools/repair/xMirrorSelectionWidget.h"
#include "VexelCAD/tools/review/xOcclusionCollisionWidget.h"
#include "VexelCAD/tools/review/xSectionAnalysisWidget.h"
#include "VexelCAD/tools/sculpt/SculptTools.h"
#include "VexelCAD/tools/slices/SliceTools.h"
#include "VexelCAD/tools/voxels/VoxelTools.h"
#include "VexelCAD/views/ViewInput.h"
#include "VexelCAD/views/colors/SurfaceColors.h"
#include "VexelCAD/views/menu/ObjectMenu.h"
#include "VexelCAD/views/x2DViewWidget.h"
#include "VexelCAD/views/xDentalCurve.h"
#include "VexelCAD/views/xInfoOverlayCAD.h"
#include "VexelCAD/views/xViewLayout.h"
#include "VexelView/cad/DirectionHead.h"
#include "VexelView/cad/FrameToolbar.h"
#include "VexelView/cad/GuideRegion.h"
#include "VexelView/cad/PatientPicture.h"
#include "VexelView/cad/PlanVolume.h"
#include "VexelView/cad/RulerMenu.h"
#include "VexelView/cad/SmileToolbar.h"
#include "VexelView/cad/T3DToolbarCAD.h"
#include "VexelView/cad/TExportToPlannerWidget.h"
#include "VexelView/cad/TSTLEditWizard.h"
#include "VexelView/cad/review/ReviewTools.h"
#include "VexelView/cad/xSpinningProgressIndicator.h"
#include "VexelView/cad/xViewSlider.h"
#include "VexelView/core/StudyPlace.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/items/TItem3DCollection.h"
#include "VexelView/meshes/PlanMesh.h"
#include "VexelView/panorama/Panorama.h"
#include "VexelView/panorama/TCPRCurve.h"
#include "VexelView/views/TPresenterWindow.h"
#include "VexelView/views/xTDxInteractorStyleCamera.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/Paths.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/objecttree/TObjectsTreeListWidget.h"
#include "foundation/widgets/xError.h"

namespace {

/// Lies over its parent, whatever size that has.
class Cover : public QWidget {
public:
    explicit Cover(QWidget* parent) : QWidget(parent) {
        setObjectName("cadViews");
        setAutoFillBackground(true);
        auto* const column = new QVBoxLayout(this);
        column->setContentsMargins(0, 0, 0, 0);
        // The cover isn't in a layout of the parent, so it has to watch the parent's resize events
        // to keep its size.
        parent->installEventFilter(this);
        setGeometry(parent->rect());
    }

private:
    bool eventFilter(QObject* watched, QEvent* event) override {
        if (event->type() == QEvent::Resize) setGeometry(static_cast<QWidget*>(watched)->rect());
        return QWidget::eventFilter(watched, event);
    }
};

/// The planner's voxels in millimetres, without a copy unless they were turned since the designs were begun.
vtkSmartPointer<vtkImageData> TakeImages(const TRawData& volume) {
    auto image = vtkSmartPointer<vtkImageData>::New();
    // Shares the voxels but has spacing and origin of its own, so setting these doesn't alter the
    // planner's image.
    image->ShallowCopy(volume.Image());
    image->SetSpacing(volume.GetRawSpacing().data());
    image->SetOrigin(volume.Origin().data());
    const studyframe::Matrix toPlan = studyframe::ToPlan(studyframe::GetPlan());
    if (toPlan == studyframe::Identity) return image;
    vtkNew<vtkMatrix4x4> axes;
    axes->DeepCopy(toPlan.data());
    vtkNew<vtkImageReslice> turned;
    turned->SetInputData(image);
    turned->SetResliceAxes(axes);
    turned->SetInterpolationModeToLinear();
    // The output is sized to hold the whole turned volume. Its corners, where no voxel lies, get
    // the lowest value of the scalar range.
    turned->AutoCropOutputOn();
    turned->SetBackgroundLevel(volume.ScalarRange()[0]);
    turned->Update();
    return turned->GetOutput();
}

/// What was being worked on when the program crashed.
QString WriteForReport(const QString& path, void* address, StructureType) {
    // The address comes untyped and must be that of an xPolyData. An empty mesh or a failed write
    // gives an empty path.
    const QByteArray mesh = xFileUtils::LoadSTLToStreamData(static_cast<xPolyData*>(address));
    return !mesh.isEmpty() && WriteFile(path + ".stl", mesh) ? path + ".stl" : QString();
}

}  // namespace

xVexelCADPlanner::xVexelCADPlanner(TMainForm& form)
    : m_form(form), m_document(std::make_unique<xDocument>(HOMEDIR, HOMEDIR, HOMEDIR)) {
    // No document is created and no view exists yet; these are settings that hold before a step is
    // entered.
    SetContrastMode(false);
    SetInfoVisibility(ReadIntegerSetting("Implant", "ShowImplantInfo", 1) == 1);
    CrashHandler::setExportIntermediateHandler(&WriteForReport);
}

xVexelCADPlanner::~xVexelCADPlanner() {
    // Goes first, while document and form can still be used, and with false, so destruction stores
    // nothing.
    Unload(false);
    CrashHandler::setExportIntermediateHandler({});
}

xVexelCADPlanner* xVexelCADPlanner::Of(TMainForm& form) {
    // Null if the form has no CAD part or one of another type.
    return dynamic_cast<xVexelCADPlanner*>(form.Cad.get());
}

void xVexelCADPlanner::AddStep(TLayoutType layout, Step step) {
    step.page = &m_form.Pages->Get(layout);
    // m_open and m_greeted keep addresses of these entries, so a step must not be moved or
    // replaced while it is open.
    m_steps[layout] = std::move(step);
}

void xVexelCADPlanner::EnterStep(TLayoutType layout) {
    // A layout without a step gives null, which closes the open step and loads nothing. Entering
    // the step that is already open changes nothing.
    const auto step = m_steps.find(layout);
    const Step* const wanted = step == m_steps.end() ? nullptr : &step->second;
    // The document can stay only if both steps have the same mode and neither is passing, since a
    // passing step works without the saved design. In the other cases everything is taken down and
    // built anew.
    if (wanted && m_open && wanted != m_open && wanted->page->cadMode == m_open->page->cadMode && !wanted->passing &&
        !m_open->passing) {
        Switch(*wanted);
    } else if (wanted != m_open) {
        Unload(layout != _NOT_DEFINED_TYPE);  // the window closes
        if (wanted) Load(*wanted);
    }
    // Messages would lie behind these views.
    if (m_views) m_form.UpperToolbar->ShowHints(m_views->GetViewWidget(TViewMode::View3D));
}

bool xVexelCADPlanner::GoOn(int direction) {
    return m_open && m_open->goOn && m_open->goOn(direction);
}

bool xVexelCADPlanner::MayLeave() {
    // A step can refuse through its callback. With no step open, or none set, leaving is allowed.
    return !m_open || !m_open->mayLeave || m_open->mayLeave();
}

void xVexelCADPlanner::Load(const Step& step) {
    TRawData* const volume = m_form.Volume();
    const StudyPlace place = volume ? StudyPlace::Of(*volume) : StudyPlace();
    // Has to come before TakeImages, which asks studyframe for the plan to turn the voxels by. A
    // design that was already begun in this mode keeps the plan it was begun with; a passing step,
    // or a mode without a design, takes the present one.
    studyframe::Set(place.Plan(), place.IsKnown() ? place.Images() : studyframe::Identity,
                    step.passing ? place.Plan() : FindBegun(step.page->cadMode).value_or(place.Plan()));
    m_document->SetMode(step.page->cadMode);
    CrashHandler::setCurrentProjectState(static_cast<ViewerCADState>(step.page->cadMode));
    m_document->SetActiveJaw(m_form.IsMaxillaOrientation() ? xDocument::Maxilla : xDocument::Mandible);
    m_cover = new Cover(m_form.ViewArea());
    if (volume && volume->HasImages()) {
        m_dataset = std::make_unique<xDataset>(TakeImages(*volume));
        // The slices start with the contrast that the planner's axial view has at this moment.
        if (const auto* const slice = m_form.LayoutManager->FindPresenterWindow(TImageType::Axial, true)) {
            const auto [width, level] = slice->GetWindowWL();
            m_dataset->window = width;
            m_dataset->level = level;
        }
    }
    // The document takes ownership of the views, and m_views is a plain pointer to them that
    // Unload clears after Destroy. The views point to the dataset, which is why it is made before
    // them and released after them.
    m_document->Create([&] {
        auto views = std::make_unique<xViewLayout>(m_cover, m_dataset.get());
        m_views = views.get();
        return views;
    });
    m_cover->layout()->addWidget(m_views->GetWidget());
    // The layout chosen earlier comes back only if there are images to slice. Without them the 3-D
    // view stands alone.
    m_views->SetViewLayout(m_dataset ? m_chosenViews.value_or(TViewLayout(xViewLayouts::Large3D))
                                     : TViewLayout(xViewLayouts::View3D));
    m_panels = std::make_unique<ToolPanelInput>(*xDocument::GetInputMode());
    static_cast<xUndoManagerEventSource&>(*xDocument::GetInputMode()).Register(this);
    // A tool keeps what lies before it from being undone.
    xDocument::GetInputMode()->RegisterLambda(
        this, [this](TTool, TTool, TToolLayer, xInputMode::TToolEndChange) { ShowUndo(); });
    m_region = std::make_unique<GuideRegion>(*xDocument::GetInputMode());
    m_picture = std::make_unique<PatientPicture>();
    m_cover->show();
    m_cover->raise();
    // Loaded before Open, so that the step's callbacks find the design in place.
    if (!step.passing) LoadDesign();
    m_unchanged = m_document->GetRevision();
    // The document is new, so what a step does in its loaded callback is due again.
    m_greeted.clear();
    Open(step);
    m_views->Dress = [this](xViewWidget& view) { Dress(view); };
    // These four must exist in any case, also without images. The callback above is left with the
    // layout for other views.
    for (const TViewMode mode : {TViewMode::View3D, TViewMode::Sagittal, TViewMode::Coronal, TViewMode::Axial})
        Dress(*m_views->GetViewWidget(mode));
    if (m_dataset) m_volume = std::make_unique<PlanVolume>(m_form, *m_views, *m_dataset);
    // Without images m_volume is null, and the toolbar is given that null.
    m_toolbar = new T3DToolbarCAD(m_form, *m_views, m_volume.get());
    new RulerMenu(m_form, *new xMeasuresWidget(m_toolbar), m_toolbar);
    m_tree = new TObjectsTreeListWidget(m_views->GetViewWidget(TViewMode::View3D), new TTreeListWidget,
                                        m_views->GetWidget());
    m_tree->KeepClearOf(m_toolbar);
    m_tools = new TToolPanel(m_views->GetViewWidget(TViewMode::View3D), TToolLayer::Top);
    m_review = new ReviewTools(*m_views);
    m_colors = std::make_unique<SurfaceColors>(m_views->GetViewWidget(TViewMode::View3D));
    xDocument::GetDocumentState()->SceneRepaint(true);
    ShowUndo();
}

void xVexelCADPlanner::Dress(xViewWidget& view) {
    if (view.ShowsWorld()) AddDirectionHead(view, m_form);
    // A slice gets a slider only if it has a dataset to move through.
    if (auto* const slice = dynamic_cast<x2DViewWidget*>(&view); slice && slice->GetDataset()) new xViewSlider(*slice);
    // From here each kind of view leaves by its own return: smile design and frames get their
    // toolbars, and what remains is the 3-D view, which gets the busy sign.
    if (view.GetViewMode() == TViewMode::SmileDesign) return (new SmileToolbar(m_form, *m_views, view))->show();
    if (view.GetViewMode() != TViewMode::View3D) return (new FrameToolbar(m_form, *m_views, view))->show();
    auto* const busy = new xSpinningProgressIndicator(&view);
    // Keeps a bare pointer to a child of the view, so Unload resets this callback before the views
    // go.
    Preview::BusyChanged = [busy](bool on) { on ? busy->startAnimation() : busy->stopAnimation(); };
}

void xVexelCADPlanner::Switch(const Step& step) {
    // Tools end while the old step is still open, and its closed callback runs after them. Only
    // then may the next step prepare its own.
    xDocument::GetInputMode()->ResetTools(false);
    if (m_open->closed) m_open->closed();
    Open(step);
    xDocument::GetDocumentState()->SceneRepaint();
    ShowUndo();
}

/// What a page prepares is no change that the user would have to save.
void xVexelCADPlanner::Open(const Step& step) {
    // Must be read before m_open and m_unchanged change, as it judges the step being left. If that
    // one began at revision 10 and the document is at 12, m_modified becomes true and stays so
    // when m_unchanged is set to 15 below. Without such a change the page's own preparations leave
    // it false.
    m_modified = IsModified();
    m_open = &step;
    // The insertion succeeds on the first opening since Load, so loaded runs once and before
    // opened; opened runs each time.
    if (m_greeted.insert(&step).second && step.loaded) step.loaded();
    if (step.opened) step.opened();
    m_unchanged = m_document->GetRevision();
}

void xVexelCADPlanner::Unload(bool keep) {
    // m_views tells whether anything is loaded, so a second call does nothing.
    if (!m_views) return;
    // A passing step has loaded no design, and storing its document would replace the saved one.
    keep = keep && !m_open->passing;
    // Carries the changes over, since the revision can't be compared any more once m_open is null.
    if (keep) m_modified = IsModified();
    // Tools and step finish before the design is stored, so what they still change at their end is
    // part of the saved files.
    xDocument::GetInputMode()->ResetTools(false);
    if (m_open->closed) m_open->closed();
    // If nothing is to be kept, the default Status counts as success. A failed save is shown, but
    // the module is still taken down.
    if (const Status stored = keep ? StoreDesign() : Status(); !stored)
        xError::ShowError(
            QObject::tr("What was designed can't be kept.") + '\n' + QString::fromStdString(stored.error().text),
            QObject::tr("Error"));
    m_open = nullptr;
    CrashHandler::setCurrentProjectState(PlanOnly);
    // From here on, users go before what they use: the toolbar before the volume it was given, the
    // panels before the document, the views before the dataset, and last the cover on which they
    // lie.
    Preview::BusyChanged = nullptr;
    delete m_toolbar;
    m_volume.reset();
    delete m_tree;
    delete m_tools;
    delete m_review;
    m_colors.reset();
    m_region.reset();
    m_picture.reset();
    static_cast<xUndoManagerEventSource&>(*xDocument::GetInputMode()).Unregister(this);
    m_panels.reset();
    m_document->Destroy();
    m_views = nullptr;
    m_dataset.reset();
    delete m_cover;
    m_form.ShowUndo();
}

// The design.

QString xVexelCADPlanner::Folder() const {
    return m_form.PrivateFolder() + "cad_proj";
}

std::optional<studyframe::Matrix> xVexelCADPlanner::FindBegun(TMode mode) const {
    const auto designs = ParseReconstructionData(Folder(), cadfiles::Name, mode);
    // The last design in the list decides. There is no value if the file can't be read, holds no
    // design of this mode or has no plan recorded for it.
    return designs && !designs->empty() ? designs->back().plan : std::nullopt;
}

void xVexelCADPlanner::LoadDesign() {
    // A project without a design is no error and gives no message.
    if (!m_document->ExistsProject(Folder(), cadfiles::Name)) return;
    const Status loaded = m_document->LoadProject(Folder(), cadfiles::Name, false);
    // Three outcomes: read without a warning ends here, read with a warning shows just that, and a
    // failure goes on to set the files aside.
    if (loaded && m_document->GetLoadWarning().isEmpty()) return;
    QString text = loaded ? m_document->GetLoadWarning() : QString::fromStdString(loaded.error().text);
    if (!loaded) {
        // The next save would replace what may still be rescued.
        const QString rescued = m_form.ProjectName() + "_damaged";
        // A project named "case" gets its copy as "case_damaged", in the project's folder and not
        // in the private one. The message mentions the copy only if it was made.
        if (cadfiles::Copy(Folder(), cadfiles::Name, m_form.ProjectFolder(), rescued))
            text += '\n' + QObject::tr("A copy of its files stays beside the project as %1.").arg(rescued);
        m_document->DeleteProject(Folder(), cadfiles::Name);
    }
    xError::ShowError(QObject::tr("The design of this project can't be read as it was saved.") + '\n' + text,
                      QObject::tr("Warning"));
}

Status xVexelCADPlanner::StoreDesign() {
    return m_document->SaveProject(Folder(), cadfiles::Name, true);
}

bool xVexelCADPlanner::IsModified() const {
    // m_modified stands for the steps already left, the revision for the open one. Whatever is
    // done in a passing step doesn't count.
    return m_modified || (m_open && !m_open->passing && m_document->GetRevision() != m_unchanged);
}

void xVexelCADPlanner::SetSaved() {
    // Both halves of IsModified have to be reset, or it would go on reporting changes.
    m_modified = false;
    m_unchanged = m_document->GetRevision();
}

std::pair<QString, QString> xVexelCADPlanner::GetOpenStep() const {
    if (!m_open || m_open->page->cadMode != TMode::CAD_RECONSTRUCTION) return {};
    const auto& step = m_document->GetActiveReconstructionStepTitle();
    const auto* const workflow = dynamic_cast<const xReconstruction*>(m_document->GetActiveReconstruction());
    // The step's title may belong to another type of reconstruction than the active one. Both
    // strings are then empty, as they are outside reconstruction mode.
    if (!workflow || workflow->GetType() != step.type) return {};
    return {QObject::tr(workflow->GetTable().name), step.title};
}

Result<std::vector<DesignRecord>> xVexelCADPlanner::GetDesigns() const {
    constexpr TMode mode = TMode::CAD_RECONSTRUCTION;
    const auto known = ParseReconstructionData(Folder(), cadfiles::Name, mode);
    // A file that can't be read is passed on as an error, so that it isn't taken for a project
    // with no designs.
    if (!known) return tl::unexpected(known.error());
    std::vector<DesignRecord> designs;
    for (const ReconstructionHeader& one : *known)
        designs.push_back({one.name, one.type, one.id, one.hash, static_cast<int>(mode)});
    return designs;
}

Result<cadfiles::Snapshot> xVexelCADPlanner::TakeFiles() {
    // The files on disk may lag behind the open design, so it is stored before they are copied.
    // With a passing step, or none, they are copied as they are.
    if (m_open && !m_open->passing) {
        m_region->Keep();
        if (Status stored = StoreDesign(); !stored) return tl::unexpected(stored.error());
    }
    // Qt adds a random ending to this name, so several copies can exist side by side. The folder
    // is deleted with the last holder of the pointer, and later edits don't reach it.
    auto files = std::make_shared<QTemporaryDir>(m_form.PrivateFolder() + "cad_save");
    const Status copied = files->isValid() ? cadfiles::Copy(Folder(), cadfiles::Name, files->path(), cadfiles::Name)
                                           : Fail(Failure::Kind::Io, files->errorString().toStdString());
    if (!copied) return tl::unexpected(copied.error());
    return files;
}

Status xVexelCADPlanner::OpenFiles(const QString& folder, const QString& name) {
    // The open design is dropped without storing, as it belongs to the files being replaced. The
    // new ones are read when a step is next loaded.
    Unload(false);
    m_modified = false;
    QDir().mkpath(Folder());
    return cadfiles::Copy(folder, name, Folder(), cadfiles::Name);
}

void xVexelCADPlanner::Undo() {
    xDocument::GetUndoManager()->Undo();
}
void xVexelCADPlanner::Redo() {
    xDocument::GetUndoManager()->Redo();
}

void xVexelCADPlanner::ResetView() {
    xDocument::GetDocumentState()->SceneReset(1);
}

void xVexelCADPlanner::SetContrastMode(bool on) {
    ViewInput::ChangesContrast = on;
}

void xVexelCADPlanner::SetInfoVisibility(bool visible) {
    xInfoOverlayCAD::SetGlobalInfoVisibility(visible);
    // The constructor sets the flag before there are views, and a refresh needs them.
    if (m_views) xDocument::GetDocumentState()->SceneRefresh();
}

bool xVexelCADPlanner::AddPanorama() {
    // A panorama once made is kept. This line also requires that views are loaded.
    if (m_views->GetViewWidget(TViewMode::DentalCurve)) return true;
    const TCPRCurve* const curve = FindCurrentCPR(*m_form.Item3DCollection);
    // False, with nothing changed, if there is no curve, no images or fewer than three points on
    // the curve.
    if (!curve || !m_dataset || curve->GetPointCount() < 3) return false;
    const TRawData& volume = *m_form.Volume();
    const auto place = [&](const VolumePoint& point) { return planmesh::InCad(point, volume); };
    std::vector<ml::vec3d> points;
    // The curve's finished spline is preferred; if it has none, one is made from its input points.
    for (const VolumePoint& point : (curve->GetSpline() ? *curve->GetSpline() : curve->InputSpline()).Points())
        points.push_back(place(point));
    if (points.size() < 2) return false;
    // The curve is made to run towards growing x, whichever end it was drawn from.
    if (points.front().x > points.back().x) std::reverse(points.begin(), points.end());
    VolumeVector normal;
    VolumePoint origin;
    curve->GetPlaneNormal(normal, origin);
    // A direction can't be mapped like a point, since a shift between the two systems would be
    // added to it. In the difference the shift cancels: if the origin lands on (10, 0, 5) and the
    // tip on (10, 0, 6), up is (0, 0, 1).
    ml::vec3d up = place(origin + normal) - place(origin);
    // The normal may point either way, depending on the curve, so it is turned to have positive z.
    if (up.z < 0) up = -up;
    m_views->SetDentalCurve(xDentalCurve(points, up), curve->GetCPRHeight(), curve->GetColor());
    return true;
}

void xVexelCADPlanner::ChooseLayout() {
    // Without images there are no slices to arrange. With them the views exist too, which the
    // lines below rely on.
    if (!m_dataset) return;
    if (m_views->GetViewWidget(TViewMode::Registration3D))
        return m_form.ShowInfo(QObject::tr("Matching needs both views. Yours come back when it ends."));
    QMenu menu(&m_form);
    menu.setObjectName("cadLayouts");
    const auto add = [&](const QString& text, int layout) {
        QAction* const action = menu.addAction(text);
        action->setCheckable(true);
        action->setChecked(m_views->GetViewLayout() == TViewLayout(layout));
        // The action carries the layout's number, which is read back after the menu closes, so the
        // texts can be translated freely.
        action->setData(layout);
    };
    add(QObject::tr("LARGE 3D + MPR"), xViewLayouts::Large3D);
    add(QObject::tr("3D + MPR"), xViewLayouts::Quarters);
    add(QObject::tr("MPR"), xViewLayouts::SlicesOnly);
    // The panorama entries need a curve in the plan. It may still have too few points, which
    // AddPanorama finds out later.
    if (FindCurrentCPR(*m_form.Item3DCollection)) {
        menu.addSeparator();
        add(QObject::tr("3D + CPR + MPR"), xViewLayouts::SpaceOverPanorama);
        add(QObject::tr("3D + Coronal + CPR"), xViewLayouts::CoronalOverPanorama);
        add(QObject::tr("CPR"), xViewLayouts::Panorama);
    }
    menu.addSeparator();
    add(QObject::tr("3D"), xViewLayouts::View3D);
    add(QObject::tr("Axial"), xViewLayouts::Axial);
    add(QObject::tr("Coronal"), xViewLayouts::Coronal);
    add(QObject::tr("Sagittal"), xViewLayouts::Sagittal);
    const QWidget* const button = m_form.UpperToolbar->Button(TUpperToolbar::tr("Layout"));
    const QAction* const chosen = menu.exec(button->mapToGlobal(QPoint(0, button->height())));
    // Null if the menu was closed without a choice.
    if (!chosen) return;
    const int layout = chosen->data().toInt();
    const std::vector<TViewMode> shown = xViewLayouts::GetVisibleWidgets(TViewLayout(layout));
    // A layout with a panorama needs that view to exist before it is set. If it can't be made, the
    // present layout stays.
    if (std::find(shown.begin(), shown.end(), TViewMode::DentalCurve) != shown.end() && !AddPanorama()) return;
    m_views->SetViewLayout(TViewLayout(layout));
    // The panorama is made anew with the module.
    if (!m_views->GetViewWidget(TViewMode::DentalCurve) || !m_views->GetViewWidget(TViewMode::DentalCurve)->isVisible())
        m_chosenViews = TViewLayout(layout);
    xDocument::GetDocumentState()->SceneRepaint();
}

void xVexelCADPlanner::ShowUndo() {
    const xUndoManager& history = *xDocument::GetUndoManager();
    // An empty text goes to the toolbar for a direction in which there is nothing to undo or redo.
    m_form.UpperToolbar->ShowUndo(history.CanUndo() ? history.GetUndoDescription() : QString(),
                                  history.CanRedo() ? history.GetRedoDescription() : QString());
}

/// A 3-D mouse moves the view of the CAD module that has the focus, as it does with those of the plan.
static bool MoveCadView(QWidget* focus, const TDxMotion& motion) {
    // False if the focus is on nothing or on a widget of another kind, so the caller can tell that
    // no view was moved.
    auto* const view = qobject_cast<xViewWidget*>(focus);
    if (!view) return false;
    view->MoveCamera([&](xCameraInterface& camera) {
        xTDxInteractorStyleCamera::MoveCamera(*camera.GetVtkCamera(), motion, view->IsViewMode3D(), 1);
    });
    view->Refresh();
    return true;
}

void RegisterCadModule() {
    xTDxInteractorStyleCamera::OtherViews = MoveCadView;
    RegisterHandleTools();
    RegisterAreaTools();
    RegisterMarginTools();
    RegisterRepairTools();
    RegisterCuttingTools();
    RegisterSculptTools();
    RegisterSliceTools();  // panels offer them first
    RegisterVoxelTools();
    RegisterRegistrationTools();
    OfferRegistrationPictures([](QWidget* view) {
        // The main window is looked up when a picture is taken, so it needn't exist at
        // registration.
        if (const auto* const form = dynamic_cast<TMainForm*>(frmmainform.data()))
            form->UpperToolbar->takeScreenshot(view);
    });
    RegisterMeshTool<xSectionAnalysisWidget>();
    RegisterMeshTool<xOcclusionCollisionWidget>();
    RegisterObjectMenu();
    OfferMaterialOptions(&TAdvanceMaterialOptionsWidget::Edit);
    OfferObjectEntries(SurfaceColors::AddEntries);
    OfferObjectEntries(TExportToPlannerWidget::AddEntries);
    // The titles are translated here, once, so translators have to be installed before this
    // function runs.
    for (const auto& [tool, title] : {std::pair(xMirrorSelectionWidget::Kind, QObject::tr("Mirror")),
                                      {xSTLRegistrationWidget::Kind, QObject::tr("Matching")},
                                      {xMeshAlignmentWidget::Kind, QObject::tr("Alignment")},
                                      {xMeshToMeshRegistrationMergeWidget::Kind, QObject::tr("Merge STL files")},
                                      {xSectionAnalysisWidget::Kind, QObject::tr("Section Analysis")}})
        OfferObjectTool({tool, title,
                         [](const xVisualObject& object) {
                             // Offered for meshes that aren't locked.
                             return !object.GetLocked() && dynamic_cast<const xMeshLabel*>(&object);
                         },
                         tool != xSectionAnalysisWidget::Kind});
    // The comparison needs a partner, so the entry also depends on another jaw being found for
    // this one.
    OfferObjectTool({xOcclusionCollisionWidget::Kind, QObject::tr("Occlusion Collision"), [](const xVisualObject& jaw) {
                         return !jaw.GetLocked() && !jaw.GetMatched() && xOcclusionCollisionWidget::FindOtherJaw(jaw);
                     }});
    GuideRegion::Register();
    RegisterSurfaceEditing();
    // The form owns the planner made here, and Of finds it again through the same member.
    RegisterPlannerPart("cad", 5, [](TMainForm& form) { form.Cad = std::make_unique<xVexelCADPlanner>(form); });
}
