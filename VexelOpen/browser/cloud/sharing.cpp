// How BrowserCloud shares projects and whole studies, and lets those who see them talk.

#include <QTemporaryDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/cloud/ChatDialog.h"
#include "VexelOpen/browser/cloud/StudyTransfer.h"
#include "VexelOpen/browser/cloud/TShareProjectDialog.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/models/cloudStudies.h"
#include "VexelOpen/study/TDatabase.h"
#include "VexelOpen/study/TSeries.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "VexelOpen/study/import/StorageFiles.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"

namespace {

/// Sends and shares a copy that tells nobody whose it is. It becomes a patient of its own in the cloud.
Status ShareWithoutIdentity(ssc::Client& client, KnownVersions& versions, const StudyContent& content,
                            const TStudy& whose, const ssc::calls::ShareWith& with, Job& job) {
    // The folder and the copy in it vanish when this function returns, so uploading and sharing
    // must both finish here.
    const QTemporaryDir folder;
    const Result<StudyContent> copy = WithoutIdentity(content, whose, folder.path(), job);
    if (!copy) return tl::unexpected(copy.error());
    if (Status sent = UploadStudy(client, versions, *copy, job); !sent) return sent;
    return ShareStudy(client, *copy, with, job);
}

// The suffix is what follows the last dot, in any case: "Scan.PDF" gives "document" and
// "front.jpeg" gives "image". Whatever isn't recognised, a name without a suffix included, counts
// as "stl".
QString CloudTypeOf(const QString& file) {
    const QString suffix = QFileInfo(file).suffix().toLower();
    if (suffix == "pdf" || suffix == "zip") return "document";
    return QStringList{"png", "jpg", "jpeg", "bmp"}.contains(suffix) ? "image" : "stl";
}

}  // namespace

// Empty when the user cancels, which callers take as the end of the whole action. The window stays
// dimmed until the dialog is done, because `dimmed` lives as long as this call.
std::optional<ssc::calls::ShareWith> BrowserCloud::AskWithWhom(const QString& productionCenter) {
    const auto dimmed = xBackgroundOverlay::ShowScoped(m_window, 0.5);
    TShareProjectDialog dialog(m_client, productionCenter, m_window);
    if (dialog.exec() != QDialog::Accepted) return {};
    return dialog.choice();
}

// Shares a project that is in the cloud already. Without anonymizing nothing is uploaded, which is
// why a project that has no cloud side is turned away at the start.
void BrowserCloud::share(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project || !project->project().cloud) return;
    const QString center = m_client.getSessionUser().legacyProductionCenterEnabled
                               ? ReadStringSetting("Cloud", "ProductionCenterEmail", {})
                               : QString();
    const auto with = AskWithWhom(center);
    // Liability comes up when the chosen address is that of the production center; refusing it
    // ends the share before anything is sent.
    if (!with || (with->email == center && !AcceptLiability(*project))) return;
    // The anonymous copy is made from the files on this computer, whereas a plain share needs just
    // what the cloud holds.
    if (with->anonymize && !project->project().isHere) {
        xError::ShowError(tr("The project must first be downloaded before it can be shared anonymized."), tr("Share"),
                          false, m_window);
        return;
    }
    const StudyContent content{Whose(studyId), {PlaceOf(*project)}, {}, {}};
    const TStudy whose = m_list.database().getStudyById(studyId)->study();
    const Status shared = RunWithProgress(tr("Sharing project..."), [&, versions = m_versions](Job& job) {
        return with->anonymize ? ShareWithoutIdentity(m_client, *versions, content, whose, *with, job)
                               : ShareStudy(m_client, content, *with, job);
    });
    if (Succeeded(shared, tr("Share failed"), m_window))
        xError::ShowError(tr("Project share succesful"), tr("Share successful"), false, m_window);
    // This runs after a failure too, since the job may have stopped halfway.
    RefreshStudy(studyId);
}

// Gives the third party a study of its own instead of access to the original. The project is
// copied into a new local study, which is listed in the database, uploaded and then shared. The
// first step that fails ends the job, and its error is the one reported.
void BrowserCloud::shareWithThirdParty(const QString& studyId, const QString& projectName) {
    const ProjectDataModel* const project = Find(studyId, projectName);
    if (!project) return;
    const QString title = tr("Share with third party");
    if (!project->project().isHere) {
        xError::ShowError(tr("The project must first be downloaded before it can be shared with third parties."), {},
                          false, m_window);
        return;
    }
    bool accepted = false;
    const QString email =
        GetInputText(m_window, title, tr("Enter the email of the third party user: "), QLineEdit::Normal, {}, &accepted,
                     [](const QString& text) { return !text.trimmed().isEmpty(); })
            .trimmed();
    if (!accepted) return;

    // `place` describes the original until the copy is made; the job then turns it to the clone.
    ProjectPlace place = PlaceOf(*project);
    TStudy clone = m_list.database().getStudyById(studyId)->study();
    // The new id, 32 hex digits without braces or hyphens, names the clone in the database, in the
    // cloud and as a folder, so nothing of the original is overwritten.
    clone.study_instance_UID = QUuid::createUuid().toString(QUuid::Id128);
    clone.patient_name += " [for " + email + ']';
    clone.study_description = "cloned";
    const QString folder = m_list.database().studyFolder(clone.study_instance_UID);
    // This path must be taken before the job changes `place.folder`, or the clone would be
    // recorded as its own original.
    const QString original = place.folder + '/' + place.name;
    const Status shared = RunWithProgress(tr("Uploading cloned project"), [&, versions = m_versions](Job& job) {
        // Asked before any folder is made, so that a database that can't be written leaves no
        // stray files behind.
        if (Status may = m_database.checkWritable(); !may) return may;
        if (Status made = StorageFiles::MakeFolder(folder); !made) return made;
        if (Status copied = InstallProject(place.folder, folder + "/Projects", place.name); !copied) return copied;
        DatabaseRow row = ModificationFiles::RowOf(clone);
        row.setKeyValue("created_at", QDateTime::currentDateTime().toString(Qt::ISODate));
        row.setKeyValue("is_cloned", "true");
        row.setKeyValue("original_path_for_clones", original);
        DatabaseChange change;
        change.addNodeToStdDom(row);
        if (Status written = m_database.writeDom(change); !written) return written;
        // From here on `place` means the copy. InstallProject above still needed the old folder as
        // its source, so these two lines can't move up.
        place.study = {clone.study_instance_UID, PatientOf(clone)};
        place.folder = folder + "/Projects";
        const StudyContent content{place.study, {place}, {}, {}};
        if (Status sent = UploadStudy(m_client, *versions, content, job); !sent) return sent;
        return ShareStudy(m_client, content, {email, {}, false, true}, job);
    });
    // The clone may be listed even if the upload failed, so the list is read again in either case.
    // The selection goes to the original, not to the clone.
    m_list.reloadAndSelectStudy(studyId);
    Succeeded(shared, title, m_window);
}

// Collects what can be uploaded from this computer: projects and files that are here, and series
// that are scans. A study that isn't in the list gives content without projects, files or series.
StudyContent BrowserCloud::ContentOf(const QString& studyId) const {
    StudyContent content{Whose(studyId), {}, {}, {}};
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    if (!study) return content;
    for (const ProjectDataModel* project : study->projects())
        if (project->project().isHere) content.projects << PlaceOf(*project);
    for (const FileItemModel* file : study->files())
        if (file->isHere()) content.files << StudyContent::File{file->filepath(), file->type()};
    // Series come from the database, not from the study model, and each is passed on as the path
    // of its folder.
    for (const TSeries& series : m_database.loadSeriesData(studyId, "*"))
        if (series.isScan()) content.series << m_list.database().studyFolder(studyId) + '/' + series.seriesId;
    return content;
}

void BrowserCloud::uploadStudy(const QString& studyId) {
    if (!m_versions) return;
    // ContentOf runs while the capture is made, before the transfer starts, so the job works on a
    // snapshot and doesn't touch the list models.
    m_transfers.Start(
        studyId, {},
        [=, this, versions = m_versions, content = ContentOf(studyId)](Job& job) {
            return UploadStudy(m_client, *versions, content, job);
        },
        [=, this](const Status& done) { Finish(tr("Upload"), studyId, done); });
}

// Unlike the sharing of a single project, this uploads the study first, so it needs no earlier
// upload. An anonymous share sends the copy alone and leaves the original content out.
void BrowserCloud::shareStudy(const QString& studyId) {
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    if (!m_versions || !study) return;
    const auto with = AskWithWhom();
    if (!with) return;
    // Everything is captured by value, because the work must not lean on the locals of this call.
    // `whose` is copied out of the model, so the `study` pointer itself isn't kept.
    const auto work = [=, this, versions = m_versions, content = ContentOf(studyId), whose = study->study()](Job& job) {
        if (with->anonymize) return ShareWithoutIdentity(m_client, *versions, content, whose, *with, job);
        const Status sent = UploadStudy(m_client, *versions, content, job);
        return sent ? ShareStudy(m_client, content, *with, job) : sent;
    };
    // Finish gets both outcomes. The message of success is left to WhenIdle instead of being shown
    // from within the callback.
    m_transfers.Start(studyId, {}, work, [=, this](const Status& done) {
        Finish(tr("Patient share failed"), studyId, done);
        if (done)
            WhenIdle(
                [this] { xError::ShowError(tr("Patient share succesful"), tr("Share successful"), false, m_window); });
    });
}

void BrowserCloud::openChat(const QString& studyId) {
    StudyModel* const study = m_list.database().getStudyById(studyId);
    if (!m_versions || !study) return;
    study->setUnreadMessages(0);
    ShowUser();
    const auto dimmed = xBackgroundOverlay::ShowScoped(m_window, 0.5);
    // The file is looked up by name at each call, so a list that changes while the chat is open
    // does no harm. An unknown file and a preview that isn't on the disk both give an empty path.
    const auto findPicture = [=, this](const QString& name) {
        const FileItemModel* const file = m_list.database().getFileByName(studyId, name);
        const QString picture = file ? file->previewUrl().toLocalFile() : QString();
        return QFile::exists(picture) ? picture : QString();
    };
    // The dialog is given this function for sending files; the type that goes with a file is
    // derived from its name alone.
    const auto send = [=, this, versions = m_versions, whose = Whose(studyId)](const QString& path, Job& job) {
        return UploadWithPicture(m_client, *versions, whose, {path, CloudTypeOf(path)}, job);
    };
    ChatDialog(m_client, study->cloud(), study->patientName(), {findPicture, send}, m_window).exec();
}
