// What VexelOpen deletes, each after a question.

#include <QFile>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/SortFilterModel.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/window/StudiesUtil.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xError.h"

// Asks before each deletion, then removes local data and, where wanted, what lies in the cloud. A
// pair of flags, local first and cloud second, carries the answer from the question to the
// deletion, and two false flags mean that nothing is deleted. Button 0 counts as consent. The
// result of a local deletion goes to Report, and the list is refreshed whether or not it worked.
// Cloud deletions are skipped when m_cloud is null.
bool VexelOpen::AskToDelete(const QString& question, const QString& title) {
    return xError::ShowError(question, title, true, this, true) == 0;
}

namespace {
void Report(const Status& done, QWidget* parent) {
    Succeeded(done, VexelOpen::tr("File delete failed"), parent);
}
}  // namespace

void VexelOpen::deleteSelectedPatients(const QStringList& studyIds) {
    QStringList names, areHere, areInCloud;
    bool areShared = false;
    for (const QString& id : studyIds) {
        // What the later steps need is gathered as plain strings, so no StudyModel pointer is kept
        // while the question is open or after the reload.
        const StudyModel* const study = m_list->database().getStudyById(id);
        if (!study) continue;
        names << study->patientName();
        // With the copies of what was ordered for him.
        for (const StudyModel* const one : m_list->database().withOrders(id))
            if (one->isHere()) areHere << one->studyInstanceUID();
        // Takes the id of the study itself, while areHere above can take several ids for one
        // patient, one for each local copy.
        if (study->isInCloud()) areInCloud << id;
        // One shared patient in the selection is enough to add the sentence about sharing.
        areShared |= study->isInCloud() && !study->cloud().mine;
    }
    if (names.isEmpty()) return;
    QString question =
        tr("Delete with all images and projects:\n%1\nThe operation is not reversible.").arg(names.join('\n'));
    if (areShared) question += '\n' + tr("What others have shared with you stays in their cloud.");
    const QString title = tr("Delete patients");
    std::pair<bool, bool> places;
    // With copies on one side at most there is nothing to choose, so a plain yes or no sets both
    // flags.
    if (areHere.isEmpty() || areInCloud.isEmpty())
        places.first = places.second = AskToDelete(question, title);
    else
        places = AskWhichSide(question + '\n' + tr("Select the database from which to remove them."), title);
    const auto [here, inCloud] = places;
    if (!here && !inCloud) return;
    // Starts as a success, and the first failure ends the deleting: if the second of three ids
    // fails, the first is gone and the third stays.
    Status done;
    for (const QString& id : areHere)
        if (done && here) done = StudiesUtil::deleteStudy(m_database, id);
    m_list->manager().sortFilterModel()->setMultiSelectActive(false);
    m_list->reloadStudies();
    Report(done, this);
    // Doesn't depend on `done`: the cloud copies are removed even if a local deletion failed.
    if (inCloud && m_cloud) m_cloud->removeStudies(areInCloud);
}

void VexelOpen::deleteSerPressed(const QString& studyId, const QString& seriesId) {
    if (!AskToDelete(tr("Delete selected series?"), tr("Remove file"))) return;
    Report(StudiesUtil::deleteSeries(m_database, studyId, seriesId), this);
    m_list->reloadAndSelectStudy(studyId);
}

std::pair<bool, bool> VexelOpen::AskWhichSide(const QString& question, const QString& title) {
    const int chosen = xError::AskQuestion(question, title,
                                           {{tr("Local"), "ik_localCloud_01"},
                                            {tr("Cloud"), "ik_localCloud_02"},
                                            {tr("Local and Cloud"), "ik_localCloud_03"}},
                                           this);
    // Button 1 gives {false, true} and button 2 {true, true}. An answer outside 0 to 2 gives two
    // false flags, which callers take as a cancel.
    return {chosen == 0 || chosen == 2, chosen == 1 || chosen == 2};
}

std::pair<bool, bool> VexelOpen::AskWhereToDelete(const Project& project) {
    const QString title = tr("Remove file");
    const QString final = tr("The operation is not reversible.") + '\n', goOn = tr("Do you want to proceed?");
    const QString shared = project.isMine
                               ? QString()
                               : tr("This project was shared with you. By removing it from your Cloud you are "
                                    "opting out of sharing.\nThe project will not be removed from the owner's "
                                    "Cloud database.") +
                                     '\n';
    if (!project.cloud)
        return {AskToDelete(tr("The project will be deleted from the Local database.") + '\n' + final + goOn, title),
                false};
    // Only in the cloud: the owner reads that the project is deleted, others that they merely
    // leave the sharing.
    if (!project.isHere) {
        const QString gone = tr("The project will be deleted from the Cloud database.") + '\n';
        return {false, AskToDelete((project.isMine ? gone : shared) + final + goOn, title)};
    }
    // No closing question follows here, so trimmed() drops the line break that `final` ends with.
    return AskWhichSide(shared + tr("Select the database from which to remove the project.") + '\n' + final.trimmed(),
                        title);
}

void VexelOpen::deleteProjectPressed(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = m_list->database().getProjectByName(studyId, projectName);
    if (!project) return;
    const auto [here, inCloud] = AskWhereToDelete(project->project());
    if (here) {
        Report(StudiesUtil::deleteProject(m_database, project->projectDir(), projectName), this);
        m_list->updateStudy(studyId);
    }
    // Needs only the two names, not `project`, as the list has been updated by now if there was a
    // local copy.
    if (inCloud && m_cloud) m_cloud->remove(studyId, projectName);
}

void VexelOpen::deleteFilePressed(const QString& studyId, const QString& fileName) {
    const FileItemModel* const file = m_list->database().getFileByName(studyId, fileName);
    if (!file || !AskToDelete(tr("Delete selected file?"), tr("Remove file"))) return;
    // A file that is only in the cloud has no local path to work on, so the list isn't updated
    // here either.
    if (!file->isHere()) {
        if (m_cloud) m_cloud->removeFile(studyId, fileName);
        return;
    }
    const QFileInfo info(file->filepath());
    if (file->type() == "image") {
        Report(StudiesUtil::deletePicture(m_database, info.filePath(), studyId), this);
    } else if (file->type() == "stl") {
        Report(StudiesUtil::deleteMesh(m_database, info.filePath()), this);
    } else if (!m_database.isWritable() || !QFile::remove(info.filePath())) {
        // Covers two cases: if the database isn't writable, the condition is settled before
        // QFile::remove is called and the file isn't touched.
        Report(Fail(Failure::Kind::Io, "The file can't be removed: " + info.filePath().toStdString()), this);
    }
    m_list->updateStudy(studyId);
}
