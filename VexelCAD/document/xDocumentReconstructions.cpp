/*
 * Keeps the document's list of reconstructions: finds entries, adds and deletes them, and keeps
 * the selection and the active step's title. Changes that can be undone go to Do as records, whose
 * Insert and Take work on the same m_content.reconstructions, while AppendReconstruction and
 * EraseReconstructions edit that list directly. Deleting reaches furthest: it clears smile design
 * references, changes the selection, removes the entries and then the visual objects that no
 * remaining reconstruction uses. Pointers handed out here belong to the document, or to an undo
 * record while the entry is out.
 */
#include "VexelCAD/document/ReconstructionOf.h"
#include "VexelCAD/document/objects/xMeshLabelUndo.h"
#include "VexelCAD/document/observers/xDocumentState.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xDocumentUndo.h"

namespace {

/// Takes the smile design from another reconstruction, or from none.
class SmileDesignUndo : public xUndoData {
public:
    SmileDesignUndo(xReconstructionBase* reconstruction, int id) : m_reconstruction(reconstruction), m_id(id) {}
    // Swaps the stored id with the current one, so the same call does, undoes and redoes. With 7
    // set and -1 held, the first run sets -1 and holds 7, and the next one sets 7 again.
    void OnInitialize() override {
        const int now = m_reconstruction->GetExternalSmileDesignReconstructionId();
        m_reconstruction->SetExternalSmileDesignReconstructionId(std::exchange(m_id, now));
    }
    void OnUndo() override { OnInitialize(); }
    void OnRedo() override { OnInitialize(); }

private:
    xReconstructionBase* m_reconstruction;
    int m_id;
};

}  // namespace

xReconstructionBase* xDocument::GetReconstructionById(int id) const {
    for (const auto& reconstruction : m_content.reconstructions)
        if (reconstruction->GetId() == id) return reconstruction.get();
    return nullptr;
}

// Compares addresses and doesn't dereference the argument, so it can be asked about a
// reconstruction that is already gone. Gives -1 when it isn't in the list.
int xDocument::GetReconstructionIndex(const xReconstructionBase* reconstruction) const {
    const auto& list = m_content.reconstructions;
    const auto found = std::find_if(list.begin(), list.end(), [&](const auto& r) { return r.get() == reconstruction; });
    return found == list.end() ? -1 : static_cast<int>(found - list.begin());
}

xReconstructionBase* GetReconstructionOf(const xVisualObject& object) {
    // Several reconstructions can contain the same object; the first in list order wins.
    for (const auto& reconstruction : xDocument::GetInstance()->GetReconstructions())
        if (reconstruction->ContainsObject(object.GetId())) return reconstruction.get();
    return nullptr;
}

xReconstructionBase* xDocument::AddReconstruction(std::unique_ptr<xReconstructionBase> reconstruction, bool undo) {
    reconstruction->ComputeHash();
    // Taken before the move empties the pointer. The address stays the same when the record puts
    // the reconstruction into the list.
    xReconstructionBase* added = reconstruction.get();
    Do(std::make_unique<xDocumentAddReconstructionUndo>(this, std::move(reconstruction)), undo,
       QObject::tr("Add Reconstruction"));
    return added;
}

bool xDocument::DeleteReconstruction(xReconstructionBase* reconstruction, bool undo, bool repaint, bool selectLast) {
    if (GetReconstructionIndex(reconstruction) < 0) return false;
    {
        const xUndoStep step(undo ? GetUndoManager().get() : nullptr, QObject::tr("Delete Reconstruction"));
        std::vector<xReconstructionBase*> gone;
        const int id = reconstruction->GetId();
        // Reconstructions that contain this one are deleted with it. Those that only take their
        // smile design from it stay, and their reference is set to -1.
        for (const auto& other : m_content.reconstructions) {
            if (other.get() == reconstruction) continue;
            if (other->ContainsReconstruction(id))
                gone.push_back(other.get());
            else if (other->GetExternalSmileDesignReconstructionId() == id)
                Do(std::make_unique<SmileDesignUndo>(other.get(), -1), undo, {});
        }
        gone.push_back(reconstruction);

        // The selection changes while everything is still in the list. Undone in reverse order,
        // the reconstructions are back before the selection is, which would otherwise drop them as
        // missing.
        xReconstructionsSelection selection = m_content.reconstructionsSelection;
        for (xReconstructionBase* r : gone) selection.Remove(r);
        // Each remaining entry replaces the one before, so the last of the list ends up selected:
        // with C deleted from A, B, C, that is B.
        if (selectLast && selection.IsEmpty())
            for (const auto& r : m_content.reconstructions)
                if (std::find(gone.begin(), gone.end(), r.get()) == gone.end()) selection = {}, selection.Add(r.get());
        SetReconstructionsSelection(selection, nullptr, undo);

        for (xReconstructionBase* r : gone) {
            // Read first, as the reconstruction may be destroyed together with its record when
            // there is no undo.
            const auto groups = r->GetReconstructionObjects(false);
            Do(std::make_unique<xDocumentDeleteReconstructionUndo>(this, r), undo, {});
            for (const auto& group : groups)
                for (xVisualObject* object : group.objects) {
                    // If two reconstructions that are both going share an object, the first pass
                    // leaves it, as the second still contains it, and the second pass deletes it.
                    const bool used =
                        std::any_of(m_content.reconstructions.begin(), m_content.reconstructions.end(),
                                    [&](const auto& other) { return other->ContainsObject(object->GetId()); });
                    if (!used) DeleteVisualObject(object, undo);
                }
        }
    }
    if (repaint && GetDocumentState()) GetDocumentState()->SceneRepaint();
    return true;
}

xReconstructionBase* xDocument::AppendReconstruction(std::unique_ptr<xReconstructionBase> reconstruction) {
    reconstruction->ComputeHash();
    m_content.reconstructions.push_back(std::move(reconstruction));
    Changed();
    return m_content.reconstructions.back().get();
}

void xDocument::EraseReconstructions() {
    // The selection holds bare pointers, so it is emptied before the reconstructions are
    // destroyed. Their visual objects stay in the document.
    m_content.reconstructionsSelection = {};
    m_content.activeStep = {};
    m_content.reconstructions.clear();
    Changed();
}

void xDocument::ClearReconstructions() {
    // One call may remove several entries, so the last one is looked up anew each time. The scene
    // is repainted once, at the end.
    while (!m_content.reconstructions.empty())
        DeleteReconstruction(m_content.reconstructions.back().get(), false, false, false);
    if (GetDocumentState()) GetDocumentState()->SceneRepaint();
}

void xDocument::SetReconstructionsSelection(const xReconstructionsSelection& selection,
                                            IxReconstructionsChangeEvent* sender, bool undo) {
    // The same entries in another order count as unchanged and make no undo step.
    if (selection.HasSameEntries(m_content.reconstructionsSelection)) return;
    Do(std::make_unique<xDocumentSetReconstructionsSelectionUndo>(this, selection, sender), undo,
       QObject::tr("Reconstruction Selection"));
}

xReconstructionBase* xDocument::GetActiveReconstruction() const {
    for (xReconstructionBase* selected : m_content.reconstructionsSelection.GetEntries())
        if (GetReconstructionIndex(selected) >= 0) return selected;
    return nullptr;
}

void xDocument::SetActiveReconstructionStepTitle(const QString& title, const xReconstructionBase* reconstruction) {
    // Cleared first, so a null or removed reconstruction leaves no outdated title behind.
    m_content.activeStep = {};
    if (GetReconstructionIndex(reconstruction) >= 0)
        m_content.activeStep = {title, reconstruction->GetType(), reconstruction->GetWizardStep()};
}
