/*
 * Carries out the undo records on the document's content. Insert and Take move an object or a
 * reconstruction between the document's list and its record, and the selection records swap the
 * selection they hold with the document's. The content is changed first and then reported to the
 * document state, if there is one, so listeners see it as it now is.
 */
#include "VexelCAD/document/xDocumentUndo.h"

#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/xDocument.h"

namespace {

// Gives the list's size when the entry is missing, which is what Take checks for.
template <class List, class Entry>
size_t IndexOf(const List& list, const Entry* entry) {
    return std::find_if(list.begin(), list.end(), [&](const auto& e) { return e.get() == entry; }) - list.begin();
}

}  // namespace

void xDocumentVisualObjectUndo::Insert() {
    auto& objects = m_document->m_content.objects;
    // Other edits may have shortened the list: an object from index 5 goes to the end, index 3, of
    // a list of three.
    objects.insert(objects.begin() + static_cast<long>(std::min(m_index, objects.size())), m_object);
    if (auto& state = xDocument::GetDocumentState())
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Added, m_object->GetId());
}

void xDocumentVisualObjectUndo::Take() {
    auto& objects = m_document->m_content.objects;
    const size_t at = IndexOf(objects, m_object.get());
    if (at == objects.size()) return;
    m_index = at;
    objects.erase(objects.begin() + static_cast<long>(at));
    // The object outlives the erase because the record shares its ownership.
    m_object->SetIdx(-1);
    m_object->UndoRender();
    if (auto& state = xDocument::GetDocumentState())
        state->NotifyObjectsChange(nullptr, TVisualObjectEvent::Removed, m_object->GetId());
}

unsigned long long xDocumentVisualObjectUndo::GetMemory() const {
    xPolyData* mesh = m_object->GetMesh();
    // Each part is divided and rounded down by itself: 50000 points and 100000 polygons give 600 +
    // 3200 = 3800, while 80 points alone give 0.
    return 12 * mesh->GetNumberOfPoints() / 1000 + 32 * mesh->GetNumberOfPolys() / 1000;
}

// The index is the list's current size, so a new object goes to the end.
xDocumentAddVisualObjectUndo::xDocumentAddVisualObjectUndo(xDocument* document, std::shared_ptr<xVisualObject> object)
    : xDocumentVisualObjectUndo(document, std::move(object), document->GetVisualObjects().size()) {}

// The object is passed on without a move, because its address is needed in the same call and the
// order in which arguments are evaluated isn't fixed.
xDocumentDeleteVisualObjectUndo::xDocumentDeleteVisualObjectUndo(xDocument* document,
                                                                 std::shared_ptr<xVisualObject> object)
    : xDocumentVisualObjectUndo(document, object, IndexOf(document->GetVisualObjects(), object.get())) {}

void xDocumentReconstructionUndo::Insert() {
    auto& list = m_document->m_content.reconstructions;
    list.insert(list.begin() + static_cast<long>(std::min(m_index, list.size())), std::move(m_held));
    if (auto& state = xDocument::GetDocumentState()) state->NotifyReconstructionsChange(nullptr);
}

void xDocumentReconstructionUndo::Take() {
    auto& list = m_document->m_content.reconstructions;
    const size_t at = IndexOf(list, m_reconstruction);
    if (at == list.size()) return;
    m_index = at;
    // This leaves a null in the list, which the erase removes before anyone is notified.
    m_held = std::move(list[at]);
    list.erase(list.begin() + static_cast<long>(at));
    if (auto& state = xDocument::GetDocumentState()) state->NotifyReconstructionsChange(nullptr);
}

xDocumentAddReconstructionUndo::xDocumentAddReconstructionUndo(xDocument* document,
                                                               std::unique_ptr<xReconstructionBase> reconstruction)
    : xDocumentReconstructionUndo(document, reconstruction.get(), document->GetReconstructions().size()) {
    // Moved only here, after the base class has taken the address. m_held belongs to the base, so
    // the initializer list can't set it.
    m_held = std::move(reconstruction);
}

xDocumentDeleteReconstructionUndo::xDocumentDeleteReconstructionUndo(xDocument* document,
                                                                     xReconstructionBase* reconstruction)
    : xDocumentReconstructionUndo(document, reconstruction, IndexOf(document->GetReconstructions(), reconstruction)) {}

void xDocumentSetSelectionUndo::OnInitialize() {
    xSelection& selection = m_document->m_content.selection;
    // The record now holds the former selection, which the next undo or redo swaps back.
    std::swap(selection, m_selection);
    // Runs over a copy, since Remove changes the entries.
    for (xVisualObject* object : std::vector(selection.GetEntries()))
        if (m_document->GetVisualObjectIndex(object) < 0) selection.Remove(object);  // it may be dead
    // Unselected objects are told as well, so that those of the former selection lose their mark.
    for (const auto& object : m_document->GetVisualObjects()) object->OnSelect(selection.Contains(object.get()));
    if (auto& state = xDocument::GetDocumentState()) state->NotifyObjectsSelectionChange(m_sender);
}

void xDocumentSetReconstructionsSelectionUndo::OnInitialize() {
    auto& selection = m_document->m_content.reconstructionsSelection;
    std::swap(selection, m_selection);
    // Pointers are looked up by address before anyone uses them, as a held selection can name
    // reconstructions that were deleted meanwhile.
    for (xReconstructionBase* reconstruction : std::vector(selection.GetEntries()))
        if (m_document->GetReconstructionIndex(reconstruction) < 0) selection.Remove(reconstruction);
    if (auto& state = xDocument::GetDocumentState()) state->NotifyReconstructionsSelectionChange(m_sender);
}
