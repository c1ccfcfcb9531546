#pragma once

#include <QString>
#include <memory>
#include <vector>

#include "foundation/Job.h"
#include "foundation/Result.h"

class xMeshLabel;

/// The objects that the user keeps for other patients, each in a small project of its own. Names are unique. A failure
/// leaves the folder as it was.
class xCustomObjectsDatabase {
public:
    struct Entry {
        QString name;
        QString file;  ///< of the project, in the folder
    };

    explicit xCustomObjectsDatabase(QString folder) : m_folder(std::move(folder)) {}

    /// Reads the names only. Damaged files are passed over, with a line in the log.
    Status LoadDatabase(Job& job = Job::Silent());
    /// By name.
    const std::vector<Entry>& GetCustomObjectsLibraries() const { return m_entries; }
    bool Exists(const QString& name) const;
    /// With its colours, and its place in the patient that it comes from.
    Result<std::shared_ptr<xMeshLabel>> GetMeshLabel(const Entry& entry) const;

    /// Fails with BadInput when there is no name, or another object has it.
    Status AddObject(const QString& name, const xMeshLabel& object);
    Status RenameObject(const Entry& entry, const QString& name);
    Status RemoveObject(const Entry& entry);

private:
    Status Check(const QString& name) const;
    Result<QString> Write(const QString& name, const xMeshLabel& object) const;
    void Insert(Entry entry);

    QString m_folder;
    std::vector<Entry> m_entries;
};
