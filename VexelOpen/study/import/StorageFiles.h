#pragma once

#include <QString>
#include <mutex>
#include <set>

#include "foundation/Result.h"

/// Copies into the storage of the patient database. Only the user can read them.
class StorageFiles {
public:
    explicit StorageFiles(QString database) : m_database(std::move(database)) {}
    /// Takes everything back unless `Keep` was called.
    ~StorageFiles();

    /// The copy appears under its name when it is complete. A file that is there stays until `Keep` replaces it.
    Status Copy(const QString& from, const QString& to);
    /// Waits until the disk has all copies. Nothing may name them before.
    Status Flush() const;
    /// After a failure the files that were there before are still there, all of them. New ones stay in any case: the
    /// lists name them by now.
    Status Keep();

    static Status MakeFolder(const QString& folder);

private:
    const QString m_database;
    std::mutex m_mutex;
    std::set<QString> m_copied;
    std::set<QString> m_replaced;  ///< names of files whose new content waits beside them
};
