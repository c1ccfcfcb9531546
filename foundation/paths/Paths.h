#pragma once

#include <QObject>
#include <QString>
#include <mutex>

#include "foundation/Context.h"

/// The folders that this run works in, each with a separator at its end. Any thread may read them.
class Paths : public QObject {
    Q_OBJECT

public:
    /// The user's data: settings, asset libraries, temporary files.
    QString home() const;
    void setHome(const QString& folder);
    /// The patient database.
    QString database() const;
    void setDatabase(const QString& folder);

signals:
    void changed();

private:
    QString Get(const QString& folder) const;
    void Set(QString& folder, const QString& value);

    mutable std::mutex m_mutex;
    QString m_home;
    QString m_database;
};

namespace qv::internals {
QString HomeFolder();
QString DatabaseFolder();
}  // namespace qv::internals

/// Short names for reading; `Context::paths()` sets them.
inline constexpr SharedTextName<&qv::internals::HomeFolder> HOMEDIR;
inline constexpr SharedTextName<&qv::internals::DatabaseFolder> HOMEDIR_DB;
