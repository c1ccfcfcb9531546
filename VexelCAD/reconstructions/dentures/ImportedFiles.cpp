/*
 * Saves the imported files in a project and restores them: the contents go into byte blocks, and
 * XML elements tell the block and name of each.
 */
#include "VexelCAD/reconstructions/dentures/ImportedFiles.h"

#include <QFileInfo>

#include "VexelCAD/io/project/xSaveProject.h"
#include "VexelCAD/io/project/xSerializeLibrary.h"

void ImportedFiles::Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const {
    // Without files no element is made, so there is nothing to find on reading.
    if (!all || all->empty() || !project) return;
    QDomElement list = parent.appendChild(document.createElement(name)).toElement();
    list.setAttribute("Count", static_cast<int>(all->size()));
    for (const auto& [file, content] : *all) {
        const long long block = project->AddByteArray(content);
        QDomElement one = xSerializeLibrary::WriteArray(document, list, "ImportedFile", &block, 1);
        // Base64 of the UTF-8 name lets any character pass through the attribute; Read undoes
        // both.
        one.setAttribute("FileName", QString::fromLatin1(file.toUtf8().toBase64()));
    }
}

void ImportedFiles::Read(const QDomElement& element, xLoadProject* project) {
    std::map<QString, QByteArray> files;
    for (QDomElement one = element.firstChildElement("ImportedFile"); !one.isNull();
         one = one.nextSiblingElement("ImportedFile")) {
        // They are written again beside other exports, and nowhere else.
        const QString file =
            QFileInfo(QString::fromUtf8(QByteArray::fromBase64(one.attribute("FileName").toLatin1()))).fileName();
        QByteArray content;
        // An entry without a name or readable content is skipped, and the others still load.
        if (!file.isEmpty() && project && xSerializeLibrary::ReadByteArray(one, content, project))
            files.emplace(file, content);
    }
    // When nothing could be read, what was held before stays.
    if (!files.empty()) all = std::make_shared<const std::map<QString, QByteArray>>(std::move(files));
}
