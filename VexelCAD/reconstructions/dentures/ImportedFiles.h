#pragma once

#include <QByteArray>
#include <QString>
#include <map>
#include <memory>

class QDomDocument;
class QDomElement;
class xLoadProject;
class xSaveProject;

/// The files that a denture was imported from, by their names. Projects keep them, and exports write them again.
struct ImportedFiles {
    std::shared_ptr<const std::map<QString, QByteArray>> all;

    bool operator==(const ImportedFiles&) const = default;
    void Write(QDomDocument& document, QDomElement& parent, const char* name, xSaveProject* project) const;
    void Read(const QDomElement& element, xLoadProject* project);
};
