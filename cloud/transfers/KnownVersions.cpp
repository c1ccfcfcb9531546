/*
 * Keeps, per account, the last version that this computer and the cloud had in common, in a JSON
 * file below the home folder. The constructor loads it, Note changes an entry and writes the whole
 * map back, and Compare sets an entry against the two present copies. One mutex guards the map.
 */
#include "cloud/transfers/KnownVersions.h"

#include <QCryptographicHash>
#include <QDir>
#include <QFile>
#include <QJsonDocument>

#include "cloud/json.h"
#include "foundation/files/WriteFile.h"
#include "foundation/paths/Paths.h"

KnownVersions::KnownVersions(const QString& account, const QString& user) : user(user) {
    // A hash, cut to 24 hex digits, gives a valid file name whatever characters the account
    // contains.
    const QByteArray hash = QCryptographicHash::hash(account.toUtf8(), QCryptographicHash::Sha256).toHex().left(24);
    m_path = HOMEDIR + "cloud/" + hash + ".json";
    QFile file(m_path);
    if (file.open(QIODevice::ReadOnly)) ssc::FromJson(QJsonDocument::fromJson(file.readAll()).object(), m_versions);
}

KnownVersions::Version KnownVersions::Find(const QString& study, const QString& file) const {
    const std::lock_guard lock(m_mutex);
    // An unknown project gives an empty Version without adding an entry. Compare then reports Both
    // unless the contents are equal.
    return m_versions.value(study + '/' + file);
}

Status KnownVersions::Note(const QString& study, const QString& file, const Version& version) {
    // Held until the file is written, so that two threads can't store their maps in the wrong
    // order.
    const std::lock_guard lock(m_mutex);
    m_versions[study + '/' + file] = version;
    if (!QDir().mkpath(QFileInfo(m_path).path()))
        return Fail(Failure::Kind::Io, "The folder can't be written: " + QFileInfo(m_path).path().toStdString());
    const QByteArray text = QJsonDocument(ssc::ToJson(m_versions).toObject()).toJson();
    return WriteFile(m_path, {text.constData(), static_cast<std::size_t>(text.size())});
}

KnownVersions::Change KnownVersions::Compare(const QString& study, const ssc::ProjectFile& file,
                                             const QString& content) const {
    if (!content.isEmpty() && content == file.content()) return Change::None;
    // Find takes the lock itself; holding it here would block forever, since the mutex isn't
    // recursive.
    const Version known = Find(study, file.name);
    const int here = known.content.isEmpty() || known.content != content;
    const int there = known.changeDate != file.file.changeDate;
    // The sum matches the values of Change: 1 for here and 2 for there, so both give 3.
    return static_cast<Change>(here + 2 * there);
}
