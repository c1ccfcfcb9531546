#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "VexelCAD/io/project/TMode.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class QDomDocument;
class QDomElement;
class xLoadProject;
class xSaveProject;

/// Things that the user keeps for other patients, each in a small project of its own. Names are unique. A failure
/// leaves the folder as it was.
class ProjectStore {
public:
    struct Entry {
        QString name;
        QString file;  ///< of the project, in the folder
    };

    /// Reads the names only. Damaged files are passed over, with a line in the log.
    Status LoadDatabase(Job& job = Job::Silent());
    /// By name.
    const std::vector<Entry>& GetEntries() const { return m_entries; }
    bool Exists(const QString& name) const;
    Status Remove(const Entry& entry);

protected:
    /// `element`: of the description, which holds the entry.
    ProjectStore(QString folder, TMode mode, const char* element)
        : m_folder(std::move(folder)), m_mode(mode), m_element(element) {}
    ~ProjectStore() = default;

    using Write = std::function<void(QDomDocument& document, QDomElement& element, xSaveProject& project)>;
    using Read = std::function<bool(QDomElement& element, xLoadProject& project)>;
    /// Fails with BadInput when there is no name, or another entry has it.
    Status Add(const QString& name, const Write& write);
    /// Under another name.
    Status Replace(const Entry& entry, const QString& name, const Write& write);
    Status Open(const Entry& entry, const Read& read) const;

private:
    Status Check(const QString& name) const;
    Result<QString> WriteFiles(const QString& name, const Write& write) const;
    void Insert(Entry entry);

    QString m_folder;
    TMode m_mode;
    const char* m_element;
    std::vector<Entry> m_entries;
};
