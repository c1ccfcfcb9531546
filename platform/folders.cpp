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
        // Not by its file, which an update may have replaced and renamed while the program runs.
        QFile running(process.filePath() + "/comm");
        constexpr int most = 15;  // letters that the system keeps
        const bool isProgram =
            running.open(QIODevice::ReadOnly) && running.readAll().trimmed() == program.toLocal8Bit().left(most);
        if (isProgram && isOwn(process) && process.fileName().toLongLong() != ::getpid()) return;
    }
    for (const QFileInfo& entry : left)
        if (isOwn(entry)) entry.isDir() ? QDir(entry.filePath()).removeRecursively() : QFile::remove(entry.filePath());
}

}  // namespace platform
