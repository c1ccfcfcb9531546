/*
 * Keeps undo records that each hold one value of a visual object and exchange it with the object's
 * present one, so a single Swap serves the first change, the undo and the redo. The property
 * records take the new value in their constructor and swap at once, after which they hold the old
 * one. The transform record copies the present place instead and moves nothing until it is undone.
 * Where a property is reported, Tell passes it to the document state. The object is held by a bare
 * pointer and must still exist whenever a record swaps.
 */
#include "VexelCAD/document/objects/xVisualObjectUndo.h"

#include <vtkMatrix4x4.h>
#include <vtkTransform.h>

#include "VexelCAD/document/objects/JawOf.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"

// Without a document state in the context the change still stands, but nobody is told of it.
void xVisualObjectUndo::Tell(TVisualObjectProperty property, IxObjectsChangeEvent* sender, bool senderToo) const {
    if (auto* state = xDocumentContext::Get().state)
        state->NotifyObjectsPropertyChange(sender, m_object, property, senderToo);
}

xVisualObjectColorUndo::xVisualObjectColorUndo(xVisualObject* object, const xColor& color)
    : xVisualObjectUndo(object), m_kept(color) {
    // A virtual call from a constructor reaches the Swap of this class and no further override,
    // and m_kept has to be initialised before it.
    Swap(true);
}

void xVisualObjectColorUndo::Swap(bool refresh) {
    // Read before the object is changed, or the old colour would be lost. With a red object and
    // blue passed in, the object turns blue and red is kept; undo turns it red and keeps blue.
    const xColor now = m_object->GetColor();
    m_object->SetColor(m_kept, refresh);
    m_kept = now;
    Tell(TVisualObjectProperty::Color);
}

xVisualObjectOutlineColorUndo::xVisualObjectOutlineColorUndo(xVisualObject* object, const std::optional<xColor>& color)
    : xVisualObjectUndo(object), m_kept(color) {
    Swap(true);
}

void xVisualObjectOutlineColorUndo::Swap(bool refresh) {
    // Stays empty when the object has no outline colour of its own, so that undoing a first colour
    // resets the outline rather than fixing it to the colour it had borrowed.
    std::optional<xColor> now;
    if (m_object->IsOutlineColorSet()) now = m_object->GetOutlineColor();
    m_kept ? m_object->SetOutlineColor(*m_kept, refresh) : m_object->ResetOutlineColor(refresh);
    m_kept = now;
    Tell(TVisualObjectProperty::Color);
}

xVisualObjectNameUndo::xVisualObjectNameUndo(xVisualObject* object, const QString& text, bool displayText)
    : xVisualObjectUndo(object), m_kept(text), m_displayText(displayText) {
    Swap(false);
}

void xVisualObjectNameUndo::Swap(bool) {
    // The same flag picks the text to read and the text to write, so a kept name can't end up as
    // display text. Both are told as Name.
    const QString now = m_displayText ? m_object->GetRawDisplayText() : m_object->GetName();
    m_displayText ? m_object->SetDisplayText(m_kept) : m_object->SetName(m_kept);
    m_kept = now;
    Tell(TVisualObjectProperty::Name);
}

xVisualObjectVisibleUndo::xVisualObjectVisibleUndo(xVisualObject* object, bool visible, IxObjectsChangeEvent* sender)
    : xVisualObjectUndo(object), m_kept(visible), m_sender(sender) {
    Swap(true);
    Tell(TVisualObjectProperty::Visibility, m_sender);
}

/// The sender knows of the change it made, but not of its undo.
void xVisualObjectVisibleUndo::OnUndo() {
    Swap(false);
    Tell(TVisualObjectProperty::Visibility, m_sender, m_sender != nullptr);
}

// Leaves the telling to its callers, because the first change skips the sender while undo and redo
// include it.
void xVisualObjectVisibleUndo::Swap(bool refresh) {
    const bool now = m_object->GetVisibility();
    m_object->SetVisibility(m_kept, refresh);
    m_kept = now;
}

xVisualObjectNumberUndo::xVisualObjectNumberUndo(xVisualObject* object, Property property, double value)
    : xVisualObjectUndo(object), m_property(property), m_kept(value) {
    Swap(true);
}

void xVisualObjectNumberUndo::Swap(bool refresh) {
    xVisualObject& o = *m_object;
    // Taken out first, since each case overwrites m_kept with the object's present value before it
    // sets this one.
    const double next = m_kept;
    const bool on = next != 0;
    switch (m_property) {
        case Property::Opacity:
            m_kept = o.GetOpacity();
            o.SetOpacity(next, refresh);
            return Tell(TVisualObjectProperty::Opacity);
        case Property::Diffuse:
            m_kept = o.GetDiffuse();
            o.SetDiffuse(next, true);
            return Tell(TVisualObjectProperty::Diffuse);
        case Property::Glossy:
            m_kept = o.GetGlossy();
            o.SetGlossy(on, true);
            return Tell(TVisualObjectProperty::Glossy);
        case Property::Locked:
            m_kept = o.GetLocked();
            o.SetLocked(on, refresh);
            return Tell(TVisualObjectProperty::Locked);
        case Property::Representation:
            m_kept = static_cast<double>(o.GetRepresentation());
            o.SetRepresentation(static_cast<TRepresentation>(next), false);
            return Tell(TVisualObjectProperty::Representation);
        case Property::Maxilla:
            m_kept = o.GetMaxilla();
            SetJaw(o, on);
            return Tell(TVisualObjectProperty::Maxilla);
        case Property::Matched:
            m_kept = o.GetMatched();
            o.SetMatched(on);
            return Tell(TVisualObjectProperty::Matched);
        case Property::DisableExport:
            m_kept = o.GetDisableExport();
            o.SetDisableExport(on);
            // Told to nobody: TVisualObjectProperty has no entry for it.
            return;
    }
}

xVisualObjectTransformUndo::xVisualObjectTransformUndo(xVisualObject* object)
    : xVisualObjectUndo(object), m_matrix(vtkSmartPointer<vtkMatrix4x4>::New()), m_origin(object->GetOrigin()) {
    object->GetTransform()->Update();
    // A deep copy, because the transform's own matrix changes when the object moves.
    m_matrix->DeepCopy(object->GetTransform()->GetMatrix());
}

void xVisualObjectTransformUndo::Swap(bool) {
    // Records the present place before the object moves. This can't recurse, as the constructor
    // doesn't swap.
    xVisualObjectTransformUndo now(m_object);
    m_object->SetOrigin(m_origin.data());
    m_object->SetMatrix(m_matrix);  // tells observers of both
    m_matrix = now.m_matrix;
    m_origin = now.m_origin;
}
