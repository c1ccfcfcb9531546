// What BrowserCloud does with pictures, documents, meshes and series.

#include <QTemporaryDir>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/cloud/StudyTransfer.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/study/import/StudyFiles.h"
#include "VexelOpen/study/studyNames.h"
#include "cloud/calls.h"
#include "cloud/transfers/ProjectTransfer.h"

// Does nothing for an unknown file or while m_versions is empty.
void BrowserCloud::uploadFile(const QString& studyId, const QString& fileName) {
    const FileItemModel* const file = m_list.database().getFileByName(studyId, fileName);
    if (!file || !m_versions) return;
    // The job gets the path and type as copies rather than the list's item, since the list can be
    // reloaded while it runs.
    const StudyContent::File content{file->filepath(), file->type()};
    const auto send = [=, this, versions = m_versions, whose = Whose(studyId)](Job& job) {
        return UploadWithPicture(m_client, *versions, whose, content, job);
    };
    m_transfers.Start(studyId, fileName, send, [=, this](const Status& done) { Finish(tr("Upload"), studyId, done); });
}

void BrowserCloud::uploadSeries(const QString& studyId, const QString& seriesId) {
    if (!m_versions) return;
    const QString folder = m_list.database().studyFolder(studyId) + '/' + seriesId;
    const auto send = [=, this, versions = m_versions, whose = Whose(studyId)](Job& job) {
        return UploadSeries(m_client, *versions, whose, folder, job);
    };
    // Started under the name that the series has in the cloud, which is also the one downloadFile
    // uses for it.
    m_transfers.Start(studyId, CloudSeriesName(seriesId), send,
                      [=, this](const Status& done) { Finish(tr("Upload"), studyId, done); });
}

void BrowserCloud::downloadFile(const QString& studyId, const QString& fileName) {
    const StudyModel* const study = m_list.database().getStudyById(studyId);
    // The name becomes part of a path below, so one that isFolderName refuses ends the call.
    if (!study || !m_versions || !isFolderName(fileName)) return;
    for (const ssc::ProjectFile& file : study->cloud().files) {
        if (file.name != fileName) continue;
        // Shared because the callbacks are copied. The job knows just the path; it is the callback
        // "done", and then the one given to WhenIdle, that keep the folder from being deleted
        // before the file is filed.
        const auto folder = std::make_shared<QTemporaryDir>();
        const QString path = folder->filePath(fileName);
        const auto fetch = [=, this](Job& job) {
            return m_client.Run(ssc::calls::FetchFile(studyId, file, path), job);
        };
        const auto done = [=, this](const Status& got) {
            // A failure is reported directly, while a success waits for WhenIdle, since
            // FileFetched changes the study list and its selection.
            if (!got) return Finish(tr("Download"), studyId, got);
            WhenIdle(
                [=, this] { Finish(tr("Download"), studyId, FileFetched(studyId, file, folder->filePath(fileName))); });
        };
        m_transfers.Start(studyId, fileName, fetch, done);
    }
}

Status BrowserCloud::FileFetched(const QString& studyId, const ssc::ProjectFile& file, const QString& path) {
    if (Status added = AddStudy(studyId); !added) return added;
    if (!SeriesIdOf(file.name).isEmpty()) {
        // The file lies in a temporary folder that may go once this call is over, so receivers
        // have to read it during the signal. Success here means handed over, not imported.
        emit imagesFetched(path, studyId);
        return {};
    }
    // For instance, a file of type "stl" goes to "Projects"; a type that is neither "stl" nor
    // "image" goes to "Documents".
    const QString folder = file.type == "stl" ? "Projects" : file.type == "image" ? "SavedImages" : "Documents";
    const Status filed = AddStudyFiles(m_database, studyId, folder, {path});
    // Done even if the filing failed, so the list shows what is there.
    m_list.reloadAndSelectStudy(studyId);
    return filed;
}
