/*
 * Builds both paths without checking that the folders exist; callers have to expect absent ones.
 */
#include "VexelCAD/io/LibraryFolders.h"

#include <QCoreApplication>
#include <QDir>

#include "foundation/paths/folders.h"

QStringList LibraryFolders(const QString& sort) {
    return {QDir(QCoreApplication::applicationDirPath()).filePath("../Resources/" + sort),
            QString::fromStdString(getCADAssetDir()) + '/' + sort};
}
