#include "platform/deepLinks.h"

#include <QDir>
#include <QProcess>
#include <QSaveFile>
#include <QStandardPaths>

namespace platform {
namespace {

constexpr char entryName[] = "quvero-links.desktop";

/// A program's path as the Exec key of a desktop entry wants it.
QString Quoted(QString path) {
    for (const char* special : {"\\", "\"", "`", "$"}) path.replace(special, QString("\\") + special);
    path.replace("\\", "\\\\");  // the entry's own escapes come on top
    path.replace("%", "%%");
    return '"' + path + '"';
}

}  // namespace

bool RegisterDeepLinks(const QString& program) {
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::ApplicationsLocation);
    const QString entry = QString(
                              "[Desktop Entry]\n"
                              "Type=Application\n"
                              "Name=Quvero\n"
                              "NoDisplay=true\n"
                              "Exec=%1 %u\n"
                              "MimeType=x-scheme-handler/%2;\n")
                              .replace("%1", Quoted(program))
                              .replace("%2", deepLinkScheme);
    QDir().mkpath(folder);
    QSaveFile file(QDir(folder).filePath(entryName));
    if (!file.open(QFile::WriteOnly) || file.write(entry.toUtf8()) < 0 || !file.flush() || !file.commit()) return false;
    // Without this tool the desktop still offers the program, since the entry names the scheme.
    QProcess::startDetached("xdg-mime", {"default", entryName, QString("x-scheme-handler/") + deepLinkScheme});
    return true;
}

bool IsDeepLink(const QString& argument) {
    return argument.startsWith("qv-", Qt::CaseInsensitive) && argument.contains("://");
}

QStringList WithoutSecrets(QStringList arguments) {
    for (QString& argument : arguments) {
        if (!IsDeepLink(argument)) continue;
        const int path = argument.indexOf('/', argument.indexOf("://") + 3);
        if (path >= 0) argument = argument.left(path) + "/...";
    }
    return arguments;
}

}  // namespace platform
