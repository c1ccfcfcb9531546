/*
 * Keeps one QSettings object behind a mutex and lets its presence and the damage mark decide what
 * a call may do. The folder has to be set before Open, which reads the file and records damage.
 * From then on lookups work with whatever was legible, while Write and Sync leave a damaged file
 * alone. Close drops both the object and the mark, so that the next Open judges the file afresh.
 */
#include "foundation/settings/Settings.h"

#include <QFileInfo>
#include <QSettings>

namespace {
// Without a group the key stands alone, which an INI file holds under [General].
QString FullKey(const QString& group, const QString& key) {
    return group.isEmpty() ? key : group + '/' + key;
}
}  // namespace

Settings::Settings() = default;
Settings::~Settings() = default;

// Takes no lock: Open and Write call it while they hold the mutex, which can't be locked twice by
// one thread.
QString Settings::FilePath() const {
    return m_folder + "options.ini";
}

void Settings::SetFolder(const QString& folder) {
    const std::lock_guard lock(m_mutex);
    m_folder = folder;
}

QString Settings::Folder() const {
    const std::lock_guard lock(m_mutex);
    return m_folder;
}

Status Settings::Open() {
    const std::lock_guard lock(m_mutex);
    if (!m_file) {
        m_file = std::make_unique<QSettings>(FilePath(), QSettings::IniFormat);
        m_file->allKeys();  // parses every section; QSettings would drop the faulty lines at the next write
        m_damaged = m_file->status() != QSettings::NoError;
    }
    if (!m_damaged) return {};
    return Fail(Failure::Kind::BadFile, "The settings file \"" + m_file->fileName().toStdString() +
                                            "\" is damaged or can't be read. Changes to the settings won't be saved.");
}

void Settings::Close() {
    const std::lock_guard lock(m_mutex);
    // Destroying the QSettings object also writes its pending changes.
    m_file.reset();
    m_damaged = false;
}

Status Settings::Sync() {
    const std::lock_guard lock(m_mutex);
    // Closed or damaged settings count as success, since there is nothing that may be saved.
    if (!m_file || m_damaged) return {};
    m_file->sync();
    if (m_file->status() == QSettings::NoError) return {};
    return Fail(Failure::Kind::Io, "The settings can't be saved to \"" + m_file->fileName().toStdString() + "\".");
}

Settings::State Settings::state() const {
    const std::lock_guard lock(m_mutex);
    if (!m_file) return State::Closed;
    return m_damaged ? State::Damaged : State::Open;
}

bool Settings::Has(const QString& group, const QString& key) const {
    const std::lock_guard lock(m_mutex);
    return m_file && m_file->contains(FullKey(group, key));
}

bool Settings::HasSection(const QString& group) const {
    const std::lock_guard lock(m_mutex);
    return m_file && m_file->childGroups().contains(group);
}

QVariant Settings::Value(const QString& group, const QString& key, const QVariant& fallback) const {
    const std::lock_guard lock(m_mutex);
    return m_file ? m_file->value(FullKey(group, key), fallback) : fallback;
}

bool Settings::Write(const QString& group, const QString& key, const QVariant& value) {
    const std::lock_guard lock(m_mutex);
    // Without the check for the file, QSettings would create a new one at its next sync.
    if (!m_file || m_damaged || !QFileInfo::exists(FilePath())) return false;
    m_file->setValue(FullKey(group, key), value);
    return true;
}

QSettings* Settings::Raw() const {
    const std::lock_guard lock(m_mutex);
    // The object still belongs to Settings, so the pointer is valid only until Close. The lock
    // covers fetching it, not its use.
    return m_damaged ? nullptr : m_file.get();
}
