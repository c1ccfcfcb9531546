#pragma once

#include <QVariantMap>
#include <map>
#include <memory>

#include "VexelCAD/document/drawing/xRenderProperty.h"
#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/io/project/xSerialize.h"

/// What a tool is started with, by name.
class xObject {
public:
    QVariant GetProperty(const QString& name) const { return m_properties.value(name); }
    void SetProperty(const QString& name, const QVariant& value) { m_properties[name] = value; }

private:
    QVariantMap m_properties;
};

/// Work that tools left, to be continued later.
using ToolData = std::map<TTool, std::unique_ptr<xSerialize>>;

/// A tool, as the input mode sees it. Its records in the history belong to it and leave with it.
class xToolBase : public xUndo, public xRenderProperty {
public:
    /// The owner of its records: itself, or the inner tool that does the work.
    virtual xUndo* GetUndoWidget() { return this; }
    /// The history then overlooks it when it decides what can be undone.
    virtual bool IgnoreUndoWidget() const { return false; }
    /// Work to be continued when the tool is started again, also in another session; null when there is none.
    virtual std::unique_ptr<xSerialize> SaveData() { return nullptr; }
    virtual void SetToolLayer(TToolLayer layer) { m_toolLayer = layer; }
    TToolLayer GetToolLayer() const { return m_toolLayer; }

protected:
    TToolLayer m_toolLayer = TToolLayer::Default;
};
