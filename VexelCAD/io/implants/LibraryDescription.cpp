#include "VexelCAD/io/implants/LibraryDescription.h"

#include <QDir>

#include "VexelCAD/io/meshes/MeshLoaders.h"

static const char plain[] = "config.xml", enciphered[] = "config.xxml";

QStringList FindLibraryFolders(const QStringList& folders) {
    QStringList found;
    for (const QString& folder : folders)
        for (const QFileInfo& entry : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name))
            if (const QDir own(entry.filePath()); own.exists(plain) || own.exists(enciphered)) found << own.path();
    return found;
}

std::optional<QDomDocument> ReadLibraryDescription(const QString& folder) {
    const QDir own(folder);
    QByteArray text;
    QDomDocument document;
    const bool isRead = own.exists(enciphered) ? xFileUtils::LoadEncryptedData(own.filePath(enciphered), text, "")
                                               : xFileUtils::LoadData(own.filePath(plain), text);
    if (!isRead || !document.setContent(text)) return std::nullopt;
    return document;
}
