#include "VexelCAD/io/assets/ImplantLibraryXml.h"

#include <QDomDocument>
#include <QTemporaryFile>

QString xFileUtils::PrepareImplantLibraryXmlForEncryption(const QString& path, QTemporaryFile& copy) {
    QFile file(path);
    QDomDocument document;
    if (!file.open(QFile::ReadOnly) || !document.setContent(&file)) return path;
    if (document.documentElement().tagName() != "ImplantLibraryEntry") return path;
    bool isChanged = false;
    for (const auto& [old, name] : {std::pair("ClosedSupportFileName", "SupportFileName"),
                                    {"ClosedSupportFilename", "SupportFilename"}}) {
        const QDomNodeList found = document.elementsByTagName(old);
        while (!found.isEmpty()) {
            found.at(0).toElement().setTagName(name);
            isChanged = true;
        }
    }
    if (!isChanged || !copy.open()) return path;
    const QByteArray text = document.toByteArray(1);
    const bool isWhole = copy.write(text) == text.size() && copy.flush();
    copy.close();
    return isWhole ? copy.fileName() : path;
}
