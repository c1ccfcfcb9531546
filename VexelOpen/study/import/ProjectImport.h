#pragma once

#include <QHash>
#include <QSet>

#include "VexelOpen/study/import/SourceFiles.h"
#include "VexelOpen/study/importDir.h"

class StorageFiles;

/// Files projects with their meshes, saved pictures and documents below a study.
class ProjectImport {
public:
    ProjectImport(const ImportRequest& request, StorageFiles& storage, ImportReport& report)
        : m_request(request), m_storage(storage), m_report(report) {}

    /// `folder` is that of the receiving study. Fails only when the storage does.
    Status Take(const SourceFile& file, const QString& folder);

    /// The planning project that was filed last; empty when there was none.
    const QString& last() const { return m_last; }

private:
    Status TakeProject(const SourceFile& file, const QString& folder);
    Status TakeFolder(const QString& from, const QString& to);
    Status Copy(const QString& from, const QString& to, bool overwrite);
    ImportRequest::ClashAnswer Decide(const QFileInfo& file, const QString& target, bool canAsk);

    const ImportRequest& m_request;
    StorageFiles& m_storage;
    ImportReport& m_report;
    QHash<QString, ImportRequest::ClashAnswer> m_answers;
    QSet<QString> m_sideFiles;
    QString m_last;
};
