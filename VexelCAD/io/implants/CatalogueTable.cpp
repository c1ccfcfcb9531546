/*
 * Looks for a table in a list of folders, in their order, and splits it into rows of cells. The
 * first file that can be loaded ends the search, even if it holds nothing but its header.
 */
#include "VexelCAD/io/implants/CatalogueTable.h"

#include <QCoreApplication>
#include <QDir>

#include "VexelCAD/io/meshes/MeshLoaders.h"
#include "foundation/paths/folders.h"

std::vector<QStringList> ReadCatalogueTable(const QString& name, const QStringList& folders) {
    for (const QString& folder : folders) {
        const QString path = folder + '/' + name;
        QByteArray text;
        // Deciphering is tried first and plain reading is the fallback. If both fail, the next
        // folder gets its turn.
        if (!QFile::exists(path) ||
            !(xFileUtils::LoadEncryptedData(path, text, {}) || xFileUtils::LoadData(path, text)))
            continue;
        std::vector<QStringList> rows;
        for (const QString& line : QString::fromUtf8(text).split('\n', Qt::SkipEmptyParts))
            rows.push_back(line.trimmed().split(';'));
        if (!rows.empty()) rows.erase(rows.begin());
        return rows;
    }
    return {};
}

QStringList CatalogueTableFolders() {
    return {QString::fromStdString(getCADAssetDir()),
            QDir(QCoreApplication::applicationDirPath()).filePath("../Resources")};
}
