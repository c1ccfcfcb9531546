// What VexelOpen writes onto patients' discs.

#include <QFileDialog>
#include <QTemporaryDir>

#include "VexelOpen/browser/import/ImportRun.h"
#include "VexelOpen/browser/list/PatientList.h"

#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/copies/PatientDisc.h"
#include "foundation/files/TDirManip.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/study/ReadableName.h"
#include "foundation/study/TStudy.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"
#include "platform/fileManager.h"

namespace {

// Copies patients into a folder or burns them onto a disc, either from the browser's own database
// or straight from image files. FreeFolder picks an unused name, WriteFolder fills that folder
// under a progress window, and Burn does so in a temporary place before it writes the disc. For
// image files, WithImages first imports them into a temporary database and hands it to the same
// functions. Empty folder names stand for a cancelled choice or a failed copy and end the work.
Status WriteFolder(TDatabase& database, const QStringList& studies, const QString& folder) {
    return RunWithProgress(VexelOpen::tr("Copying the patient"),
                           [&](Job& job) { return PatientDisc::Write(database, studies, folder, job); });
}

/// A folder for the patient that isn't there yet.
QString FreeFolder(const QString& parent, const TDatabase& database, const QStringList& studies) {
    // The first study alone names the folder. For an empty list value(0) gives an empty id instead
    // of reading out of range.
    const QList<TStudy> first = database.loadStudyData(studies.value(0));
    QString name = first.isEmpty() ? QString() : ReadableName(first[0].patient_name).simplified();
    TDirManip::validateFileName(name);
    const QString folder = parent + '/' + (name.isEmpty() ? "Patient" : name);
    QString free = folder;
    // Counting starts at 2: with "Doe" and "Doe 2" taken, the result is "Doe 3". The folder is
    // only named here, not created.
    for (int number = 2; QFileInfo::exists(free); ++number) free = folder + ' ' + QString::number(number);
    return free;
}

/// The new folder, or nothing.
QString CopyToFolder(TDatabase& database, const QStringList& studies, const QString& parent, QWidget* window) {
    const QString folder = FreeFolder(parent, database, studies);
    return Succeeded(WriteFolder(database, studies, folder), VexelOpen::tr("Copy to folder"), window) ? folder
                                                                                                      : QString();
}

void OfferToOpen(const QString& folder, QWidget* window) {
    if (!folder.isEmpty() &&
        xError::ShowError(VexelOpen::tr("Open created folder?"), VexelOpen::tr("Open folder"), true, window, true) == 0)
        platform::RevealInFileManager(folder);
}

void Burn(TDatabase& database, const QStringList& studies, QWidget* window) {
    const QString title = VexelOpen::tr("Burn disc");
    // Three drives at most are offered as answers. The chosen number is an index into this
    // shortened list, so it must not be used on the full one.
    const QStringList burners = PatientDisc::Burners().mid(0, 3);
    if (burners.isEmpty()) {
        xError::ShowError(VexelOpen::tr("This computer has no drive that burns discs. Copy the patient to a folder "
                                        "instead, on a memory stick for example."),
                          title, false, window);
        return;
    }
    const int drive =
        xError::AskQuestion(VexelOpen::tr("Insert an empty disc and choose its drive."), title, burners, window);
    if (drive < 0) return;
    // Deleted with all it holds when the function returns, so the burning has to be over by then.
    const QTemporaryDir place;
    const QString folder = FreeFolder(place.path(), database, studies);
    if (!Succeeded(WriteFolder(database, studies, folder), title, window)) return;
    // The folder's own name, taken from the patient, is also handed to Burn as a name.
    const QString name = QFileInfo(folder).fileName();
    const Status burnt = RunWithProgress(VexelOpen::tr("Burning and checking the disc"),
                                         [&](Job& job) { return PatientDisc::Burn(folder, burners[drive], name, job); },
                                         {.cancelable = false});
    if (Succeeded(burnt, title, window))
        xError::ShowError(VexelOpen::tr("The disc is ready. What is on it has been checked."), title, false, window);
}

/// Files the images into a database that is there only while `use` runs.
template <class Use>
void WithImages(const QStringList& sources, QWidget* window, Use use) {
    // Declared before the database so that it is destroyed after it: the folder must outlast the
    // database that lives in it.
    const QTemporaryDir place;
    TDatabase database;
    if (!Succeeded(database.initDom(place.path()), VexelOpen::tr("Import"), window)) return;
    ImportRequest request;
    request.sources = sources;
    // Without a report `use` isn't called. The database it gets is gone after the call, so it must
    // not keep a reference.
    if (const auto report = RunImport(database, request, window)) use(database, report->studies);
}

}  // namespace

void VexelOpen::copyStudyToFolder(const QString& studyId) {
    const QString folder = QFileDialog::getExistingDirectory(this, tr("Select target folder"), QDir::homePath());
    if (!folder.isEmpty()) OfferToOpen(CopyToFolder(m_database, {studyId}, folder, this), this);
}

void VexelOpen::burnStudyToCd(const QString& studyId) {
    Burn(m_database, {studyId}, this);
}

void VexelOpen::createCDFolderFromFile(const QStringList& sources, QString folder) {
    const bool isAsked = folder.isEmpty();
    // The parameter is a copy, so the choice can be put into it. If it is still empty after the
    // dialog, nothing is imported.
    if (isAsked) folder = QFileDialog::getExistingDirectory(this, tr("Select target folder"), QDir::homePath());
    if (folder.isEmpty()) return;
    WithImages(sources, this,
               [&](TDatabase& database, const QStringList& studies) { CopyToFolder(database, studies, folder, this); });
}

void VexelOpen::burnCDFromFile(const QStringList& sources) {
    // The import comes first, so the drive is chosen only once the images are filed.
    WithImages(sources, this, [&](TDatabase& database, const QStringList& studies) { Burn(database, studies, this); });
}
