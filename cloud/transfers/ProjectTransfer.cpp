/*
 * Moves projects, single files, designs and image series between this computer and the cloud. An
 * upload packs what needs packing into a temporary folder, names the content by a hash and goes
 * through Send, which asks KnownVersions whether the cloud's copy may be replaced and notes the
 * new version afterwards. A download takes two steps: DownloadProject unpacks into a folder apart,
 * then InstallProject switches the files into the study's folder. The caller notes the version
 * after that. Failures and cancelling come back as a Status.
 */
#include "cloud/transfers/ProjectTransfer.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QTemporaryDir>
#include <filesystem>

#include "cloud/calls.h"
#include "cloud/transfers/ProjectContent.h"
#include "foundation/archive/ArchiveUtil.h"
#include "foundation/crypto/CryptoUtil.h"
#include "foundation/files/FileSwitch.h"
#include "foundation/projects/ProjectFileSuffixes.h"
#include "foundation/projects/xProjectFileUtil.h"

namespace {

/// Runs work on an archive, which tells its progress to the function that it is given. False from it is a failure.
template <class F>
Status Stoppable(Job& job, Failure failure, F&& work) {
    struct Stopped {};
    // The exception leads out of the archive code from within its callback, and it is caught
    // below. Being a type of this function, it can't be confused with another exception.
    const auto progress = [&](int, int) {
        if (job.IsCancelled()) throw Stopped();
    };
    try {
        // A false result means a failure here, while stopping arrives as the exception, so the
        // user's own cancelling is never reported as a damaged or unpackable file.
        return work(progress) ? Status() : tl::unexpected(std::move(failure));
    } catch (const Stopped&) {
        return Cancelled();
    }
}

Status Zip(const std::vector<std::string>& files, const QString& archive, Job& job) {
    return Stoppable(job, {Failure::Kind::Io, "The files can't be packed."}, [&](const auto& progress) {
        // An empty list fails before the archiver is called, so no empty archive is sent.
        return !files.empty() &&
               ArchiveUtil::archivePaths(ArchiveUtil::ArchiveType::Zip, files, archive.toStdString(), progress);
    });
}

/// Packs the project, and once more when the planner has saved meanwhile. Gives the content that was packed.
Result<QString> Pack(const ProjectPlace& project, const QString& archive, Job& job) {
    constexpr int mostTries = 5;
    for (int i = 0; i < mostTries; ++i) {
        // The content is taken before packing and again after it. Only if both agree does the hash
        // describe the archive; a save in between leads to another try, which packs into the same
        // path again.
        const QString content = ContentOfProject(project.folder, project.name, job);
        std::vector<std::string> files;
        for (const QString& file : ProjectFilesToSend(project.folder, project.name))
            files.push_back(file.toStdString());
        if (Status packed = Zip(files, archive, job); !packed) return tl::unexpected(packed.error());
        if (!content.isEmpty() && content == ContentOfProject(project.folder, project.name, job)) return content;
        // ContentOfProject is empty for a cancelled job as well, so without this check cancelling
        // would look like a project that keeps changing.
        if (job.IsCancelled()) return Cancelled();
    }
    return Fail(Failure::Kind::Io, "The project is being saved. Please try again.");
}

const ssc::ProjectFile* Find(const ssc::Project& study, const QString& name) {
    const auto found = std::find_if(study.files.begin(), study.files.end(),
                                    [&](const ssc::ProjectFile& file) { return file.name == name; });
    // The pointer leads into the study's own list, so it is valid only while that study lives.
    return found == study.files.end() ? nullptr : &*found;
}

/// Sends a file whose content `file.metadata` names, unless the cloud has just that, or something newer.
Status Send(ssc::Client& client, KnownVersions& versions, const CloudStudy& whose, ssc::calls::NewFile file, Job& job) {
    // The answer lists the files that the study already has, so the check below needs no further
    // request.
    const auto study = client.Run(ssc::calls::CreateProject(whose.id, whose.patient), job);
    if (!study) return tl::unexpected(study.error());
    const QString& content = file.metadata.extra.sha256;
    const ssc::ProjectFile* const there = Find(*study, file.name);
    using Change = KnownVersions::Change;
    // A name that the cloud doesn't have counts as changed here, so it is sent without looking at
    // what was noted.
    const Change change = there ? versions.Compare(whose.id, *there, content) : Change::Here;
    if (change == Change::There || change == Change::Both)
        return Fail(Failure::Kind::BadInput,
                    "This was changed in the cloud, too. Download that version first: it gets a name of its own.");
    file.study = whose.id;
    // Names the very version that was compared, or none for a new file.
    file.replaces = there ? there->file.changeDate : QString();
    // An answer that was lost on its way leaves what was sent in the cloud.
    if (change == Change::None) return versions.Note(whose.id, file.name, {file.replaces, content});
    const auto sent = client.Run(ssc::calls::AddFile(file), job);
    if (!sent) return tl::unexpected(sent.error());
    // Should noting fail, the file is in the cloud all the same. The next attempt finds equal
    // content and only notes it.
    return versions.Note(whose.id, file.name, {sent->file.changeDate, content});
}

/// Empty for a file that can't be read.
QString HashOf(const QString& path) {
    return QString::fromStdString(CryptoUtil::getFileHash(path.toStdString()).hash);
}

/// Of a project that was saved without one nothing.
QJsonObject OrderOf(const ProjectPlace& project) {
    QFile file(xProjectFileUtil::GetErpPath(project.folder, project.name));
    // A file without valid JSON gives an empty object, too.
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll()).object() : QJsonObject();
}

}  // namespace

QString CloudFileName(const QString& project, const QString& suffix) {
    return project + ".zip" + suffix;
}

QString CloudBaseName(QString file) {
    file = file.trimmed();
    // The order matters, as each ending is taken off at most once: "Plan.zip.mobile" loses
    // ".mobile" first and then ".zip", which leaves "Plan". With ".zip" tried first, "Plan.zip"
    // would remain.
    for (const char* end : {".mobile.json", ".mobile", ".png", ".webzip", ".zip"})
        if (file.endsWith(QLatin1String(end), Qt::CaseInsensitive)) file.chop(int(qstrlen(end)));
    return file;
}

Status UploadProject(ssc::Client& client, KnownVersions& versions, const ProjectPlace& project, Job& job) {
    // Gives the summary in the form that exists, or nothing. Checked first, since no project is
    // sent without one.
    const auto mobile =
        xProjectFileUtil::GetRealPathBasedOnSuffix(xProjectFileUtil::GetMobilePath(project.folder, project.name));
    if (!mobile) return Fail(Failure::Kind::BadFile, "Project corrupted, upload canceled");
    const bool isJson = mobile->endsWith(".json");
    // The folder is deleted with this object, which therefore has to outlive the sending of the
    // archive.
    const QTemporaryDir packed;
    const QString archive = packed.filePath("project.zip");
    const Result<QString> content = Pack(project, archive, job);
    if (!content) return tl::unexpected(content.error());
    const ssc::Metadata metadata{isJson ? "json" : "", {project.step, *content}};
    // The archive goes first. If Send refuses it because of a newer version in the cloud, the
    // summary there stays untouched as well.
    if (Status sent = Send(client, versions, project.study,
                           {{}, CloudFileName(project.name), "project", archive, {}, metadata, OrderOf(project)}, job);
        !sent)
        return sent;
    const QString summary = CloudFileName(project.name, isJson ? ".mobile.json" : ".mobile");
    // The summary has no version of its own: it is neither compared nor noted. If only this step
    // fails, a repeat finds the archive unchanged in the cloud and sends just the summary.
    const auto sent = client.Run(ssc::calls::AddFile({project.study.id, summary, "mobile", *mobile, "*", {}}), job);
    return sent ? Status() : tl::unexpected(sent.error());
}

Status UploadFile(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& path,
                  const QString& type, Job& job) {
    const QString content = HashOf(path);
    // An empty content would mean "never the same" to KnownVersions, so a file that can't be read
    // stops here.
    if (content.isEmpty()) return Fail(Failure::Kind::Io, "The file can't be read.");
    return Send(client, versions, study, {{}, QFileInfo(path).fileName(), type, path, {}, {{}, {{}, content}}}, job);
}

QStringList MeshesOf(const QString& design) {
    if (!QFileInfo(design).isDir()) return {design};
    QStringList meshes;
    // Sorted by name, since the hash in UploadDesign depends on the order. Files in subfolders are
    // not included.
    for (const QFileInfo& mesh : QDir(design).entryInfoList(QDir::Files, QDir::Name)) meshes << mesh.filePath();
    return meshes;
}

Status UploadDesign(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& design,
                    Job& job) {
    // Only the last ending is dropped: "crown.v2.stl" is kept as "crown.v2.zip".
    const QString name = CloudFileName(QFileInfo(design).completeBaseName());
    QStringList content;
    std::vector<std::string> meshes;
    for (const QString& mesh : MeshesOf(design)) {
        content << HashOf(mesh);
        meshes.push_back(mesh.toStdString());
    }
    const QTemporaryDir packed;
    const QString archive = packed.filePath("design.zip");
    if (Status done = Zip(meshes, archive, job); !done) return done;
    // The hash is taken from the meshes, not from the archive, so packing the same meshes again
    // doesn't count as a change. A single mesh gives its own hash; several give the hash of their
    // hashes, joined by spaces.
    const QString all =
        content.size() == 1
            ? content.front()
            : QCryptographicHash::hash(content.join(' ').toLatin1(), QCryptographicHash::Sha256).toHex();
    return Send(client, versions, study, {{}, name, "project_reconstruction", archive, {}, {{}, {{}, all}}}, job);
}

namespace {
constexpr char seriesBegin[] = "series_", seriesEnd[] = ".zip";
}

QString CloudSeriesName(const QString& seriesId) {
    return seriesBegin + seriesId + seriesEnd;
}

QString SeriesIdOf(const QString& cloudName) {
    const bool isOne = cloudName.startsWith(seriesBegin) && cloudName.endsWith(seriesEnd);
    // sizeof counts the closing zero, hence the - 1: 7 characters go in front and 4 at the end, so
    // "series_1.2.zip" gives "1.2".
    return isOne ? cloudName.mid(sizeof seriesBegin - 1).chopped(sizeof seriesEnd - 1) : QString();
}

Status UploadSeries(ssc::Client& client, KnownVersions& versions, const CloudStudy& study, const QString& folder,
                    Job& job) {
    const QTemporaryDir packed;
    // The folder's name serves as the series' id, so the path must not end with a slash.
    // UploadFile takes the cloud name from this archive's file name.
    const QString archive = packed.filePath(CloudSeriesName(QFileInfo(folder).fileName()));
    if (Status done = Zip({folder.toStdString()}, archive, job); !done) return done;
    return UploadFile(client, versions, study, archive, "document", job);
}

Status DownloadProject(ssc::Client& client, const QString& study, const ssc::ProjectFile& file, const QString& folder,
                       Job& job) {
    const QTemporaryDir packed;
    const QString archive = packed.filePath("project.zip");
    if (Status got = client.Run(ssc::calls::FetchFile(study, file, archive), job); !got) return got;
    // What was unpacked before a failure or a cancelled job is not removed here, so the folder
    // should be a temporary one, apart from the study's.
    return Stoppable(job, {Failure::Kind::BadFile, "The project in the cloud is damaged."}, [&](const auto& progress) {
        return ArchiveUtil::extractArchive(ArchiveUtil::ArchiveType::Zip, archive.toStdString(), folder.toStdString(),
                                           progress);
    });
}

Status InstallProject(const QString& unpacked, const QString& folder, const QString& name) {
    // The files may carry another name than the wanted one. A project packed as "Plan" and
    // installed as "Plan 2" has "Plan.pr" copied to "Plan 2.pr".
    const auto is = xProjectFileUtil::ResolveProjectNameForOpen(unpacked, name);
    if (!is) return Fail(Failure::Kind::BadFile, "Could not locate downloaded project files.");
    if (!QDir().mkpath(folder)) return Fail(Failure::Kind::Io, "The folder can't be written: " + folder.toStdString());
    // Changes are gathered in the switch's own folder and take effect with Commit at the end. Each
    // return before that leaves without committing.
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
