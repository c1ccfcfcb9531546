/*
 * Collects the files shown for a study. getFilesForStudy lists what lies on disk and gives each
 * file a preview address; AddCloudFiles then goes through the cloud's record and either marks a
 * listed file or appends a new entry. It needs the local list first, since matching names are how
 * it knows that a file is in both places.
 */
#include "VexelOpen/browser/models/FileItemModel.h"

#include <QDir>

#include "VexelOpen/browser/models/Project.h"
#include "VexelOpen/study/studyNames.h"
#include "cloud/transfers/ProjectTransfer.h"

void FileItemModel::updateFromFileInfo(const PatientListFileInfo& file) {
    setFilename(file.filename);
    setFilepath(file.filepath);
    setStudyId(file.studyId);
    setPreviewUrl(file.previewUrl);
    setType(file.type);
    setIsHere(file.isHere);
    setIsInCloud(file.isInCloud);
}

namespace {

/// A mesh without a thumbnail beside it is drawn when it is looked at.
QUrl Preview(const QFileInfo& file, const QString& type) {
    if (type == "image") return QUrl::fromLocalFile(file.absoluteFilePath());
    if (type == "document")
        return QUrl(file.suffix().toUpper() == "ZIP" ? "image://icon/zip3" : "image://icon/pdf-icon");
    // Only the last suffix is replaced: "jaw.v2.stl" looks for "jaw.v2.thumb.png".
    const QString thumbnail = file.dir().filePath(file.completeBaseName() + ".thumb.png");
    if (QFileInfo::exists(thumbnail)) return QUrl::fromLocalFile(thumbnail);
    // The slashes are encoded too, so the whole path travels as one id, which the "mesh" provider
    // decodes.
    return QUrl("image://mesh/" + QUrl::toPercentEncoding(file.absoluteFilePath()), QUrl::StrictMode);
}

}  // namespace

std::vector<PatientListFileInfo> getFilesForStudy(const QString& studyFolder, const QString& studyId) {
    struct Group {
        const char* folder;
        QStringList patterns;
        const char* type;
    };
    // The folder decides the type, and the order here is the order of the result. QDir compares
    // the patterns without regard to case, so "A.STL" is found as well.
    static const Group groups[] = {
        {"Projects", {"*.stl", "*.ply", "*.obj", "*.off", "*.x3d"}, "stl"},
        {"Documents", {"*.pdf", "*.zip"}, "document"},
        {"SavedImages", {"*.jpg", "*.jpeg", "*.png", "*.bmp"}, "image"},
    };
    std::vector<PatientListFileInfo> files;
    // A folder that doesn't exist simply adds nothing.
    for (const Group& group : groups)
        for (const QFileInfo& file :
             QDir(studyFolder + '/' + group.folder).entryInfoList(group.patterns, QDir::Files, QDir::Name))
            files.push_back({file.fileName(), file.absoluteFilePath(), Preview(file, group.type), studyId, group.type});
    return files;
}

void AddCloudFiles(const ssc::Project& study, const QString& studyFolder, std::vector<PatientListFileInfo>& files) {
    for (const ssc::ProjectFile& file : study.files) {
        const QString series = SeriesIdOf(file.name);
        if (file.type != "stl" && file.type != "document" && file.type != "image") continue;
        if (!series.isEmpty() && QFileInfo::exists(studyFolder + '/' + series)) continue;
        // Looked up anew for each file, because push_back may invalidate iterators. A name that
        // the cloud lists twice therefore finds its own first entry and isn't added again.
        const auto known = std::find_if(files.begin(), files.end(),
                                        [&](const PatientListFileInfo& other) { return other.filename == file.name; });
        // For a mesh the fetched picture carries an additional ending; an image is its own
        // preview.
        const QString fetched = PreviewFolder(study.name) + file.name + (file.type == "stl" ? thumbnailEnd : "");
        // Documents always get the cloud icon, as does anything whose preview hasn't been fetched.
        const bool isShown = file.type != "document" && isFolderName(file.name) && QFileInfo::exists(fetched);
        const QUrl preview = isShown ? QUrl::fromLocalFile(fetched) : QUrl("image://icon/ik_cloud");
        // A local file keeps its path and preview and only gains the mark.
        if (known != files.end())
            known->isInCloud = true;
        else
            files.push_back({file.name, {}, preview, study.name, file.type, false, true});
    }
}
