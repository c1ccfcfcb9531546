/*
 * Asks the file manager over D-Bus to select the path, and falls back to opening the folder that
 * holds it, or the path itself if it is a folder.
 */
#include "platform/fileManager.h"

#include <QDBusConnection>
#include <QDBusMessage>
#include <QDesktopServices>
#include <QFileInfo>
#include <QUrl>

bool platform::RevealInFileManager(const QString& path) {
    const QFileInfo info(path);
    if (!info.exists()) return false;
    auto call = QDBusMessage::createMethodCall("org.freedesktop.FileManager1", "/org/freedesktop/FileManager1",
                                               "org.freedesktop.FileManager1", "ShowItems");
    const QString url = QUrl::fromLocalFile(info.absoluteFilePath()).toString(QUrl::FullyEncoded);
    call << QStringList{url} << QString();
    const QDBusConnection bus = QDBusConnection::sessionBus();
    // Waits two seconds at most; an error reply or a timeout isn't a ReplyMessage and leads to the
    // fallback.
    if (bus.isConnected() && bus.call(call, QDBus::Block, 2000).type() == QDBusMessage::ReplyMessage) return true;
    // Not every file manager can select; all can open a folder.
    return QDesktopServices::openUrl(QUrl::fromLocalFile(info.isDir() ? info.absoluteFilePath() : info.absolutePath()));
}
