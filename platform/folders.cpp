#include "platform/folders.h"

#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QFile>
#include <QStandardPaths>

namespace platform {

QString ConfigFolder() {
    return QStandardPaths::writableLocation(QStandardPaths::GenericConfigLocation);
}

bool MakePrivateFolder(const QString& folder) {
    return QDir().mkpath(folder) &&
           QFile::setPermissions(folder, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
}

void RemoveLeftTemporaryFiles() {
    const QString program = QFileInfo(QCoreApplication::applicationFilePath()).fileName();
    const auto isOwn = [](const QFileInfo& info) { return info.ownerId() == ::getuid(); };
    const QDir folder(QDir::tempPath());
    // Listed before the processes: whoever makes one later must be found there.
    const QFileInfoList left = folder.entryInfoList({program + "-??????", program + ".??????", "quvero-undo-??????"},
                                                    QDir::Files | QDir::Dirs | QDir::NoSymLinks | QDir::Hidden);
    for (const QFileInfo& process : QDir("/proc").entryInfoList({"[1-9]*"}, QDir::Dirs)) {
        const QString running = QFileInfo(QFile::symLinkTarget(process.filePath() + "/exe")).fileName();
        // The file of a running program may have been replaced by an update.
        const bool isProgram = running == program || running == program + " (deleted)";
        if (isProgram && isOwn(process) && process.fileName().toLongLong() != ::getpid()) return;
    }
    for (const QFileInfo& entry : left)
        if (isOwn(entry)) entry.isDir() ? QDir(entry.filePath()).removeRecursively() : QFile::remove(entry.filePath());
}

}  // namespace platform
