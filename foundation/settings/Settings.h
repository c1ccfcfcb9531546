#pragma once

#include <QString>
#include <QVariant>
#include <memory>
#include <mutex>
#include <optional>

#include "foundation/Result.h"

class QSettings;

/// The user's preferences: `options.ini` in one folder. Any thread may read and write.
class Settings {
public:
    enum class State {
        Closed,
        Open,
        Damaged,  ///< what is legible can be read; the file is left alone until it is repaired
    };

    Settings();
    ~Settings();

    /// `folder` ends with a separator. An open file stays open until Close.
    void SetFolder(const QString& folder);
    QString Folder() const;

    /// Does nothing when open. Fails when the file is damaged or may not be read; a missing file is
    /// no failure.
    Status Open();
    void Close();
    /// Writes pending changes now.
    Status Sync();
    State state() const;

    bool Has(const QString& group, const QString& key) const;
    /// Top-level groups only; upper and lower case differ.
    bool HasSection(const QString& group) const;
    QVariant Value(const QString& group, const QString& key, const QVariant& fallback) const;
    /// False, with nothing written, unless the settings are open and `options.ini` exists.
    bool Write(const QString& group, const QString& key, const QVariant& value);

    /// The object behind an undamaged open file, else null. For the GUI thread.
    QSettings* Raw() const;

    /// The switch for scaling the interface to the screen; none until it is first set.
    std::optional<int> adjustment;

private:
    QString FilePath() const;

    mutable std::mutex m_mutex;
    QString m_folder;
    std::unique_ptr<QSettings> m_file;
    bool m_damaged = false;
};
