/*
 * Sorts the files of an import into the subfolders of a study and settles name clashes between
 * projects. Take picks the destination by kind; projects and data folders go through TakeProject,
 * which asks Decide what to do and then copies the file together with its side files. The answers
 * and the side files already handled are remembered across calls, so one object has to serve the
 * whole import.
 */
#include "VexelOpen/study/import/ProjectImport.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>

#include "VexelOpen/study/import/MeshSideFiles.h"
#include "VexelOpen/study/import/StorageFiles.h"

using Clash = ImportRequest::Clash;

Status ProjectImport::Take(const SourceFile& file, const QString& folder) {
    const QString name = QFileInfo(file.path).fileName();
    switch (file.kind) {
        case SourceFile::Kind::Picture:
            return Copy(file.path, folder + "/SavedImages/" + name, false);
        case SourceFile::Kind::Document:
            return Copy(file.path, folder + "/Documents/" + name, false);
        case SourceFile::Kind::Changes:
            return Copy(file.path, folder + "/" + name, false);
        case SourceFile::Kind::Project:
        case SourceFile::Kind::DataFolder:
            return TakeProject(file, folder + "/Projects/");
        default:
            return {};
    }
}

Status ProjectImport::Copy(const QString& from, const QString& to, bool overwrite) {
    // A file that is kept counts as success but not as copied.
    if (!overwrite && QFileInfo::exists(to)) return {};
    if (Status made = StorageFiles::MakeFolder(QFileInfo(to).path()); !made) return made;
    if (Status copied = m_storage.Copy(from, to); !copied) return copied;
    ++m_report.filesCopied;
    return {};
}

/// One decision holds for all files of a project. Another patient's, or one from another folder, is another project.
ImportRequest::ClashAnswer ProjectImport::Decide(const QFileInfo& file, const QString& target, bool canAsk) {
    // The base name ends at the first dot, so "case.pr.json" and "case.stl" from one folder share
    // a key and thus an answer. The source and target folders keep projects of the same name
    // apart.
    const QString project = file.baseName(), key = file.path() + '\n' + QFileInfo(target).path() + '\n' + project;
    const auto known = m_answers.find(key);
    if (known != m_answers.end()) return *known;
    // Renaming a project to its own name is the neutral answer: the name stays, and Copy leaves
    // files that exist.
    ImportRequest::ClashAnswer answer{Clash::Rename, project};
    if (canAsk && QFileInfo::exists(target)) {
        // With nobody to ask, a clash skips the project.
        answer = m_request.onClash ? m_request.onClash(project) : ImportRequest::ClashAnswer{Clash::Skip, {}};
        // A separator or a leading dot could make the name lead to another folder or hide the
        // file. Such a name falls back to the project's own.
        const bool isName = !answer.newName.isEmpty() && !answer.newName.contains(QRegExp("[/\\\\]")) &&
                            !answer.newName.startsWith('.');
        if (answer.clash == Clash::Rename && !isName) answer.newName = project;
    }
    return *m_answers.insert(key, answer);
}

Status ProjectImport::TakeProject(const SourceFile& file, const QString& folder) {
    const QFileInfo info(file.path);
    // Already copied along with its mesh, so it isn't filed a second time as a project of its own.
    if (m_sideFiles.contains(QDir::cleanPath(file.path))) return {};
    const bool isBinary = info.suffix() == "bin";
    const QString project = info.baseName();
    const ImportRequest::ClashAnswer answer = Decide(info, folder + info.fileName(), !isBinary);
    if (answer.clash == Clash::Skip) return {};
    const bool overwrite = answer.clash == Clash::Overwrite;
    // Binary files keep their path below the source root, others just their name. A rename then
    // turns "case.pr.json" into "new.pr.json".
    QString name = isBinary ? QDir(file.root).relativeFilePath(file.path) : info.fileName();
    if (answer.clash == Clash::Rename) name.replace(project, answer.newName);

    // A data folder is decided as a whole: one that exists is either left alone or copied over.
    if (file.kind == SourceFile::Kind::DataFolder)
        return overwrite || !QFileInfo::exists(folder + name) ? TakeFolder(file.path, folder + name) : Status();
    if (Status copied = Copy(file.path, folder + name, overwrite); !copied) return copied;
    for (const QString& side : MeshSideFiles(file.path, file.root)) {
        // A texture that several meshes name is copied with the first of them.
        if (m_sideFiles.contains(side)) continue;
        m_sideFiles.insert(side);
        if (Status copied = Copy(side, folder + QFileInfo(side).fileName(), overwrite); !copied) return copied;
    }
    // Both spellings are needed, since the plain suffix of "case.pr.json" is only "json".
    if (info.suffix() == "pr" || info.completeSuffix() == "pr.json") {
        ++m_report.projects;
        m_last = folder + name;
    }
    return {};
}

Status ProjectImport::TakeFolder(const QString& from, const QString& to) {
    QDirIterator entries(from, QDir::Files, QDirIterator::Subdirectories);
    while (entries.hasNext()) {
        const QString path = entries.next();
        // The caller has already decided about the folder, so files in it are replaced without
        // another check. Files that only the target has stay.
        if (Status copied = Copy(path, to + "/" + QDir(from).relativeFilePath(path), true); !copied) return copied;
    }
    return {};
}
