#pragma once

#include <QStringList>

/// Takes the files of background saves away when the session ends well.
class ProjectFilesJanitor {
public:
    ProjectFilesJanitor() = default;
    ProjectFilesJanitor(const ProjectFilesJanitor&) = delete;
    ~ProjectFilesJanitor();

    /// Deletes every file of that project.
    void removeFiles(const QString& folder, const QString& name) const;
    /// The files of that project are to go too. A plan that got its name in between was saved under two.
    void watchFile(const QString& folder, const QString& name);
    void clear() { WatchedFiles.clear(); }

private:
    QStringList WatchedFiles;
};
