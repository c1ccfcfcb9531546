// What VexelOpen brings to the screen: studies and projects in the planner, files in other programs.

#include <QDesktopServices>
#include <QDir>
#include <QPointer>
#include <QUrl>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/edit/doctors.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/list/SignalHandlers.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/TSliceManager.h"
#include "VexelOpen/study/TSubseriesDialog.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/privacy.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/TProgressSplash.h"
#include "foundation/widgets/xError.h"
#include "platform/fileManager.h"

namespace {
// Connects the patient list's signals to the window's methods and brings what is chosen to the
// screen. openStudy settles on a project or a scan and passes it on; openProject, openSeries and
// openFile fill a LoadRequest, and LoadFiles runs the loader on it under a progress window. While
// it works, the loader can put its questions through the functions set in AnswerLoader. Projects
// that are only in the cloud are downloaded instead of opened, and files other than "stl" go to
// the system's own programs.
QList<TSeries> ScansOf(const TDatabase& database, const QString& studyId) {
    QList<TSeries> scans;
    for (const TSeries& series : database.loadSeriesData(studyId, "*"))
        if (series.isScan()) scans << series;
    return scans;
}
}  // namespace

// Meant to run once, when m_list exists: a second call would connect each signal again, and one
// click would then be served twice.
void VexelOpen::initializePatientList() {
    // Queued: a dialog must not open inside QML's own event.
    const auto serve = [this](const auto* sender, auto signal, auto slot) {
        connect(sender, signal, this, slot, Qt::QueuedConnection);
    };
    // The fallback opens the folder that contains the path, not the path itself, so that a file
    // isn't started by its own program.
    const auto reveal = [](const QString& path) {
        if (!platform::RevealInFileManager(path))
            QDesktopServices::openUrl(QUrl::fromLocalFile(QFileInfo(path).path()));
    };
    // A pointer, because the [=] lambdas below outlive this function: they copy the address,
    // whereas a reference captured that way would copy the database object.
    const QVPatientsProjectDatabase* const database = &m_list->database();

    const StudySignalHandler* const studies = &m_list->studies();
    serve(studies, &StudySignalHandler::openStudy, &VexelOpen::openStudy);
    serve(studies, &StudySignalHandler::deleteStudies, &VexelOpen::deleteSelectedPatients);
    serve(studies, &StudySignalHandler::exportStudiesZip, &VexelOpen::exportPatientsZip);
    serve(studies, &StudySignalHandler::copyStudyToFolder, &VexelOpen::copyStudyToFolder);
    serve(studies, &StudySignalHandler::burnStudyToCd, &VexelOpen::burnStudyToCd);
    serve(studies, &StudySignalHandler::addObject, &VexelOpen::addObject);
    serve(studies, &StudySignalHandler::importPatient, [this](const QString& what) { importMenuPressed(what); });
    // addPatient serves two signals: here with an empty argument, below with what the signal
    // carries.
    serve(studies, &StudySignalHandler::addPatient, [this] { addPatient({}); });
    serve(studies, &StudySignalHandler::addStudyToDoctor, &VexelOpen::addPatient);
    ServeDoctors(*m_list, m_database, this);
    serve(studies, &StudySignalHandler::editStudy, &VexelOpen::editStudy);
    serve(studies, &StudySignalHandler::locateStudy,
          [=](const QString& study) { reveal(database->studyFolder(study)); });

    connect(m_list->manager().sortFilterModel(), &SortFilterModel::selectionWarningRequested, this,
            [this](int, int most) {
                xError::ShowError(tr("It's not possible to select more than %1 patients at a time.").arg(most),
                                  tr("Multiple Selection"), false, this);
            });

    const ProjectSignalHandler* const projects = &m_list->projects();
    serve(projects, &ProjectSignalHandler::openProject, &VexelOpen::openProject);
    serve(projects, &ProjectSignalHandler::deleteProject, &VexelOpen::deleteProjectPressed);
    serve(projects, &ProjectSignalHandler::exportProject, &VexelOpen::exportZIP);
    // Looked up only when the queued signal is served. The project may be gone by then, and
    // nothing happens in that case.
    serve(projects, &ProjectSignalHandler::locateProjectFolder, [=](const QString& study, const QString& name) {
        if (const auto* const project = database->getProjectByName(study, name))
            reveal(project->projectDir() + project->filename());
    });

    const SeriesSignalHandler* const series = &m_list->series();
    serve(series, &SeriesSignalHandler::openSeries, &VexelOpen::openSeries);
    serve(series, &SeriesSignalHandler::deleteSeries, &VexelOpen::deleteSerPressed);
    // The images of a series lie in a folder named after its id inside the study's folder;
    // openSeries builds the same path.
    serve(series, &SeriesSignalHandler::locateSeries,
          [=](const QString& study, const QString& id) { reveal(database->studyFolder(study) + '/' + id); });

    const FileSignalHandler* const files = &m_list->files();
    serve(files, &FileSignalHandler::openFile, &VexelOpen::openFile);
    serve(files, &FileSignalHandler::deleteFile, &VexelOpen::deleteFilePressed);
    serve(files, &FileSignalHandler::locateFile, [=](const QString& study, const QString& name) {
        if (const FileItemModel* const file = database->getFileByName(study, name)) reveal(file->filepath());
    });
}

// Like the connections above, these are to be made once: with imageSaved connected twice, each
// picture would be imported twice.
void VexelOpen::AnswerLoader() {
    // A dialog closed without acceptance gives -1 in place of a selected series.
    m_loader.questions.chooseSeries = [this](const std::vector<TSliceManager>& series) {
        TSubseriesDialog dialog(this);
        dialog.UpdateSeries(series);
        dialog.selectFirstRow();
        return dialog.ShowModal() == QDialog::Accepted ? dialog.SelectedSerie() : -1;
    };
    m_loader.questions.acceptWarnings = [this](const QStringList& warnings) {
        return xError::ShowError(warnings.join("\n\n"), {}, true, this) == 0;
    };
    // The flag tells how the project was saved, not which numbering is used locally.
    m_loader.questions.convertToothNumbers = [this](bool usNumbers) {
        const QString saved = usNumbers ? tr("This project was saved with US/Universal tooth numbering system.")
                                        : tr("This project was saved with ISO tooth numbering system.");
        const QString question = tr("Do you want to convert to local tooth numbering system?");
        return xError::ShowError(saved + '\n' + question, tr("Warning"), true, this, true) == 0;
    };
    connect(&m_loader, &TLoader::imageSaved, this, [this](const QString& study, const QString& file) {
        Succeeded(StudiesUtil::importBMP(m_database, file, study), tr("Import"), frmmainform);
    });
    // No study id is taken from the signal, so the study selected at that moment is the one
    // refreshed.
    connect(&m_loader, &TLoader::updateProjectsTable, this,
            [this] { m_list->updateStudy(m_list->manager().selectedStudyId()); });
}

bool VexelOpen::LoadFiles(const LoadRequest& request) {
    // Done before the loader starts, so that a report written during the load already has the
    // names and the id hidden. An unknown study simply has nothing to hide.
    if (const StudyModel* const study = m_list->database().getStudyById(request.studyId))
        for (const QString& words : {study->study().patient_name, study->patientName(), study->patientId()})
            HideInReports(words);
    // Set only around the load and cleared below on success and failure alike, so that a later
    // crash isn't put down to this project.
    if (!request.projectFile.isEmpty()) CrashHandler::setCurrentProject(request.projectFile, PlanOnly);
    TProgressSplash progress(tr("Opening study"), this);
    progress.SetCancelEnabled(true);
    // Called while m_loader.LoadFiles below is still running. The outcome of an aborted load still
    // comes back through `run`.
    progress.SetCancelCallback([this] { m_loader.abortLoading(); });
    // The dialog is the context object, so the connection ends with it. Otherwise the next load
    // would call a lambda that refers to a destroyed dialog.
    connect(&m_loader, &TLoader::updateProgress, &progress,
            [&](const QString&, double percent) { progress.setValue(static_cast<int>(percent)); });
    progress.setValue(0);
    const Status run = m_loader.LoadFiles(request, this);
    // Closed before Succeeded, so that no progress window is left when the result is dealt with.
    progress.close();
    CrashHandler::clearCurrentProject();
    return Succeeded(run, tr("Opening study"), this);
}

void VexelOpen::openStudy(const QString& studyId) {
    const StudyModel* const study = m_list->database().getStudyById(studyId);
    if (!study) return;
    // A project has precedence over images: the first one is opened and the scans aren't looked
    // at.
    if (!study->projects().empty()) return openProject(studyId, study->projects().front()->name());
    const QList<TSeries> series = ScansOf(m_database, studyId);
    // Counts are text, and toInt() makes 0 of what isn't a number: "120", "" and "300" compare as
    // 120, 0 and 300, so the third wins. Among equals the first is taken, and without scans the
    // result is end() and nothing opens.
    const auto largest = std::max_element(series.begin(), series.end(), [](const TSeries& a, const TSeries& b) {
        return a.imagesCount.toInt() < b.imagesCount.toInt();
    });
    if (largest != series.end()) openSeries(studyId, largest->seriesId);
}

void VexelOpen::openSeries(const QString& studyId, const QString& seriesId) {
    if (!Succeeded(m_database.checkImages(studyId), tr("Opening study"), this)) return;
    const QString folder = m_list->database().studyFolder(studyId) + '/';
    // projectFile stays empty, so LoadFiles names no current project to the crash handler.
    LoadRequest request;
    request.studyId = studyId;
    request.seriesId = seriesId;
    request.files = m_database.loadImageData(studyId, seriesId, folder + seriesId + '/');
    request.projectFolder = folder + "Projects/";
    LoadFiles(request);
}

void VexelOpen::openProject(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = m_list->database().getProjectByName(studyId, projectName);
    if (!project) return;
    // Nothing is opened in this call: the download is requested and the method returns.
    if (!project->project().isHere) {
        if (m_cloud) m_cloud->download(studyId, projectName);
        return;
    }
    LoadRequest request;
    // Without a cloud entry this check can't make the project read-only.
    if (project->project().cloud && !project->project().cloud->editable) {
        xError::ShowError(tr("Project is read-only and changes cannot be uploaded."), tr("Project is read-only"), false,
                          this);
        request.readOnly = true;
    }
    const ssc::PrescriptionOrder& order = project->order();
    // The order's projectName is compared with the study's id, not with the name of the project
    // being opened.
    const bool isOrdered = order.id && order.projectName == studyId;
    if (isOrdered && !order.allowsUserEditing) {
        xError::ShowError(tr("You can\u2019t edit this project while an order is active. Ask your operator to allow "
                             "editing. The project will be opened in read only mode!"),
                          tr("Project is read-only"), false, this);
        request.readOnly = true;
    }
    // An order that may be edited changes the way of saving. If either check above made the
    // project read-only, the mode keeps its default.
    if (isOrdered && !request.readOnly) {
        request.mode = EProjectSaveMode::ZazadazOrder;
        request.extra.cloudId = studyId;
    }
    request.studyId = studyId;
    request.projectFolder = project->projectDir();
    // Joined without a slash, so projectDir() has to end with one.
    request.projectFile = project->projectDir() + project->name();
    // A project saved without its voxels takes them from the images again.
    const QList<TSeries> series = ScansOf(m_database, studyId);
    // With several scans it isn't clear which one belongs to the project, so seriesId and files
    // stay empty, just as they do without any scan.
    if (series.size() == 1) {
        request.seriesId = series[0].seriesId;
        request.files = m_database.loadImageData(
            studyId, request.seriesId, m_list->database().studyFolder(studyId) + '/' + request.seriesId + '/');
    }
    if (LoadFiles(request)) m_list->ensureProjectVisibility(studyId, projectName);
}

void VexelOpen::openFile(const QString& studyId, const QString& fileName) {
    const FileItemModel* const file = m_list->database().getFileByName(studyId, fileName);
    if (!file) return;
    if (file->type() != "stl") {
        QDesktopServices::openUrl(QUrl::fromLocalFile(file->filepath()));
        return;
    }
    LoadRequest request;
    // For this kind the path goes into cadProjectFile, while projectFile stays empty.
    request.kind = LoadRequest::Kind::CadFile;
    request.studyId = studyId;
    request.cadProjectFile = file->filepath();
    request.projectFolder = m_list->database().studyFolder(studyId) + "/Projects/";
    LoadFiles(request);
}
