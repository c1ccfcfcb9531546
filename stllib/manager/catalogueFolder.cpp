/*
 * Finds one catalogue file by going down level by level, then picks the folder with the most
 * meshes, at or below the file's own. The highest level with a JSON file decides: one is the
 * catalogue, several are an error, and deeper ones aren't looked at.
 */
#include "stllib/manager/catalogueFolder.h"

#include <QDir>
#include <QDirIterator>
#include <QFileInfo>

namespace stllib {

namespace {

const QStringList kMeshes = {QStringLiteral("*.stl")};
// Links aren't followed, since one that leads to a folder above would keep the search going in
// circles.
constexpr auto kInside = QDir::Dirs | QDir::NoDotAndDotDot | QDir::NoSymLinks;

/// The folder with the most meshes, at or below this one.
QString MeshFolder(const QString& folder) {
    QString best = folder;
    uint most = QDir(folder).entryList(kMeshes, QDir::Files).size();
    for (QDirIterator below(folder, kInside, QDirIterator::Subdirectories); below.hasNext();) {
        const QString candidate = below.next();
        const uint count = QDir(candidate).entryList(kMeshes, QDir::Files).size();
        // Only a greater count wins. With 3 meshes beside the catalogue and 3 in a folder below,
        // the upper one stays.
        if (count > most) best = candidate, most = count;
    }
    return best;
}

}  // namespace

::Result<CatalogueFolder> findCatalogue(const QString& folder) {
    QStringList level = {folder};
    while (!level.isEmpty()) {
        QStringList catalogues, next;
        for (const QString& path : level) {
            const QDir dir(path);
            for (const QString& name : dir.entryList({QStringLiteral("*.json")}, QDir::Files))
                catalogues.append(dir.filePath(name));
            for (const QString& name : dir.entryList(kInside)) next.append(dir.filePath(name));
        }
        if (catalogues.size() == 1)
            return CatalogueFolder{catalogues.front(), MeshFolder(QFileInfo(catalogues.front()).path())};
        if (!catalogues.isEmpty()) return Fail(Failure::Kind::BadInput, "There are several catalogues in the folder.");
        level = next;
    }
    return Fail(Failure::Kind::NotFound, "There is no catalogue in the folder.");
}

}  // namespace stllib
