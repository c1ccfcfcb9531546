#pragma once

#include <QDomDocument>
#include <memory>

class xLoadProject;
class xSaveProject;

/// An object that is stored in CAD projects.
class xSerialize {
public:
    virtual ~xSerialize() = default;

    /// Reads one child element; false ends the reading. `project` is null for plain XML.
    virtual bool ReadOnElement(QDomElement& element, xLoadProject* project) = 0;
    /// Appends the object's element to the parent.
    virtual QDomElement WriteData(QDomDocument& document, QDomElement& parent, xSaveProject* project) = 0;
    /// Called once after all elements were read.
    virtual void OnReadFinished(xLoadProject* project);

    /// Reads every element directly below `node`, a document or an element.
    template <class Node>
    bool ReadData(Node& node, xLoadProject* project, bool finish) {
        return ReadChildren(node, project, finish);
    }

    /// A project that holds only this object. Saving also closes the project; both say false on any failure.
    bool Load(const std::unique_ptr<xLoadProject>& project);
    bool Save(const std::unique_ptr<xSaveProject>& project, const QString& name);

private:
    bool ReadChildren(QDomNode& node, xLoadProject* project, bool finish);
};
