/*
 * Keeps a library folder's version in a small JSON file inside it; a missing or unreadable file
 * reads as an empty version.
 */
#include "foundation/cloud/LibraryVersion.h"

#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>

namespace {
constexpr char fileName[] = "/resource_info.txt", key[] = "changeDate";
}

QString LibraryVersion(const QString& folder) {
    QFile file(folder + fileName);
    return file.open(QIODevice::ReadOnly) ? QJsonDocument::fromJson(file.readAll())[key].toString() : QString();
}

bool NoteLibraryVersion(const QString& folder, const QString& version) {
    QFile file(folder + fileName);
    // Flushing brings out write errors that buffering would hide.
    return file.open(QIODevice::WriteOnly) && file.write(QJsonDocument(QJsonObject{{key, version}}).toJson()) > 0 &&
           file.flush();
}
