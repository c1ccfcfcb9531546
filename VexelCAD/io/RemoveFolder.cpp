/*
 * Renames the folder to a free hidden name beside it, such as .Screws.0 for Screws, and only then
 * deletes its contents.
 */
#include "VexelCAD/io/RemoveFolder.h"

#include <QDir>

bool xFileUtils::RemoveFolder(const QString& folder) {
    const QFileInfo own(QDir::cleanPath(folder));
    QString hidden;
    for (int n = 0; n == 0 || QFileInfo::exists(hidden); ++n)
        hidden = QString("%1/.%2.%3").arg(own.path(), own.fileName()).arg(n);
    if (!QDir().rename(own.filePath(), hidden)) return false;
    QDir(hidden).removeRecursively();
    return true;
}
