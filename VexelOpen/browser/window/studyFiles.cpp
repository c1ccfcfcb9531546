// What VexelOpen adds to one patient besides images and projects.

#include <QFileDialog>
#include <QRegularExpression>
#include <QTemporaryDir>

#include "VexelOpen/browser/import/ImportObjects.h"
#include "VexelOpen/browser/import/ScannerProgram.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/import/StudyFiles.h"
#include "VexelOpen/study/importDir.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

bool VexelOpen::AddFiles(const QString& targetStudy, const QString& folder, const QString& filter) {
    const QStringList files = QFileDialog::getOpenFileNames(
        this, tr("Select filename"), ReadStringSetting("MainSettings", "AddObjectPath", {}), filter);
    if (files.isEmpty()) return false;
    WriteStringSetting("MainSettings", "AddObjectPath", files.back());
    checkFreeDiskSpaceInGB();
    const Status added = RunWithProgress(
        tr("Importing"), [&](Job& job) { return AddStudyFiles(m_database, targetStudy, folder, files, job); });
    if (!Succeeded(added, tr("Import"), this)) return false;
    ShowStudy(targetStudy);
    return true;
}

bool VexelOpen::IsThere(const QString& what, const QString& study) {
    const QString kind = what.section(':', -1);
    if (kind.isEmpty()) return false;
    if (what.startsWith("import_object:")) return !FindByKind(kind, ProjectsOf(study)).isEmpty();
    return what.startsWith("double_scan:") && !SeriesOf(kind, study).isEmpty();
}

QString VexelOpen::ProjectsOf(const QString& study) const {
    return m_database.folder() + "/Storage/" + study + "/Projects";
}

QStringList VexelOpen::SeriesOf(const QString& description, const QString& study) {
    QStringList found;
    for (const TSeries& series : m_database.loadSeriesData(study, "*"))
        if (series.description == description) found << series.seriesId;
    return found;
}

bool VexelOpen::importObject(QString kind, const QString& targetStudy) {
    const QString title = tr("Import 3D object");
    if (kind.isEmpty()) kind = GetInputText(this, title, tr("Insert STL type")).trimmed();
    kind.remove(QRegularExpression("[\\[\\]/\\\\:*?\"<>|]"));
    if (kind.isEmpty()) return false;
    // A patient may have several faces, but seldom means to have two scans of one jaw.
    QStringList replaced;
    if (kind != "Face Scan") replaced = FindByKind(kind, ProjectsOf(targetStudy));
    if (!replaced.isEmpty()) {
        const int chosen = xError::AskQuestion(tr("STL type of this type already exists. Replace existing file?"),
                                               tr("Warning"), {tr("Yes"), tr("No"), tr("Cancel")}, this, true);
        if (chosen != 0 && chosen != 1) return false;
        if (chosen == 1) replaced.clear();
    }
    const QStringList files =
        QFileDialog::getOpenFileNames(this, title, ReadStringSetting("Import", "ImportFile", QDir::homePath()),
                                      tr("3D Files") + " (*.stl *.ply *.obj *.off *.x3d)");
    if (files.isEmpty()) return false;
    WriteStringSetting("Import", "ImportFile", QFileInfo(files.front()).path());
    const QTemporaryDir named;
    const Result<QStringList> copies = NameByKind(files, kind, named.path());
    if (!Succeeded(copies, title, this) || !importSources(*copies, targetStudy)) return false;
    QSet<QString> names;
    for (const QString& copy : *copies) names << QFileInfo(copy).fileName();
    // The old one goes only once the new one is there.
    for (const QString& old : replaced)
        if (!names.contains(QFileInfo(old).fileName()) &&
            !Succeeded(StudiesUtil::deleteMesh(m_database, old), title, this))
            break;
    if (!replaced.isEmpty()) m_list->updateStudy(targetStudy);
    return true;
}

bool VexelOpen::importDoubleScan(const QString& jaw, const QString& from, const QString& targetStudy) {
    const QStringList replaced = SeriesOf(jaw, targetStudy);
    if (!replaced.isEmpty() &&
        xError::ShowError(tr("This type already exists. Replace existing file?"), tr("Warning"), true, this, true) != 0)
        return false;
    ImportRequest request;
    request.sources = ChooseImages(from);
    request.targetStudy = targetStudy;
    request.scanType = jaw;
    if (request.sources.isEmpty() || !Import(request)) return false;
    // The same images again stay where they are.
    const QList<TSeries> all = m_database.loadSeriesData(targetStudy, "*");
    const bool isNew = std::any_of(all.begin(), all.end(), [&](const TSeries& series) {
        return series.description == jaw && !replaced.contains(series.seriesId);
    });
    if (!isNew) return true;
    for (const QString& series : replaced)
        if (!Succeeded(StudiesUtil::deleteSeries(m_database, targetStudy, series), tr("Import"), this)) break;
    ShowStudy(targetStudy);
    return true;
}

bool VexelOpen::createProject(LoadRequest::Kind kind, const QString& targetStudy) {
    LoadRequest request;
    request.kind = kind;
    request.studyId = targetStudy;
    request.projectFolder = m_list->database().studyFolder(targetStudy) + "/Projects/";
    return LoadFiles(request);
}

bool VexelOpen::importFromScanner(const QString& targetStudy) {
    const bool hasProjects = ReadIntegerSetting("MainSettings", "SCANNER_PROJECT_DIR", 0) != 0;
    const ScannerProtocol protocol = hasProjects ? ScannerProtocol::Project : ScannerProtocol::Named;
    QString program = ReadStringSetting("MainSettings", "SCANNER_EXE", {});
    if (!QFileInfo(program).isFile())
        program = QFileDialog::getOpenFileName(this, tr("Select Scanner Software executable"), {},
#ifdef Q_OS_WIN
                                               tr("Programs (*.exe)"));
#else
                                               tr("Programs") + " (*)");
#endif
    if (program.isEmpty()) return false;
    const QTemporaryDir exchange;
    const Status run = RunWithProgress(
        tr("Waiting for the scanner software"),
        [&](Job& job) { return RunScannerProgram(program, protocol, exchange.path(), targetStudy, job); },
        {.busy = true, .delayed = false});
    // One that fails is asked for anew the next time.
    WriteStringSetting("MainSettings", "SCANNER_EXE", run ? program : QString());
    if (!Succeeded(run, tr("Error"), this) && run.error().kind == Failure::Kind::Cancelled) return false;
    const Result<HandedScans> scans = NameHandedScans(exchange.path(), protocol);
    if (!Succeeded(scans, tr("Import"), this)) return false;
    if (!scans->refused.isEmpty())
        xError::ShowError(
            tr("Wrong filename format (ProjectName-Jawname-ScanType.stl) for file: ") + scans->refused.join(", "),
            tr("Warning"), false, this);
    if (!scans->areProjectsRead) xError::ShowError(tr("Cannot read SOP file"), tr("Scan import error"), false, this);
    return !scans->files.isEmpty() && importSources(scans->files, targetStudy) &&
           Succeeded(AddStudyFiles(m_database, targetStudy, "Projects", scans->projects), tr("Import"), this);
}
