#pragma once

#include <QMap>
#include <QString>
#include <mutex>

#include "cloud/records.h"
#include "foundation/Result.h"

/// Which version of each project the server and this computer had in common last. What has changed since, and where,
/// follows from that; no clock decides. Any thread may call.
class KnownVersions {
public:
    /// Those of this account (`ssc::Client::account`), from the disk. `user` is his name.
    explicit KnownVersions(const QString& account, const QString& user = {});
    const QString user;

    struct Version {
        QString changeDate;  ///< the server's
        QString content;     ///< `ContentOfProject`; empty when the copies were never the same
        static void Fields(auto&& field) {
            field("changeDate", &Version::changeDate);
            field("content", &Version::content);
        }
    };
    Version Find(const QString& study, const QString& file) const;
    Status Note(const QString& study, const QString& file, const Version& version);

    enum class Change { None = 0, Here = 1, There = 2, Both = 3 };
    /// `content` is that of the copy on this computer.
    Change Compare(const QString& study, const ssc::ProjectFile& file, const QString& content) const;

private:
    QString m_path;
    mutable std::mutex m_mutex;
    QMap<QString, Version> m_versions;
};
