/*
 * Renames a group of files as a unit with the help of a plan on the disk. `Run` writes the pairs
 * to the plan, carries them out and removes it; a plan that is still there later means an
 * interruption, and `Finish` carries out what remains. Both rely on `Carry`, which passes over
 * pairs that are done and goes back when one fails.
 */
#include "VexelOpen/study/database/Renames.h"

#include <QDir>
#include <QJsonArray>
#include <QJsonDocument>
#include <filesystem>
#include <set>

#include "foundation/files/WriteFile.h"
#include "platform/flush.h"

namespace {

QString Plan(const QString& folder) {
    return folder + "/renames.pending";
}

Status Failed(const QString& path) {
    return Fail(Failure::Kind::Io, ("The file " + path + " can't be written.").toStdString());
}

bool Rename(const QString& from, const QString& to) {
    std::error_code error;
    std::filesystem::rename(from.toStdString(), to.toStdString(), error);
    return !error;
}

/// A foreign disk's plan must not reach other files of this computer.
bool IsOwn(const QString& folder, const QString& name) {
    // Cleaned first, so that "a/../../x" shows itself as "../x". For a folder named "db",
    // "../db-original-2/list" is accepted, "../other/list" and absolute paths are not.
    const QString clean = QDir::cleanPath(name);
    return QDir::isRelativePath(clean) &&
           (!clean.startsWith("..") || clean.startsWith("../" + QFileInfo(folder).fileName() + "-original"));
}

}  // namespace

// Only finds a free name, "db-original", then "db-original-2" and so on. Until the folder is made,
// another call gives the same one.
QString Renames::Kept(const QString& folder) {
    QString kept = folder + "-original";
    for (int number = 2; QFileInfo::exists(kept); ++number) kept = folder + "-original-" + QString::number(number);
    return kept;
}

void Renames::Add(const QString& from, const QString& to) {
    const QDir folder(m_folder);
    m_names.append({folder.relativeFilePath(from), folder.relativeFilePath(to)});
}

/// Done twice it does the same.
Status Renames::Carry() const {
    const QDir folder(m_folder);
    std::set<QString> changed;
    for (int i = 0; i < m_names.size(); ++i) {
        const auto& [from, to] = m_names[i];
        // Such a pair is taken as done. Take A to K and then B to A, stopped after the first: A is
        // gone, so the first pair is skipped and the second goes on. Stopped after both, the first
        // is skipped because K exists and the second because B is gone.
        if (!folder.exists(from) || folder.exists(to)) continue;
        if (!Rename(folder.filePath(from), folder.filePath(to))) {
            // Backwards, because a later rename may have taken a name that an earlier one gave up:
            // A has to become B again before K can become A.
            while (i-- > 0)
                if (folder.exists(m_names[i].second) && !folder.exists(m_names[i].first))
                    Rename(folder.filePath(m_names[i].second), folder.filePath(m_names[i].first));
            return Failed(folder.filePath(to));
        }
        // A move between folders changes both of them, so both are flushed.
        for (const QString& name : {from, to}) changed.insert(QFileInfo(folder.filePath(name)).path());
    }
    for (const QString& path : changed) platform::Flush(path.toStdString());
    return {};
}

Status Renames::Run() const {
    QJsonArray names;
    for (const auto& [from, to] : m_names) names.append(QJsonArray{from, to});
    // Has to be written before the first rename, or an interruption would leave mixed names and
    // nothing to tell which.
    if (Status written = WriteFile(Plan(m_folder), QJsonDocument(names).toJson()); !written) return written;
    platform::Flush(m_folder.toStdString());
    const Status carried = Carry();
    // Removed after a failure too, since `Carry` has gone back by then and `Finish` would
    // otherwise start the renames again.
    QFile::remove(Plan(m_folder));
    platform::Flush(m_folder.toStdString());
    return carried;
}

Status Renames::Finish(const QString& folder) {
    QFile plan(Plan(folder));
    if (!plan.exists()) return {};
    Renames renames(folder);
    if (!plan.open(QIODevice::ReadOnly)) return Failed(plan.fileName());
    // Text that isn't whole JSON gives an empty array: nothing is renamed and the plan is removed.
    for (const QJsonValue& pair : QJsonDocument::fromJson(plan.readAll()).array()) {
        const QString from = pair[0].toString(), to = pair[1].toString();
        if (IsOwn(folder, from) && IsOwn(folder, to)) renames.m_names.append({from, to});
    }
    const Status carried = renames.Carry();
    if (carried) plan.remove();
    return carried;
}
