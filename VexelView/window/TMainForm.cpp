/*
 * Builds the planning window, brings it up around a loaded volume and takes it down again. The
 * constructor makes collections, page host and toolbar and then lets the registered parts add to
 * them; LoadRawData brings volume and engine; ShowForTheFirstTime creates the layout manager,
 * which needs the volume. Patient data may come from the browser or from a project, and both end
 * in the title and toolbar. Closing first asks the CAD module and the user, and the destructor
 * then releases things in an order that respects who still uses whom.
 */
#include "VexelView/window/TMainForm.h"

#include <QCloseEvent>
#include <QHBoxLayout>

#include "VexelView/core/T3DEngine.h"
#include "VexelView/core/TRawData.h"
#include "VexelView/views/TPresenterWindow3D.h"
#include "VexelView/views/VolumeTemplate.h"
#include "VexelView/views/xActiveTool.h"
#include "VexelView/views/xViewWidgetBase.h"
#include "VexelView/window/CadModule.h"
#include "VexelView/window/Modules.h"
#include "VexelView/window/PatientText.h"
#include "VexelView/window/PlannerParts.h"
#include "VexelView/window/PlannerProject.h"
#include "VexelView/window/PlannerReplay.h"
#include "VexelView/window/layout/TLayoutManager.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "VexelView/window/pagehost/TMainTabWidget.h"
#include "VexelView/window/toolbar/ContrastPresets.h"
#include "VexelView/window/toolbar/TUpperToolbar.h"
#include "VexelView/window/toolbar/WarningBar.h"
#include "foundation/log/tLog.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

TMainForm::TMainForm(PlannerServices services, QWidget* parent)
    : QMainWindow(parent), Pages(std::make_unique<PlannerPages>()), Services(std::move(services)) {
    setObjectName("frmMainForm");
    // An accepted close deletes the window, so it has to be created with new.
    setAttribute(Qt::WA_DeleteOnClose);
    m_replay = std::make_unique<PlannerReplay>(*this);
    frmmainform = this;
    const auto applyTheme = [this] { setFileStylesheet("global_stylesheet.txt", this); };
    applyTheme();
    // With the window as context, Qt drops the connection when the window is destroyed, and the
    // captured pointer isn't used after that.
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, applyTheme);
    // Missing templates don't keep the window from opening; the failure only goes to the log.
    if (const Status written = VolumeTemplate::CreateStandardFiles(); !written)
        tLog->writeStringToLog("3D Templates not set. " + QString::fromStdString(written.error().text));

    Item2DCollection = modules::MakeItems2D(*this);
    Item3DCollection = modules::MakeItems3D(*this);
    Control3DCollection = std::make_unique<TControl3DCollection>(*this);
    // Needs all three collections: two are passed by reference, and the host hands out all of them
    // through Items3D, Items2D and Controls.
    modules::Register(*this, *Item3DCollection, *Control3DCollection);
    Control3DCollection->AddStandardControls();

    auto* const centre = new QWidget;
    auto* const row = new QHBoxLayout(centre);
    row->setSpacing(0);
    row->setContentsMargins(0, 0, 0, 0);
    MainTabWidget = new TMainTabWidget(*this);
    row->addWidget(MainTabWidget);
    m_viewArea = new QWidget;
    m_viewArea->setObjectName("viewArea");
    // Lets eventFilter see the area's resizing and pass it on to the layout manager.
    m_viewArea->installEventFilter(this);
    row->addWidget(m_viewArea, 1);
    m_warning = new WarningBar(m_viewArea);
    setCentralWidget(centre);
    connect(MainTabWidget, &TMainTabWidget::layoutChanged, this, [this](TLayoutType type) {
        // Stored before the switch, while the cross-section window of the old layout can still be
        // found.
        LayoutManager->StoreCrossSectionParams(LayoutManager->FindPresenterWindow(TImageType::CrossSection, true));
        LayoutManager->SetLayoutType(type, true, false);
    });

    UpperToolbar = new TUpperToolbar(*this);
    addToolBar(Qt::TopToolBarArea, UpperToolbar);
    AddContrastKeys(*this);
    m_undo.Changed = [this] { ShowUndo(); };

    // Parts find collections, tabs and toolbar ready, but Volume, Engine and LayoutManager are
    // still null. The two lines below depend on what the parts have added: without tabs the page
    // host is hidden, and without a Project there is no saving.
    for (const PlannerPart& part : PlannerParts()) part(*this);
    MainTabWidget->setVisible(MainTabWidget->HasTabs());
    UpperToolbar->EnableButton(TUpperToolbar::tr("Save"), Project != nullptr);
}

TMainForm::~TMainForm() {
    // The active tool is put down first, while the views and plan objects it may work with still
    // exist.
    Tools.SetTool(TActiveTool::None);
    // ShowForTheFirstTime reads this back for the next window. In CD mode nothing is written.
    if (!IsCDMode()) WriteByteArraySetting("MainForm", "Geometry", saveGeometry());
    if (Cad) Cad->EnterStep(_NOT_DEFINED_TYPE);
    // Pages and toolbars may still ask for the plan, tools for their views, and views for the window.
    delete MainTabWidget;
    // The undo list is a member and outlives this body, so it must not call ShowUndo once the
    // toolbar is gone.
    m_undo.Changed = nullptr;
    Cad.reset();
    Project.reset();
    Tools.SetCursorWidget(nullptr);
    Tools.SetMeasurementsWidget(nullptr);
    Tools.SetPickWidget(nullptr);
    Item2DCollection.reset();
    Item3DCollection.reset();
    Control3DCollection.reset();
    LayoutManager.reset();
    // Deleting a child widget takes it off its parent's list, so QMainWindow's destructor doesn't
    // delete it a second time.
    delete UpperToolbar;
    // Before the volume, because the engine was built on a reference to it.
    m_engine.reset();
    m_volume.reset();
    tLog->writeStringToLog("DESTRUCTOR Program END");
}

// Start.

Status TMainForm::LoadRawData(VolumeSource source) {
    auto volume = TRawData::Create(std::move(source), VolumeSettings::Read());
    // Leaves without touching the members, so a failed load sets neither volume nor engine.
    if (!volume) return tl::unexpected(volume.error());
    m_volume = std::move(*volume);
    m_engine = std::make_unique<T3DEngine>(*m_volume, GpuSettings::Read());
    return {};
}

void TMainForm::ShowForTheFirstTime() {
    tLog->writeStringToLog("ShowForTheFirstTime->Begin");
    // The size to which a maximized window returns when nothing was stored.
    resize(1366, 768);
    const QByteArray geometry = ReadByteArraySetting("MainForm", "Geometry", {});
    // Maximized at the first start, and also when the stored geometry can't be restored.
    if (geometry.isEmpty() || !restoreGeometry(geometry)) setWindowState(Qt::WindowMaximized);
    show();
    // Needs the volume, so LoadRawData must have succeeded before.
    InitLayout();
    OnChangeItemCount();
    LayoutManager->Get3DWindow()->MainWidget()->setFocus();
    tLog->writeStringToLog("ShowForTheFirstTime->End");
}

bool TMainForm::InitLayout() {
    LayoutManager = std::make_unique<TLayoutManager>(*this);
    LayoutManager->Init(m_viewArea, m_volume.get());
    Control3DCollection->EnableCursorCross();
    // Without images, the tabs are cut down and the buttons for layout, contrast and ruler
    // disappear. Buttons are found by their translated names, and one that isn't there is skipped.
    if (!m_volume->HasImages()) {
        MainTabWidget->KeepTabsWithoutImages();
        for (const QString& name : {TUpperToolbar::tr("Layout"), TUpperToolbar::tr("W/L"), TUpperToolbar::tr("Ruler")})
            if (TButton* const button = UpperToolbar->Button(name)) button->hide();
    }
    LayoutManager->SetLayoutType(LayoutManager->GetDefaultLayoutType());
    return true;
}

void TMainForm::parseAllDicomData(const QString& text, bool fromProject) {
    PatientText patient = PatientText::Parse(text);
    // A project without a name falls back on the one the browser passed in its extra information,
    // or stays empty if there is none.
    if (fromProject && patient.PatientName.trimmed().isEmpty())
        patient.PatientName = Services.Extra.patientName.value_or(QString()).trimmed();
    TRawData& volume = *m_volume;
    volume.PatientName = patient.PatientName;
    volume.PatientId = patient.PatientId;
    volume.PatientDob = patient.BirthDate;
    volume.StudyName = patient.StudyId;
    volume.StudyDate = patient.StudyDate;
    volume.InstitutionName = patient.InstitutionName;
    volume.RefPhysician = patient.ReferringPhysician;
    // The volume takes the fields from either source, but the window's own copies belong to the
    // browser. A project can only fill in a name that is still blank: if the browser gave one, the
    // project's name changes the volume and not the title.
    if (!fromProject) {
        StudyUid = patient.StudyInstanceUid;
        DicomPatientName = patient.PatientName;
        DicomBirthDate = patient.BirthDate;
        DicomReferringPhysician = patient.ReferringPhysician;
        DicomStudyDate = patient.StudyDate;
    } else if (DicomPatientName.trimmed().isEmpty() && !patient.PatientName.trimmed().isEmpty()) {
        DicomPatientName = patient.PatientName;
    }
    BoneDensityShown = !volume.IsPrimeDataset();
    UpdateProjectInfo();
}

void TMainForm::SetProject(const QString& folder, const QString& name) {
    m_projectFolder = folder;
    m_projectName = name;
    UpdateProjectInfo();
}

void TMainForm::UpdateProjectInfo() {
    const QString patient = ReadableName(DicomPatientName);
    UpperToolbar->setPatientName(patient);
    QStringList title{patient, m_projectName};
    // Empty parts go first, so that no separator is left hanging: "A" and "plan1" give "A -
    // plan1", and "A" alone gives "A".
    title.removeAll(QString());
    setWindowTitle(title.isEmpty() ? tr("Planning") : title.join(" - "));
}

// End.

bool TMainForm::IsModified() const {
    // The volume is tested because it is null until LoadRawData; the collections exist from the
    // constructor on.
    return Item3DCollection->IsModified() || Item2DCollection->IsModified() || (m_volume && m_volume->IsModified());
}

void TMainForm::closeEvent(QCloseEvent* event) {
    // Comes before the question about saving, so that a refusal here leaves everything as it was.
    if (Cad && !Cad->MayLeave()) return event->ignore();
    // What another program had decoded is in its folder.
    const bool isConversion =
        Services.Extra.task == PlannerTask::Decoding && Services.SaveMode == EProjectSaveMode::CommandLine;
    if (!isConversion && Project && Project->ShouldProjectBeSaved()) {
        const int answer = xError::AskQuestion(
            tr("Do you want to save the changes into Project file?"), tr("Save Project"),
            QList<xError::QuestionOption>{{tr("Yes"), {}}, {tr("No"), {}}, {tr("Cancel"), "TB_04_a"}}, this);
        // A plan that couldn't be saved stays open.
        if ((answer != 0 && answer != 1) || (answer == 0 && !SaveProjectFile())) {
            event->ignore();
            return;
        }
    }
    event->accept();
    const bool fromBrowser =
        Services.SaveMode == EProjectSaveMode::Ordinary || Services.SaveMode == EProjectSaveMode::ZazadazOrder;
    // The browser may have been deleted meanwhile, in which case the QPointer is null. It is shown
    // before closed() is emitted, which runs the browser's close callback.
    if (Services.Browser && fromBrowser) Services.Browser->show();
    emit closed();
}

// Accepting ends the key's way here, so it doesn't go on to a parent widget.
void TMainForm::keyPressEvent(QKeyEvent* event) {
    event->accept();  // views and tools have had it
}

bool TMainForm::eventFilter(QObject* watched, QEvent* event) {
    // The area is also resized while the window is first shown, before InitLayout has made the
    // layout manager, hence the test for null. The event itself still goes on to the area.
    if (watched == m_viewArea && event->type() == QEvent::Resize && LayoutManager) LayoutManager->ResizeEvent();
    return QMainWindow::eventFilter(watched, event);
}
