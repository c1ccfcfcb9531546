#pragma once

#include <QString>
#include <mutex>
#include <vector>

#include "foundation/Result.h"

/// Copies into the storage of the patient database. Only the user can read them.
class StorageFiles {
public:
    /// Takes everything back unless `Keep` was called.
    ~StorageFiles();

    /// The copy appears under its name when it is complete. A file that is there is replaced.
    Status Copy(const QString& from, const QString& to);
    /// Waits until the disk has all copies. Nothing may name them before.
    Status Flush() const;
    void Keep();

    static Status MakeFolder(const QString& folder);

private:
    std::mutex m_mutex;
    struct Copied {
        QString file;
        bool hasOld;  ///< the replaced file waits beside it
    };
    std::vector<Copied> m_copied;
};
