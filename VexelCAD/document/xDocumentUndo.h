/*
 * Declares the undo records for adding, deleting and selecting visual objects and reconstructions.
 * OnInitialize makes the change for the first time, OnUndo reverses it and OnRedo makes it again.
 * Add and delete records are mirror images that call the same Insert and Take, while the selection
 * records use one swap for all three. They hold a bare pointer to the document, which has to
 * outlive them.
 */
#pragma once

#include <memory>

#include "VexelCAD/document/observers/xUndoStack.h"
#include "VexelCAD/document/xISelection.h"

class IxObjectsChangeEvent;
class IxReconstructionsChangeEvent;
class xDocument;
class xVisualObject;

/// Puts an object into the document or takes it out. An object that is out lives in its record.
class xDocumentVisualObjectUndo : public xUndoData {
public:
    unsigned long long GetMemory() const override;
    xVisualObject* GetVisualObject() const { return m_object.get(); }

protected:
    xDocumentVisualObjectUndo(xDocument* document, std::shared_ptr<xVisualObject> object, size_t index)
        : m_document(document), m_object(std::move(object)), m_index(index) {}
    // Insert and Take have to alternate: a second Insert without a Take between would list the
    // object twice.
    void Insert();
    void Take();

private:
    xDocument* m_document;
    // Shared with the document's list while the object is in it.
    std::shared_ptr<xVisualObject> m_object;
    size_t m_index;  ///< where it belongs, as long as other edits leave the list that long
};

// After an undo the record keeps the object itself, so a redo brings back the same one at the same
// address.
class xDocumentAddVisualObjectUndo : public xDocumentVisualObjectUndo {
public:
    xDocumentAddVisualObjectUndo(xDocument* document, std::shared_ptr<xVisualObject> object);
    void OnInitialize() override { Insert(); }
    void OnRedo() override { Insert(); }
    void OnUndo() override { Take(); }
};

/// The object has to be in the document.
class xDocumentDeleteVisualObjectUndo : public xDocumentVisualObjectUndo {
public:
    xDocumentDeleteVisualObjectUndo(xDocument* document, std::shared_ptr<xVisualObject> object);
    void OnInitialize() override { Take(); }
    void OnRedo() override { Take(); }
    void OnUndo() override { Insert(); }
};

// Puts a reconstruction into the document or takes it out. It has one owner at a time, the
// document's list or m_held, so a record that is dropped while holding it destroys it.
class xDocumentReconstructionUndo : public xUndoData {
protected:
    xDocumentReconstructionUndo(xDocument* document, xReconstructionBase* reconstruction, size_t index)
        : m_document(document), m_reconstruction(reconstruction), m_index(index) {}
    // Needs m_held to be filled and empties it; Take fills it again.
    void Insert();
    void Take();

    std::unique_ptr<xReconstructionBase> m_held;  ///< while it is out of the document

private:
    xDocument* m_document;
    // Serves to find the reconstruction while the list owns it. It stays valid because only the
    // owner changes, not the object.
    xReconstructionBase* m_reconstruction;
    // Renewed by each Take that finds the entry, so it returns to where it last was.
    size_t m_index;
};

// Owns the reconstruction from the start, before it has been in the document.
class xDocumentAddReconstructionUndo : public xDocumentReconstructionUndo {
public:
    xDocumentAddReconstructionUndo(xDocument* document, std::unique_ptr<xReconstructionBase> reconstruction);
    void OnInitialize() override { Insert(); }
    void OnRedo() override { Insert(); }
    void OnUndo() override { Take(); }
};

// Gets just the address, as the document is the owner until OnInitialize takes the reconstruction
// out.
class xDocumentDeleteReconstructionUndo : public xDocumentReconstructionUndo {
public:
    xDocumentDeleteReconstructionUndo(xDocument* document, xReconstructionBase* reconstruction);
    void OnInitialize() override { Take(); }
    void OnRedo() override { Take(); }
    void OnUndo() override { Insert(); }
};

/// `sender` made the change and isn't told of it.
class xDocumentSetSelectionUndo : public xUndoData {
public:
    xDocumentSetSelectionUndo(xDocument* document, xSelection selection, IxObjectsChangeEvent* sender)
        : m_document(document), m_selection(std::move(selection)), m_sender(sender) {}
    void OnInitialize() override;
    void OnRedo() override { OnInitialize(); }
    void OnUndo() override { OnInitialize(); }

private:
    xDocument* m_document;
    // The selection to set next: at first the wanted one, after each run the one it replaced.
    xSelection m_selection;
    IxObjectsChangeEvent* m_sender;
};

class xDocumentSetReconstructionsSelectionUndo : public xUndoData {
public:
    xDocumentSetReconstructionsSelectionUndo(xDocument* document, xReconstructionsSelection selection,
                                             IxReconstructionsChangeEvent* sender)
        : m_document(document), m_selection(std::move(selection)), m_sender(sender) {}
    void OnInitialize() override;
    void OnRedo() override { OnInitialize(); }
    void OnUndo() override { OnInitialize(); }

private:
    xDocument* m_document;
    // Entries aren't owned and may be gone when they are swapped in, so OnInitialize drops those
    // that the document no longer has.
    xReconstructionsSelection m_selection;
    IxReconstructionsChangeEvent* m_sender;
};
