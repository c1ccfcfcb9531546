/*
 * Renames two tags in a library entry and writes the result to a temporary file, leaving the
 * source untouched. A file that can't be read as XML or has another root is returned by its own
 * name.
 */
#include "VexelCAD/io/assets/ImplantLibraryXml.h"

#include <QDomDocument>
#include <QTemporaryFile>

#include "VexelCAD/io/ReadXml.h"

QString xFileUtils::PrepareImplantLibraryXmlForEncryption(const QString& path, QTemporaryFile& copy) {
    auto document = ReadXmlFile(path);
    if (!document || document->documentElement().tagName() != "ImplantLibraryEntry") return path;
    bool isChanged = false;
    for (const auto& [old, name] :
         {std::pair("ClosedSupportFileName", "SupportFileName"), {"ClosedSupportFilename", "SupportFilename"}}) {
        // The list doesn't notice new names.
        const QDomNodeList found = document->elementsByTagName(old);
        for (int i = 0; i < found.size(); ++i) found.at(i).toElement().setTagName(name);
        isChanged = isChanged || !found.isEmpty();
    }
    if (!isChanged) return path;
    if (!copy.open()) return {};
    const QByteArray text = document->toByteArray(1);
    const bool isWhole = copy.write(text) == text.size() && copy.flush();
    copy.close();
    // The temporary file usually vanishes with its object, so copy has to live as long as this
    // name is used.
    return isWhole ? copy.fileName() : QString();
}
