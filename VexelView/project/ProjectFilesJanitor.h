#pragma once

#include <QStringList>

/// Takes the files of the last background save away when the session ends well.
class ProjectFilesJanitor {
public:
    ProjectFilesJanitor() = default;
    ProjectFilesJanitor(const ProjectFilesJanitor&) = delete;
    ~ProjectFilesJanitor();

    /// Deletes every file of that project.
    void removeFiles(const QString& folder, const QString& name) const;
    /// From now on the files of that project are the ones to delete.
    void watchFile(const QString& folder, const QString& name);
    void clear() { WatchedFiles.clear(); }

private:
    QStringList WatchedFiles;
};
