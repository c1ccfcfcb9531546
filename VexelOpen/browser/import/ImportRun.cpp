/*
 * Turns what the user picked into folders, imports them and returns one report for it all. ZIP
 * archives are unpacked and volume files become slice images, both inside a temporary folder that
 * lives until the import returns. A writable database is backed up once, then importDir runs
 * behind a progress window, and name clashes found within that job are put to the user on the
 * application's thread. Afterwards the user decides about images of other patients and about
 * folders of unclear ownership, which may start further runs whose results join the same report.
 */
#include "VexelOpen/browser/import/ImportRun.h"

#include <QCoreApplication>
#include <QFileInfo>
#include <QTemporaryDir>

#include "VexelCAD/io/volumes/VolumeFile.h"
#include "VexelOpen/browser/import/ImportReportDialog.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/VolumeSeries.h"
#include "foundation/archive/TZIPUtil.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/study/ReadableName.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

namespace {

QString tr(const char* text) {
    return QCoreApplication::translate("VexelOpen", text);
}

/// Set while an import runs, so that the next start knows when the program ended within it.
class ImportMark {
public:
    // The 0 is synced to storage at once, so it survives if the program dies before the destructor
    // can write the 1.
    ImportMark() { Write(0); }
    ~ImportMark() { Write(1); }

private:
    static void Write(int finished) {
        WriteIntegerSetting("Custom", "ImportFinished", finished);
        SyncSettings();
    }
};

/// Volumes of other formats give way to folders with images of their slices.
Status MakeSeries(QStringList& sources, const QTemporaryDir& folder, Job& job) {
    int number = 0;
    for (QString& source : sources) {
        // Folders and files that are no volumes stay in the list as they are, and only converted
        // ones use up a number.
        if (!QFileInfo(source).isFile() || !xFileUtils::VolumeFile::IsOne(source)) continue;
        // Unpack puts its folders "0", "1" and so on into the same place, so the prefix keeps the
        // two from colliding.
        const QString target = folder.filePath(QString("volume%1").arg(number++));
        if (!QDir().mkpath(target)) return Fail(Failure::Kind::Io, "There is no place for the images.");
        if (Status written = WriteVolumeSeries(source, target, job); !written) return written;
        source = target;
    }
    return {};
}

/// Archives give way to folders with their content.
bool Unpack(QStringList& sources, const QTemporaryDir& folder) {
    int number = 0;
    for (QString& source : sources) {
        // The suffix is compared in lower case, so "Case.ZIP" is unpacked too.
        if (QFileInfo(source).suffix().toLower() != "zip") continue;
        const QString target = folder.filePath(QString::number(number++));
        if (!QDir().mkpath(target) || TZIPUtil::decompress(source, target, true) != 0) return false;
        source = target;
    }
    return true;
}

ImportRequest::ClashAnswer AskAboutClash(const QString& project, QWidget* parent) {
    using Clash = ImportRequest::Clash;
    // The answer is the position of the button in the list: 0 replaces, 1 goes on to ask for a
    // name, and anything else skips the project.
    const int chosen = xError::AskQuestion(tr("The patient has a project \"%1\" already.").arg(project), tr("Import"),
                                           {tr("Replace it"), tr("Import under another name"), tr("Skip")}, parent);
    if (chosen == 0) return {Clash::Overwrite, {}};
    if (chosen != 1) return {Clash::Skip, {}};
    bool accepted = false;
    // A blank name or the old one is no answer, as the old one would only clash again.
    const auto isName = [&](const QString& name) { return !name.trimmed().isEmpty() && name != project; };
    const QString name =
        GetInputText(parent, tr("Import"), tr("Name of the project"), QLineEdit::Normal, project, &accepted, isName);
    return accepted ? ImportRequest::ClashAnswer{Clash::Rename, name} : ImportRequest::ClashAnswer{};
}

/// Scans don't say whose they are, and a folder may hold several patients.
bool AskWhetherTheirs(const ImportReport::Unsure& unsure, QWidget* parent) {
    constexpr int most = 6;
    QString names = unsure.files.mid(0, most).join('\n');
    // With eight files, six are listed and the last line says "and 2 more".
    if (unsure.files.size() > most) names += '\n' + tr("and %1 more").arg(unsure.files.size() - most);
    const QString question =
        tr("These files lie in another folder than the images of %1:\n%2\n\nDo they belong to this patient?");
    // Both texts go into one call of arg, so a "%2" inside a patient's name isn't taken for a
    // placeholder.
    return xError::ShowError(question.arg(ReadableName(unsure.patientName), names), tr("Import"), true, parent, true) ==
           0;
}

}  // namespace

std::optional<ImportReport> RunImport(TDatabase& database, ImportRequest request, QWidget* parent) {
    // Has to outlive every run below, because the sources point into it once archives or volumes
    // have been replaced.
    const QTemporaryDir unpacked;
    if (!Unpack(request.sources, unpacked)) {
        xError::ShowError(tr("The ZIP archive can't be unpacked."), tr("Import"), false, parent);
        return {};
    }
    if (std::ranges::any_of(request.sources, &xFileUtils::VolumeFile::IsOne)) {
        const Result<QStringList> sources = RunWithProgress(tr("Importing"), [&](Job& job) -> Result<QStringList> {
            // The job changes a copy, so the request keeps its sources unless the whole conversion
            // succeeds.
            QStringList series = request.sources;
            if (Status made = MakeSeries(series, unpacked, job); !made) return tl::unexpected(made.error());
            return series;
        });
        if (!Succeeded(sources, tr("Import"), parent)) return {};
        request.sources = *sources;
    }
    request.onClash = [parent](const QString& project) {
        ImportRequest::ClashAnswer answer;
        // The job's thread waits here until the dialog is answered, which is why the lambda may
        // write to a local by reference. Called on the application's own thread, this would wait
        // for itself forever.
        QMetaObject::invokeMethod(
            qApp, [&] { answer = AskAboutClash(project, parent); }, Qt::BlockingQueuedConnection);
        return answer;
    };
    request.leavesUnsure = true;
    const auto runOne = [&](const ImportRequest& one) {
        // Covers a single run. While questions are asked between two runs, the setting says
        // finished.
        const ImportMark mark;
        return RunWithProgress(tr("Importing"), [&](Job& job) { return importDir(database, one, job); });
    };
    // Reads the request by reference, so the second call below sees acceptOtherPatient.
    const auto run = [&] { return runOne(request); };

    // An empty status means success, so a database that can't be written goes on without a backup.
    // If the backup fails, nothing is imported and its error becomes the report's.
    Status backup;
    if (database.isWritable()) backup = database.backupDBFiles(BackupPreImport);
    Result<ImportReport> report = backup ? run() : tl::unexpected(backup.error());
    if (report && !report->otherPatients.isEmpty()) {
        const QString question =
            tr("These images belong to another patient: %1.\nAdd them to this study all the same?");
        if (xError::ShowError(question.arg(report->otherPatients.join(", ").replace('^', ' ')), tr("Import"), true,
                              parent, true) == 0) {
            request.acceptOtherPatient = true;
            // The new report replaces the first one. If the user declines, the first one stands
            // and the import goes on with it.
            report = run();
        }
    }
    if (!Succeeded(report, tr("Import"), parent)) return {};
    for (const ImportReport::Unsure& unsure : report->unsure) {
        if (!AskWhetherTheirs(unsure, parent)) {
            for (const QString& folder : unsure.folders)
                report->refused.push_back({folder, tr("Select the patient that this belongs to, then import it.")});
            continue;
        }
        // The copy keeps the clash handler and the answer about other patients, and differs only
        // in its sources and target study.
        ImportRequest theirs = request;
        theirs.sources = unsure.folders;
        theirs.targetStudy = unsure.study;
        const Result<ImportReport> added = runOne(theirs);
        if (!Succeeded(added, tr("Import"), parent)) continue;
        report->projects += added->projects;
        report->filesCopied += added->filesCopied;
        // Several groups may belong to one study, which is listed once.
        if (!report->studies.contains(unsure.study)) report->studies << unsure.study;
    }
    if (!report->refused.empty() || report->studies.isEmpty()) ImportReportDialog(*report, parent).exec();
    // Files that were known already still count as a result, even when no study has changed.
    if (report->studies.isEmpty() && report->known == 0) return {};
    return *report;
}
