/*
 * Turns the given files and folders into one flat list whose entries carry a kind, judged by name,
 * suffix and folder without opening the file. Folders are walked with a stack, while single files
 * go straight to the choice of a kind. A path can appear twice with different kinds, so whoever
 * reads the list has to work by entry and not by path. The order of the list is the order in which
 * an import handles the files.
 */
#include "VexelOpen/study/import/SourceFiles.h"

#include <QDir>
#include <QSet>

#include "VexelOpen/study/database/ChangeLog.h"
#include "VexelOpen/study/database/ListFile.h"
#include "VexelOpen/study/import/ModificationFiles.h"
#include "foundation/projects/ProjectFileSuffixes.h"

namespace {

using Kind = SourceFile::Kind;

// Built once. The suffixes are kept in lower case and without anything before their last dot,
// because `KindOf` looks up the lower-case last suffix of a file.
const QSet<QString>& ProjectSuffixes() {
    static const QSet<QString> suffixes = [] {
        QSet<QString> all = {"stl", "ply", "obj", "png", "json", "bin", "data", "mobile"};
        for (const QString& suffix : ProjectFileSuffixes::GetAllProjectSaveFileSuffixes())
            all.insert(suffix.section('.', -1).toLower());
        return all;
    }();
    return suffixes;
}

// The first rule that fits wins, so their order matters: a png below "SavedImages" is a picture,
// elsewhere it is part of a project. A suffix that no rule knows, or none at all, gives `Image`,
// as DICOM files often have no suffix.
Kind KindOf(const QFileInfo& file) {
    const QString suffix = file.suffix().toLower();
    const QString folder = file.absolutePath().toLower();
    if (file.fileName().contains("dicomdir", Qt::CaseInsensitive)) return Kind::Ignored;
    // The lists come with an exported study or a patient's disc.
    static const QSet<QString> lists = {ListFile::Name(DatabaseListId::Images), ChangeLog::Name(), "database.id",
                                        "lists.lock"};
    if (lists.contains(file.fileName())) return Kind::Ignored;
    for (const DatabaseListId list : ListFile::shared)
        if (file.fileName() == ListFile::Name(list)) return Kind::Ignored;
    if (ModificationFiles::isOne(file.fileName())) return Kind::Changes;
    const bool isPicture = suffix == "png" || suffix == "jpg" || suffix == "jpeg" || suffix == "bmp";
    if (isPicture && folder.contains("savedimages")) return Kind::Picture;
    if ((suffix == "pdf" || suffix == "zip") && folder.contains("documents")) return Kind::Document;
    if (ProjectSuffixes().contains(suffix)) return Kind::Project;
    // Pictures, texts and programs that come with a CD.
    static const QSet<QString> others = {"jpg", "jpeg", "bmp", "pdf", "ini", "zip", "exe", "mtl"};
    return others.contains(suffix) ? Kind::Ignored : Kind::Image;
}

void Add(const QFileInfo& file, const QString& root, std::vector<SourceFile>& files) {
    const Kind kind = KindOf(file);
    files.push_back({file.absoluteFilePath(), root, kind});
    // Projects refer to such pictures too.
    if (kind == Kind::Picture && file.suffix().toLower() == "png")
        files.push_back({file.absoluteFilePath(), root, Kind::Project});
}

// Goes depth first, and a folder's own files are listed before those of the folders below it.
// `except` must have been through `cleanPath` already, or the comparison would miss it.
void Walk(const QString& root, const QString& except, OddNames& names, std::vector<SourceFile>& files) {
    std::vector<QString> folders = {root};
    while (!folders.empty()) {
        const QString folder = folders.back();
        folders.pop_back();
        if (QDir::cleanPath(folder) == except) continue;
        const auto entries = QDir(folder).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot, QDir::Name);
        std::vector<QString> below;
        for (const QString& odd : names.In(folder))
            if (QFileInfo(odd).isDir())
                below.push_back(odd);
            else if (QFileInfo(odd).isFile())
                Add(QFileInfo(odd), root, files);
        // A folder with the suffix "data" becomes one entry and isn't entered. Links to other
        // folders are left out, so one that points further up can't lead the walk in a circle.
        for (const QFileInfo& entry : entries) {
            if (entry.isFile())
                Add(entry, root, files);
            else if (!entry.isDir())
                continue;  // a pipe, or a link to nothing
            else if (entry.suffix() == "data")
                files.push_back({entry.absoluteFilePath(), root, Kind::DataFolder});
            else if (!entry.isSymLink())
                below.push_back(entry.absoluteFilePath());
        }
        // They go on backwards because the last one is taken first: "a" and "b" are put on as "b",
        // "a", and "a" is walked next.
        folders.insert(folders.end(), below.rbegin(), below.rend());
    }
}

}  // namespace

std::vector<SourceFile> FindSourceFiles(const QStringList& sources, const QString& except, OddNames& names) {
    std::vector<SourceFile> files;
    for (const QString& source : sources) {
        const QFileInfo info(names.Find(source));
        if (info.isDir())
            Walk(info.absoluteFilePath(), QDir::cleanPath(except), names, files);
        else
            Add(info, info.absolutePath(), files);
    }
    return files;
}
