#pragma once

#include <QString>
#include <memory>
#include <vector>

#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/io/project/xSerialize.h"

class xVisualObject;

/// Objects under one name, as lists of objects show them.
struct xObjectsSubGroup {
    QString name;
    std::vector<xVisualObject*> objects;
    bool hidden = false;  ///< lists leave them out
};

/// A workflow of the document, as the document sees it: it has a number, a step at which it stands, and objects that go
/// with it.
class xReconstructionBase : public virtual xSerialize, public virtual xUndo {
public:
    /// The name of the element that holds it in a project.
    explicit xReconstructionBase(const QString& elementName, int type = -1)
        : m_elementName(elementName), m_type(type) {}

    const QString& GetElementName() const { return m_elementName; }
    int GetType() const { return m_type; }
    int GetId() const { return m_id; }
    void SetId(int id) { m_id = id; }
    const QString& GetName() const { return m_name; }
    void SetName(const QString& name) { m_name = name; }
    int GetWizardStep() const { return m_wizardStep; }
    unsigned long long GetHash() const { return m_hash; }

    virtual bool GetDisableSave() const { return false; }
    /// What was read from the project but means nothing to this program. It is written back.
    virtual std::vector<QDomElement> GetUnknownElements() const { return {}; }
    virtual void ComputeHash() {}
    /// Whether it is built on that reconstruction, and goes with it.
    virtual bool ContainsReconstruction(int) const { return false; }
    virtual bool ContainsObject(int objectId) const = 0;
    /// Its own, which go with it; `withImported` also those that it only uses.
    virtual std::vector<xObjectsSubGroup> GetReconstructionObjects(bool withImported) const = 0;
    /// What a file export writes in place of the object; null when it is the object itself.
    virtual std::shared_ptr<xVisualObject> GetExportToFileObject(xVisualObject*) const { return nullptr; }
    /// The reconstruction whose smile design this one uses; -1 without one.
    int GetExternalSmileDesignReconstructionId() const { return m_smileDesignId; }
    void SetExternalSmileDesignReconstructionId(int id) { m_smileDesignId = id; }

protected:
    QString m_elementName, m_name;
    int m_type, m_id = -1, m_wizardStep = -1;
    int m_smileDesignId = -1;
    unsigned long long m_hash = 0;
};
