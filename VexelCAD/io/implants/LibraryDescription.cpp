/*
 * Finds the folders that hold a library description and reads the description of one of them. The
 * search walks down from each given folder, and reading checks a signature before it loads and
 * parses the text. A caller passes the paths found by the first step to the second.
 */
#include "VexelCAD/io/implants/LibraryDescription.h"

#include <QCryptographicHash>
#include <QDir>

#include "VexelCAD/io/ReadXml.h"
#include "VexelCAD/io/meshes/MeshLoaders.h"

static const char plain[] = "config.xml", enciphered[] = "config.xxml";

QStringList FindLibraryFolders(const QStringList& folders) {
    QStringList found;
    for (const QString& folder : folders)
        for (const QFileInfo& entry : QDir(folder).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot, QDir::Name)) {
            if (const QDir own(entry.filePath()); own.exists(plain) || own.exists(enciphered)) found << own.path();
            if (!entry.isSymLink()) found << FindLibraryFolders({entry.filePath()});  // a link may lead back up
        }
    // Given folders may lie inside each other, which would list a library twice.
    found.removeDuplicates();
    return found;
}

/// Makers may sign a file: beside it lies its digest, enciphered. Files without one count as they are.
static bool IsAsSigned(const QString& path) {
    const QString signature = path + ".signature";
    if (!QFile::exists(signature)) return true;
    QByteArray data, digest;
    // The digest is taken over the bytes as they lie on disk, so an enciphered description is
    // hashed before it is deciphered. It is compared as lower-case hexadecimal text.
    return xFileUtils::LoadData(path, data) && xFileUtils::LoadEncryptedData(signature, digest, "") &&
           digest == QCryptographicHash::hash(data, QCryptographicHash::Sha256).toHex();
}

std::optional<QDomDocument> ReadLibraryDescription(const QString& folder) {
    const QDir own(folder);
    // When both forms are there, the enciphered one wins, and it is its signature that counts.
    const bool isEnciphered = own.exists(enciphered);
    const QString path = own.filePath(isEnciphered ? enciphered : plain);
    QByteArray text;
    const bool isRead = IsAsSigned(path) && (isEnciphered ? xFileUtils::LoadEncryptedData(path, text, "")
                                                          : xFileUtils::LoadData(path, text));
    return isRead ? ReadXml(text) : std::nullopt;
}
