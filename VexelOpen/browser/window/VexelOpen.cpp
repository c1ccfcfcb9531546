/*
 * Runs the browser window: its construction, its end, and the way from a chosen import to the
 * patient in the list. A choice in the toolbar's menu arrives in importMenuPressed as a string,
 * which either starts a special import or becomes an ImportRequest for Import. Imports made here
 * end in ShowStudy, so that the user sees what was added. m_importTarget ties the shared menu to
 * one patient while addObject has it open, and m_cloud stays null when there is no client, so it
 * is checked before use.
 */
#include "VexelOpen/browser/window/VexelOpen.h"

#include <QCloseEvent>
#include <QCoreApplication>
#include <QDir>
#include <QFileDialog>
#include <QMenu>
#include <QScreen>
#include <QSettings>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/edit/editStudy.h"
#include "VexelOpen/browser/import/ImportRun.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/window/TVexelOpenToolbar.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/ScannerFolders.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/paths/Paths.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/StyleSheet.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TButton.h"
#include "foundation/widgets/xColorScheme.h"
#include "foundation/widgets/xError.h"

namespace {

constexpr char geometryKey[] = "MainForm/Geometry";

// Each call opens the file anew. The temporary object writes its changes when it is destroyed, at
// the end of the caller's statement.
QSettings WindowSettings() {
    return {HOMEDIR + "VexelOpen.ini", QSettings::IniFormat};
}

/// The project that was saved last, also when the program stopped right then.
QString NewestProject(const QString& folder) {
    (void)FileSwitch::RecoverAll(folder.toStdString());
    // QDir::Time puts the newest file first. An empty folder gives an empty name, which can't
    // equal the project that checkProjectAutoSave looks for, as that one was checked not to be
    // empty.
    const QStringList summaries = QDir(folder).entryList({"*.mobile", "*.mobile.json"}, QDir::Files, QDir::Time);
    return summaries.isEmpty() ? QString() : xProjectFileUtil::GetProjectName(summaries.first());
}

}  // namespace

// Members are built in the order of their declaration in the class, not of this list. m_loader
// takes the address of the list's transfers, so m_list must stay declared before it.
VexelOpen::VexelOpen(TDatabase& database, PlannerSource planner, ssc::Client* client, QWidget* parent)
    : QMainWindow(parent),
      m_database(database),
      m_toolbar(new TVexelOpenToolbar(this)),
      m_list(new PatientList(database, this)),
      m_loader(std::move(planner), database, {client, nullptr, &m_list->transfers()}) {
    setObjectName("VexelOpen");
    setWindowTitle(ReadStringSetting("CompanyInfo", "Title", "Quvero"));
    const auto applyTheme = [this] { setFileStylesheet("global_opener_stylesheet.txt", this); };
    applyTheme();
    connect(xThemeManager::Instance(), &xThemeManager::ThemeChanged, this, applyTheme);

    addToolBar(Qt::TopToolBarArea, m_toolbar);
    m_toolbar->setAllowedAreas(Qt::TopToolBarArea);
    m_toolbar->setFixedHeight(adjustHeight(68));
    // QMenu::triggered of the top menu also tells of choices in its submenus, so one connection is
    // enough. m_importTarget is read at the moment of the choice: it is a study's id while
    // addObject has the menu open, and empty when the menu was opened by the toolbar's button.
    connect(m_toolbar->importMenu(), &QMenu::triggered, this,
            [this](const QAction* action) { importMenuPressed(action->data().toString(), m_importTarget); });
    m_toolbar->importButton()->setDisabled((database.modeWord() & 1) != 0);
    connect(m_toolbar->settingsButton(), &TButton::clicked, this, &VexelOpen::showSettings);
    setCentralWidget(m_list);
    initializePatientList();
    AnswerLoader();
    // The cloud is given the list and the loader, so it comes after both. Without a client
    // ServeCloud isn't called and the account button stays hidden.
    if (client) {
        m_cloud = new BrowserCloud(*client, database, *m_list, m_loader, this);
        ServeCloud();
    }

    setMinimumSize(1024, 640);
    // The whole free area of the screen is the fallback. A stored geometry replaces it; if there
    // is none, or it can't be restored, the window is maximized.
    setGeometry(screen()->availableGeometry());
    const QByteArray geometry = WindowSettings().value(geometryKey).toByteArray();
    if (geometry.isEmpty() || !restoreGeometry(geometry)) setWindowState(windowState() | Qt::WindowMaximized);
}

VexelOpen::~VexelOpen() {
    WindowSettings().setValue(geometryKey, saveGeometry());
}

void VexelOpen::closeEvent(QCloseEvent* event) {
    // While something is loading, the wish to close only stops the loading. The window stays, and
    // the user has to close it again.
    if (m_loader.isBusy()) {
        m_loader.abortLoading();
        event->ignore();
        return;
    }
    // The user is asked before the backup is made, so a "no" leaves everything as it was.
    if (m_cloud &&
        !m_cloud->mayEnd(tr("Downloads/Uploads are currently in progress. Are you sure you want to exit?"))) {
        event->ignore();
        return;
    }
    (void)m_database.backupDBFiles(BackupRegular);
    event->accept();
    // The browser is hidden while the planner is there, so "the last window" can't decide.
    QCoreApplication::exit(m_restarts ? restartCode : 0);
}

// The planner is chosen only when the browser is hidden and a planner exists. Only the minimized
// bit is cleared, so a maximized window comes back maximized.
void VexelOpen::showToUser() {
    QWidget* const window = isVisible() || !frmmainform ? this : frmmainform.data();
    window->setWindowState(window->windowState() & ~Qt::WindowMinimized);
    window->show();
    window->raise();
    window->activateWindow();
}

void VexelOpen::checkProjectAutoSave() {
    const QString study = ReadStringSetting("Autosave", "StudyID", {});
    const QString project = ReadStringSetting("Autosave", "ProjectName", {});
    if (study.isEmpty() || project.isEmpty()) return;
    // The note is erased before anything is checked or asked, so it leads to one question at most.
    // If opening the project stops the program again, the next start isn't caught by the same
    // note.
    WriteStringSetting("Autosave", "ProjectName", {});
    WriteStringSetting("Autosave", "StudyID", {});
    // The program may have stopped between a save and the word of it.
    if (NewestProject(m_list->database().studyFolder(study) + "/Projects") != project) return;
    ShowStudy(study);
    const int chosen = xError::AskQuestion(
        tr("Auto-Saved project detected: %1. This was most likely caused by a software crash.\nYou can use "
           "the Auto-Saved project to recover your work!")
            .arg(project),
        tr("Auto-Saved project"), {tr("Open it"), tr("Later")}, this);
    // 0 is the first of the two answers, "Open it". Any other result leaves the project alone,
    // with its patient chosen in the list.
    if (chosen == 0) openProject(study, project);
}

/// What the user has just added must not hide behind a search.
void VexelOpen::ShowStudy(const QString& studyId) {
    m_list->beginTransientStudyPin(studyId);
    m_list->reloadAndSelectStudy(studyId);
}

// Entries with a task of their own return early. What is left are the image imports:
// "import_file", "import_zip", "import_directory" and "import_directory_axial". An unknown text
// would also get there and be treated like "import_file", so a new action needs its branch above
// ChooseImages.
bool VexelOpen::importMenuPressed(const QString& what, const QString& targetStudy) {
    if (what.startsWith("import_object:")) return importObject(what.section(':', 1), targetStudy);
    if (what == "import_pictures")
        return AddFiles(targetStudy, "SavedImages", tr("Image Files (*.png *.jpg *.jpeg *.bmp)"));
    if (what == "import_documents")
        return AddFiles(targetStudy, "Documents", tr("PDF documents (*.pdf);;ZIP files (*.zip)"));
    if (what == "import_scanner") return importFromScanner(targetStudy);
    if (what == "import_itero" || what == "import_3shape") return importFromPortal(what, targetStudy);
    if (what == "create_cad") return createProject(LoadRequest::Kind::CadProject, targetStudy);
    if (what == "create_decoding") return createProject(LoadRequest::Kind::DecodingProject, targetStudy);
    if (what == "create_try_in") return createProject(LoadRequest::Kind::TryInGuide, targetStudy);
    // From "double_scan:import_directory:Lower jaw" section 2 gives the jaw "Lower jaw" and
    // section 1 the way "import_directory". The jaw is passed first.
    if (what.startsWith("double_scan:"))
        return importDoubleScan(what.section(':', 2), what.section(':', 1, 1), targetStudy);
    const QStringList sources = ChooseImages(what);
    if (sources.isEmpty()) return false;
    ImportRequest request;
    request.sources = sources;
    request.targetStudy = targetStudy;
    request.onlyAxial = what == "import_directory_axial";
    return Import(request);
}

QStringList VexelOpen::ChooseImages(const QString& what) {
    const QString last = ReadStringSetting("Import", "ImportFile", QDir::homePath());
    QStringList sources;
    // The prefix covers "import_directory_axial" too; the restriction to axial images is added
    // later, in the request.
    if (what.startsWith("import_directory"))
        sources << QFileDialog::getExistingDirectory(this, tr("Open Directory"), last);
    else if (what == "import_zip")
        sources << QFileDialog::getOpenFileName(this, tr("Open ZIP"), last, tr("Zip Files (*.zip)"));
    else
        sources << QFileDialog::getOpenFileNames(this, tr("Open Dicom file"), last, tr("All files (*)"));
    // A cancelled folder or ZIP dialog returns an empty text, which was put into the list. Without
    // this line a cancelled choice would look like a source.
    sources.removeAll({});
    // The parent is stored in each case: "/a/b/x.dcm" gives "/a/b", but the folder "/a/b" gives
    // "/a", so that the next dialog shows it among its neighbours.
    if (!sources.isEmpty()) WriteStringSetting("Import", "ImportFile", QFileInfo(sources.front()).path());
    return sources;
}

bool VexelOpen::importSources(const QStringList& sources, const QString& targetStudy) {
    ImportRequest request;
    request.sources = sources;
    request.targetStudy = targetStudy;
    return Import(request);
}

bool VexelOpen::Import(const ImportRequest& request) {
    checkFreeDiskSpaceInGB();
    const std::optional<ImportReport> report = RunImport(m_database, request, this);
    if (!report) return false;
    // The study that the report names comes first, then the one the user aimed at, then the first
    // of those imported. value(0) gives an empty id for an empty list, where first() would not be
    // allowed.
    ShowStudy(!report->studyId.isEmpty()       ? report->studyId
              : !request.targetStudy.isEmpty() ? request.targetStudy
                                               : report->studies.value(0));
    return true;
}

void VexelOpen::importScannerFolder(const QString& scanner, const QString& folder) {
    QString series;
    // The work gets `series` by reference, and only the last branch fills it. That branch also
    // takes each name other than "norvikd" and "medit".
    const Result<QString> study = RunWithProgress(tr("Importing"), [&](Job& job) {
        if (scanner == "norvikd") return ScannerFolders::norvikdImport(m_database, folder, job);
        if (scanner == "medit") return ScannerFolders::meditImport(m_database, folder, job);
        return ScannerFolders::velmoraImport(m_database, folder, series, job);
    });
    if (!Succeeded(study, tr("Import"), this)) return;
    ShowStudy(*study);
    if (!series.isEmpty()) openSeries(*study, series);
}

// The toolbar's button and this method share one menu. The target must be set before exec(),
// because the choice is handled while exec() still runs. importMenuPressed holds a reference to
// m_importTarget, so it may be cleared only afterwards. The second OfferObjects hides the
// patient's entries again and removes the ticks, also when nothing was chosen.
void VexelOpen::addObject(const QString& studyId) {
    m_importTarget = studyId;
    m_toolbar->OfferObjects(true, [&](const QString& what) { return IsThere(what, studyId); });
    m_toolbar->importMenu()->exec(QCursor::pos());
    m_toolbar->OfferObjects(false);
    m_importTarget.clear();
}

void VexelOpen::addPatient(const QString& doctorId) {
    const Result<QString> added = StudiesUtil::addPatient(m_database, this, doctorId);
    // An empty id without an error means that there is no new patient to show.
    if (Succeeded(added, tr("Add patient"), this) && !added->isEmpty()) ShowStudy(*added);
}

void VexelOpen::editStudy(const QString& studyId) {
    const StudyModel* const study = m_list->database().getStudyById(studyId);
    // A study counts as shared when it is in the cloud but belongs to somebody else. An id that
    // isn't in the list gives false.
    const bool isShared = study && study->isInCloud() && !study->cloud().mine;
    const Result<bool> edited = StudiesUtil::editStudy(m_database, studyId, isShared, this);
    // The list is read again after a failure too. Only a success that changed nothing skips it;
    // the order of the test also keeps `*edited` from being read after an error.
    if (!Succeeded(edited, tr("Edit Study"), this) || *edited) m_list->reloadAndSelectStudy(studyId);
    if (edited.value_or(false) && study && study->isInCloud() && !isShared && m_cloud) m_cloud->sendPatient(studyId);
}
