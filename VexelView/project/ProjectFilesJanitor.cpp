#include "VexelView/project/ProjectFilesJanitor.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>

#include "foundation/projects/ProjectFileSuffixes.h"

static QStringList FilesOf(const QString& folder, const QString& name) {
    QStringList files;
    for (const QString& suffix : ProjectFileSuffixes::GetAllProjectSaveFileSuffixes())
        files << QString("%1/%2.%3").arg(folder, name, suffix);
    return files;
}

static void Delete(const QStringList& files) {
    for (const QString& file : files) {
        if (QFileInfo(file).isDir())
            QDir(file).removeRecursively();
        else
            QFile::remove(file);
    }
}

ProjectFilesJanitor::~ProjectFilesJanitor() {
    Delete(WatchedFiles);
}

void ProjectFilesJanitor::removeFiles(const QString& folder, const QString& name) const {
    Delete(FilesOf(folder, name));
}

void ProjectFilesJanitor::watchFile(const QString& folder, const QString& name) {
    for (const QString& file : FilesOf(folder, name)) {
        if (!WatchedFiles.contains(file)) WatchedFiles << file;
    }
}
