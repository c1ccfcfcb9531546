// What BrowserCloud does with projects.

#include <QTemporaryDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/models/cloudStudies.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "cloud/calls.h"
#include "cloud/transfers/ProjectContent.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"

// Null stands for a missing project and for a user who is logged out, so callers need one test for
// both. The model belongs to the database, and what a background job needs is copied out of it
// first.
ProjectDataModel* BrowserCloud::Find(const QString& studyId, const QString& projectName) const {
    return m_versions ? m_list.database().getProjectByName(studyId, projectName) : nullptr;
}

CloudStudy BrowserCloud::Whose(const QString& studyId) const {
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    // A study that isn't listed gives its id with an empty patient, not an error.
    return {studyId, study ? PatientOf(study->study()) : ssc::Patient()};
}

ProjectPlace BrowserCloud::PlaceOf(const ProjectDataModel& project) const {
    const QString study = project.studyId();
    // All of this is copied from the models, so a job may use it after the lists have changed.
    return {Whose(study), project.name(), m_list.database().studyFolder(study) + "/Projects",
            project.latestProjectTypeShort()};
}

void BrowserCloud::RefreshStudy(const QString& studyId) {
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    // Without a cloud record there is no single entry to ask for, so the list is read from its
    // first page with an empty set.
    if (!study || !study->isInCloud()) return FetchPage(1, std::make_shared<QSet<QString>>());
    const auto show = [=, this, versions = m_versions](const Result<ssc::Project>& record) {
        // The versions stand for the session. An answer that arrives after a logout or a change of
        // account must not get into the new list.
        if (versions != m_versions) return;
        if (record) return Merge(*record);
        // Somebody else's by now, or gone.
        if (record.error().kind == Failure::Kind::NotFound) FetchPage(1, std::make_shared<QSet<QString>>());
    };
    m_client.Start<ssc::Project>(ssc::calls::WholeProject(study->cloud().id), this, show);
}

// The study is read again after a failure as well, since part of the work may have been done on
// the server. The refresh goes ahead at once, while the error message waits until the program is
// idle. Success shows nothing.
void BrowserCloud::Finish(const QString& title, const QString& studyId, const Status& done) {
    if (m_versions) RefreshStudy(studyId);
    if (!done) WhenIdle([=, this] { Succeeded(done, title, m_window); });
}

void BrowserCloud::upload(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project) return;
    // Place and versions are taken now and captured by value, because the job goes on after this
    // method has returned.
    const ProjectPlace place = PlaceOf(*project);
    m_transfers.Start(
        studyId, projectName,
        [=, this, versions = m_versions](Job& job) { return UploadProject(m_client, *versions, place, job); },
        [=, this](const Status& done) { Finish(tr("Upload"), studyId, done); });
}

void BrowserCloud::download(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project || !project->project().cloud) return;
    const ssc::ProjectFile file = *project->project().cloud;
    // The job and the end of it share this folder, which is deleted when the last of them lets go
    // of it. It has to last until FileProject has copied from it.
    const auto unpacked = std::make_shared<QTemporaryDir>();
    const auto done = [=, this, versions = m_versions](const Status& got) {
        if (!got) return Finish(tr("Download project"), studyId, got);
        // Filing shows progress and changes the local database, so it waits for a quiet moment.
        // The session is compared only then, since the user may have logged out during the wait.
        WhenIdle([=, this] {
            if (versions == m_versions)
                Finish(tr("Download project"), studyId, FileProject(studyId, file, unpacked->path()));
        });
    };
    m_transfers.Start(
        studyId, projectName,
        [=, this](Job& job) { return DownloadProject(m_client, studyId, file, unpacked->path(), job); }, done);
}

/// A patient who was only in the cloud enters the lists.
Status BrowserCloud::AddStudy(const QString& studyId) {
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    // A study that is here already needs nothing. One that is no longer listed counts as success,
    // too.
    if (!study || study->isHere()) return {};
    // This comes before anything is written. The folder is made before the row, so that a failure
    // there doesn't leave a patient in the database without a folder.
    if (Status may = m_database.checkWritable(); !may) return may;
    DatabaseRow row = ModificationFiles::RowOf(study->study());
    row.setKeyValue("created_at", QDateTime::currentDateTime().toString(Qt::ISODate));
    DatabaseChange change;
    change.addNodeToStdDom(row);
    if (Status made = StorageFiles::MakeFolder(m_list.database().studyFolder(studyId)); !made) return made;
    return m_database.writeDom(change);
}

// The patient is entered first, then the project is installed, and the version is noted last, so
// that a failed installation never counts as known.
Status BrowserCloud::FileProject(const QString& studyId, const ssc::ProjectFile& file, const QString& unpacked) {
    const QString folder = m_list.database().studyFolder(studyId) + "/Projects", own = CloudBaseName(file.name);
    if (Status added = AddStudy(studyId); !added) return added;
    const Status filed = RunWithProgress(tr("Download project"), [&](Job& job) -> Status {
        QString name = own;
        if (xProjectFileUtil::PrExists(folder, own)) {
            // It may have been changed here since the user asked for the other version.
            const auto change = m_versions->Compare(studyId, file, ContentOfProject(folder, own, job));
            // This is the last look at a cancel, before InstallProject writes to the project
            // folder.
            if (job.IsCancelled()) return Cancelled();
            const bool isChanged = change == KnownVersions::Change::Here || change == KnownVersions::Change::Both;
            // Only a project that was changed here is kept beside the new one. If "Bridge" was
            // changed, the download becomes "Bridge 2", or "Bridge 3" when that is taken. If it
            // wasn't changed, the name stays and the download takes its place.
            for (int n = 2; isChanged && xProjectFileUtil::PrExists(folder, name); ++n)
                name = QString("%1 %2").arg(own).arg(n);
        }
        if (Status put = InstallProject(unpacked, folder, name); !put) return put;
        // Under another name the local project isn't the version that was fetched, so the note
        // then has the server's date but no content.
        const QString content = name == own ? ContentOfProject(folder, name) : QString();
        return m_versions->Note(studyId, file.name, {file.file.changeDate, content});
    });
    // The list is reloaded even if filing failed, since AddStudy may have entered the patient by
    // then.
    m_list.reloadAndSelectStudy(studyId);
    return filed;
}

void BrowserCloud::transferOwnership(const QString& studyId, const QString& projectName) {
    if (!Find(studyId, projectName)) return;
    const QString title = tr("Transfer ownership");
    bool accepted = false;
    const QString email =
        GetInputText(m_window, title, tr("Enter the email of the user, you wish to transfer the ownership to."),
                     QLineEdit::Normal, {}, &accepted, [](const QString& text) { return !text.trimmed().isEmpty(); });
    if (!accepted) return;
    // The owner is set for the whole study; the project serves only to check that the entry is
    // still there. Afterwards the study may be out of this user's reach, and RefreshStudy then
    // reads the list anew.
    const Status done = RunWithProgress(
        title, [&](Job& job) { return m_client.Run(ssc::calls::SetOwner(studyId, email.trimmed()), job); });
    if (done) xError::ShowError(tr("Patient ownership transfered."), title, false, m_window);
    Finish(title, studyId, done);
}

void BrowserCloud::shareAsPro(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project || !project->project().cloud) return;
    // Each call turns the setting to the opposite of what the last known record says.
    const bool editable = !project->project().cloud->editableAsPro;
    m_client.Start<void>(ssc::calls::SetEditableAsPro(studyId, CloudFileName(projectName), editable), this,
                         [=, this](const Status& done) { Finish(tr("Enable PRO editing"), studyId, done); });
}

// The calls run in their order, and the first real error skips the rest. NotFound counts as done:
// if the second of three files is missing, the third is still removed.
void BrowserCloud::Remove(const QString& title, const QString& studyId, const QList<ssc::Call<void>>& calls) {
    if (!m_versions) return;
    const Status removed = RunWithProgress(title, [&](Job& job) {
        Status done;
        for (const ssc::Call<void>& call : calls) {
            if (done) done = m_client.Run(call, job);
            // Somebody else was faster, or it never had that file.
            if (!done && done.error().kind == Failure::Kind::NotFound) done = {};
        }
        return done;
    });
    Finish(title, studyId, removed);
}

void BrowserCloud::remove(const QString& studyId, const QString& projectName) {
    QList<ssc::Call<void>> calls;
    // The companion file may have either of two names, and both are tried. Remove passes over the
    // one that isn't there.
    for (const char* suffix : {"", ".mobile", ".mobile.json"})
        calls << ssc::calls::RemoveFile(studyId, CloudFileName(projectName, suffix));
    Remove(tr("Remove file"), studyId, calls);
}

void BrowserCloud::removeFile(const QString& studyId, const QString& fileName) {
    // The thumbnail is a separate file on the server and has to go with its file. The file goes
    // first, so that a failure there leaves both in place.
    Remove(tr("Remove file"), studyId,
           {ssc::calls::RemoveFile(studyId, fileName), ssc::calls::RemoveFile(studyId, fileName + thumbnailEnd)});
}

void BrowserCloud::removeStudies(const QStringList& studyIds) {
    QList<ssc::Call<void>> calls;
    for (const QString& study : studyIds) calls << ssc::calls::RemoveProject(study);
    // Only the first study is handed on for the refresh. Once it is gone, the server answers
    // NotFound and the whole list is read again, which covers the others. The test for an empty
    // list must stay, since front() needs an element.
    if (!calls.isEmpty()) Remove(tr("Delete patients"), studyIds.front(), calls);
}

void BrowserCloud::sendPatient(const QString& studyId) {
    if (!m_versions) return;
    // The patient's data are taken from the local list at the moment of the call. The record in
    // the answer isn't used; Finish gets only success or the error, and reads the study again
    // itself.
    m_client.Start<ssc::Project>(ssc::calls::CreateProject(studyId, Whose(studyId).patient), this,
                                 [=, this](const Result<ssc::Project>& sent) {
                                     Finish(tr("Edit Study"), studyId, sent ? Status() : tl::unexpected(sent.error()));
                                 });
}

void BrowserCloud::openStudyPage(const QString& studyId) {
    OpenServerPage({{"kind", "CLOUD_PATIENT"}, {"patient", studyId}}, tr("Could not open cloud study."));
}
