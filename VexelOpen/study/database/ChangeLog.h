#pragma once

#include <QFile>
#include <functional>

#include "VexelOpen/study/DatabaseChange.h"
#include "foundation/Result.h"

/// Changes that aren't in the list files yet, in the order in which they were made. A change costs only what
/// it writes, however long the lists are, and one that was cut off by a crash is no change.
class ChangeLog {
public:
    static QString Name() { return "changes.log"; }

    /// Hands over every whole change of the folder's log.
    static Status Replay(const QString& folder, const std::function<void(const DatabaseChange&)>& apply);

    /// Goes on behind the last whole change.
    Status Open(const QString& folder);
    /// The change is on the disk, or the log is as it was.
    Status Append(const DatabaseChange& change);
    bool isEmpty() const { return m_end == 0; }
    /// After the list files hold everything.
    void Clear();

private:
    static qint64 Read(QFile& file, const std::function<void(const DatabaseChange&)>& apply);

    QFile m_file;
    qint64 m_end = 0;
};
