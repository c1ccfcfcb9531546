/*
 * Packs files into a zip inside a temporary folder that deletes itself unless the archive
 * succeeded, so a failure leaves nothing behind.
 */
#include "foundation/reports/CompressUtil.h"

#include <QTemporaryDir>

#include "foundation/archive/ArchiveUtil.h"

std::optional<QString> CompressUtil::CompressQVProjectFiles(const std::vector<std::string>& files) {
    QTemporaryDir folder;
    const QString path = folder.filePath("archive.zip");
    if (!folder.isValid() || !ArchiveUtil::archivePaths(ArchiveUtil::ArchiveType::Zip, files, path.toStdString(), {}))
        return std::nullopt;
    folder.setAutoRemove(false);
    return path;
}
