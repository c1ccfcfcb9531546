#pragma once

#include <vtkSmartPointer.h>

#include <optional>

#include "VexelCAD/document/drawing/xColor.h"
#include "VexelCAD/document/drawing/xRenderProperty.h"
#include "VexelCAD/document/observers/xUndoStack.h"

class IxObjectsChangeEvent;
class vtkMatrix4x4;
class xVisualObject;

/// Changes of single properties. Making a record makes the change, except for the transform's: make that one before
/// the object moves.
class xVisualObjectUndo : public xUndoData {
public:
    void OnUndo() override { Swap(false); }
    void OnRedo() override { Swap(false); }

protected:
    explicit xVisualObjectUndo(xVisualObject* object) : m_object(object) {}
    /// Exchanges the kept value with the object's.
    virtual void Swap(bool refresh) = 0;
    void Tell(TVisualObjectProperty property, IxObjectsChangeEvent* sender = nullptr, bool senderToo = false) const;

    xVisualObject* m_object;
};

class xVisualObjectColorUndo : public xVisualObjectUndo {
public:
    xVisualObjectColorUndo(xVisualObject* object, const xColor& color);

private:
    void Swap(bool refresh) override;
    xColor m_kept;
};

/// Without a colour the outline takes that of the object.
class xVisualObjectOutlineColorUndo : public xVisualObjectUndo {
public:
    xVisualObjectOutlineColorUndo(xVisualObject* object, const std::optional<xColor>& color);

private:
    void Swap(bool refresh) override;
    std::optional<xColor> m_kept;
};

class xVisualObjectNameUndo : public xVisualObjectUndo {
public:
    xVisualObjectNameUndo(xVisualObject* object, const QString& text, bool displayText);

private:
    void Swap(bool refresh) override;
    QString m_kept;
    bool m_displayText;
};

class xVisualObjectVisibleUndo : public xVisualObjectUndo {
public:
    xVisualObjectVisibleUndo(xVisualObject* object, bool visible, IxObjectsChangeEvent* sender);
    void OnUndo() override;
    void OnRedo() override { OnUndo(); }

private:
    void Swap(bool refresh) override;
    bool m_kept;
    IxObjectsChangeEvent* m_sender;
};

/// The properties that are one number or flag.
class xVisualObjectNumberUndo : public xVisualObjectUndo {
public:
    enum class Property { Opacity, Diffuse, Glossy, Locked, Representation, Maxilla, Matched, DisableExport };
    xVisualObjectNumberUndo(xVisualObject* object, Property property, double value);

private:
    void Swap(bool refresh) override;
    Property m_property;
    double m_kept;
};

/// Place and pivot.
class xVisualObjectTransformUndo : public xVisualObjectUndo {
public:
    explicit xVisualObjectTransformUndo(xVisualObject* object);

private:
    void Swap(bool refresh) override;
    vtkSmartPointer<vtkMatrix4x4> m_matrix;
    std::array<double, 3> m_origin;
};
