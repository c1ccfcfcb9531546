/*
 * Copies what the user's folder lacks from the folder of the installed settings, then sets the
 * paths and opens the settings there.
 */
#include "app/StartFolders.h"

#include <QDir>
#include <QSettings>

#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/Settings.h"
#include "platform/folders.h"

namespace {

/// What is there already stays as the user left it.
void CopyMissing(const QString& from, const QString& to) {
    platform::MakePrivateFolder(to);
    for (const QFileInfo& entry : QDir(from).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot)) {
        const QString target = to + '/' + entry.fileName();
        // A copy takes over the permissions of its source, so a read-only installed file has to be
        // made writable for its new owner.
        if (entry.isDir())
            CopyMissing(entry.filePath(), target);
        else if (!QFile::exists(target) && QFile::copy(entry.filePath(), target))
            QFile::setPermissions(target, QFile::ReadOwner | QFile::WriteOwner);
    }
}

}  // namespace

Status OpenUserData(Context& context, const QString& home) {
    // Names are appended directly, so `home` must end with a slash.
    if (!QFile::exists(home + "options.ini") || !QFile::exists(home + "3D_Templates"))
        CopyMissing(QFileInfo(getInstalledSettingsFile()).path(), home);
    context.paths().setHome(home);
    const QSettings database(home + "database.set", QSettings::IniFormat);
    // Without an entry, a home of /home/a/quvero/ gives /home/a/Quvero50-DB.
    context.paths().setDatabase(
        QDir::cleanPath(QDir(database.value("DataBase/Path", home + "../Quvero50-DB/").toString()).absolutePath()));
    context.settings().SetFolder(home);
    return context.settings().Open();
}
