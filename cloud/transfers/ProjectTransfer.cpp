#include "cloud/transfers/ProjectTransfer.h"

#include <QDir>
#include <QTemporaryDir>
#include <filesystem>

#include "cloud/calls.h"
#include "cloud/transfers/ProjectContent.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/projects/ProjectFileSuffixes.h"
#include "foundation/projects/xProjectFileUtil.h"

namespace {

/// Packs the project, and once more when the planner has saved meanwhile. Gives the content that was packed.
Result<QString> Pack(const ProjectPlace& project, const QString& archive, Job& job) {
    constexpr int mostTries = 5;
    struct Stopped {};
    const auto progress = [&](int, int) {
        if (job.IsCancelled()) throw Stopped();
    };
    for (int i = 0; i < mostTries; ++i) {
        const QString content = ContentOfProject(project.folder, project.name, job);
        std::vector<std::string> files;
        for (const QString& file : ProjectFilesToSend(project.folder, project.name))
            files.push_back(file.toStdString());
        try {
            if (files.empty() ||
                !ArchiveUtil::archivePaths(ArchiveUtil::ArchiveType::Zip, files, archive.toStdString(), progress))
                return Fail(Failure::Kind::Io, "Error zipping project " + project.name.toStdString());
        } catch (const Stopped&) {
            return Cancelled();
        }
        if (!content.isEmpty() && content == ContentOfProject(project.folder, project.name, job)) return content;
        if (job.IsCancelled()) return Cancelled();
    }
    return Fail(Failure::Kind::Io, "The project is being saved. Please try again.");
}

const ssc::ProjectFile* Find(const ssc::Project& study, const QString& name) {
    const auto found = std::find_if(study.files.begin(), study.files.end(),
                                    [&](const ssc::ProjectFile& file) { return file.name == name; });
    return found == study.files.end() ? nullptr : &*found;
}

}  // namespace

QString CloudFileName(const QString& project, const QString& suffix) {
    return project + ".zip" + suffix;
}

Status UploadProject(ssc::Client& client, KnownVersions& versions, const ProjectPlace& project, Job& job) {
    const auto mobile =
        xProjectFileUtil::GetRealPathBasedOnSuffix(xProjectFileUtil::GetMobilePath(project.folder, project.name));
    if (!mobile) return Fail(Failure::Kind::BadFile, "Project corrupted, upload canceled");
    const QTemporaryDir packed;
    const QString archive = packed.filePath("project.zip"), name = CloudFileName(project.name);
    const Result<QString> content = Pack(project, archive, job);
    if (!content) return tl::unexpected(content.error());

    const auto study = client.Run(ssc::calls::CreateProject(project.study, project.patient), job);
    if (!study) return tl::unexpected(study.error());
    const ssc::ProjectFile* const there = Find(*study, name);
    using Change = KnownVersions::Change;
    const Change change = there ? versions.Compare(project.study, *there, *content) : Change::Here;
    if (change == Change::There || change == Change::Both)
        return Fail(Failure::Kind::BadInput,
                    "The project was changed in the cloud, too. Download that version first: it becomes a project of "
                    "its own.");
    // An answer that was lost on its way leaves what was sent in the cloud.
    QString changeDate = there ? there->file.changeDate : QString();
    if (change != Change::None) {
        ssc::Metadata metadata;
        metadata.format = mobile->endsWith(".json") ? "json" : "";
        metadata.extra = {project.step, *content};
        const auto sent =
            client.Run(ssc::calls::AddFile({project.study, name, "project", archive, changeDate, metadata}), job);
        if (!sent) return tl::unexpected(sent.error());
        changeDate = sent->file.changeDate;
    }
    if (Status noted = versions.Note(project.study, name, {changeDate, *content}); !noted) return noted;
    const QString summary = CloudFileName(project.name, mobile->endsWith(".json") ? ".mobile.json" : ".mobile");
    const auto sent = client.Run(ssc::calls::AddFile({project.study, summary, "mobile", *mobile, "*", {}}), job);
    return sent ? Status() : tl::unexpected(sent.error());
}

Status DownloadProject(ssc::Client& client, const QString& study, const ssc::ProjectFile& file, const QString& folder,
                       Job& job) {
    const QTemporaryDir packed;
    const QString archive = packed.filePath("project.zip");
    if (Status got = client.Run(ssc::calls::FetchFile(study, file.name, archive), job); !got) return got;
    if (!ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), folder.toStdString(), {}))
        return Fail(Failure::Kind::BadFile, "The project in the cloud is damaged.");
    return {};
}

Status InstallProject(const QString& unpacked, const QString& folder, const QString& name) {
    const auto is = xProjectFileUtil::ResolveProjectNameForOpen(unpacked, name);
    if (!is) return Fail(Failure::Kind::BadFile, "Could not locate downloaded project files.");
    if (!QDir().mkpath(folder)) return Fail(Failure::Kind::Io, "The folder can't be written: " + folder.toStdString());
    Result<FileSwitch> change = FileSwitch::Begin(folder.toStdString(), name.toStdString());
    if (!change) return tl::unexpected(change.error());
    for (const QString& suffix : ProjectFileSuffixes::GetAllProjectSaveFileSuffixes()) {
        const std::string file = (name + '.' + suffix).toStdString();
        const QString source = unpacked + '/' + *is + '.' + suffix;
        std::error_code error;
        const auto& documents = ProjectFileSuffixes::GetDocumentProjectFileSuffixes();
        if (QFileInfo::exists(source))
            std::filesystem::copy(source.toStdString(), change->Folder() / file,
                                  std::filesystem::copy_options::recursive, error);
        // The same document in its other form would be taken for the newer one. Designs of CAD modules stay: their
        // sender may have kept his own back.
        else if (std::count(documents.begin(), documents.end(), suffix.section('.', 0, 0)))
            change->Remove(file);
        if (error) return Fail(Failure::Kind::Io, "The project can't be written: " + error.message());
    }
    return change->Commit();
}
