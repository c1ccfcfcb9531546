/*
 * Keeps the list of known workflows and starts new ones in the document. Registering an entry also
 * tells the document classes how to make its workflow from the element's name. Adding one cleans
 * the scans, lets the entry check the case, and then makes, names, selects and begins the
 * workflow. If undo is wanted, a record holds what was selected and visible before, so that the
 * addition can be taken back whole.
 */
#include "VexelCAD/reconstructions/engine/Workflows.h"

#include "VexelCAD/document/DocumentClasses.h"
#include "VexelCAD/document/objects/xVisualObject.h"
#include "VexelCAD/document/observers/xUndoManager.h"
#include "VexelCAD/document/xDocument.h"
#include "VexelCAD/document/xDocumentUndo.h"
#include "VexelCAD/reconstructions/engine/WithoutScraps.h"

namespace {

// A static local is made at the first call, so workflows may register while other globals are
// still being constructed.
std::vector<WorkflowEntry>& Entries() {
    static std::vector<WorkflowEntry> entries;
    return entries;
}

/// The workflow is there already when this is recorded.
class AddingUndo : public xUndoData {
public:
    /// `seen`: what was to be seen before.
    AddingUndo(xReconstruction* added, const xReconstructionsSelection& before, std::vector<int> seen)
        : m_added(added), m_before(before), m_seen(std::move(seen)) {}
    void OnUndo() override {
        xDocument& document = *xDocument::GetInstance();
        // Gathered before the records below run, as deleting objects while walking the document's
        // list would disturb it.
        std::vector<std::shared_ptr<xVisualObject>> own;
        const auto groups = m_added->GetReconstructionObjects(false);
        for (const auto& object : document.GetVisualObjects())
            for (const auto& group : groups)
                if (std::ranges::count(group.objects, object.get())) own.push_back(object);
        Take(std::make_unique<xDocumentSetReconstructionsSelectionUndo>(&document, m_before, nullptr));
        for (const auto& object : own) Take(std::make_unique<xDocumentDeleteVisualObjectUndo>(&document, object));
        Take(std::make_unique<xDocumentDeleteReconstructionUndo>(&document, m_added));
        for (const auto& object : document.GetVisualObjects())
            object->SetVisibility(std::ranges::count(m_seen, object->GetId()) > 0, false);
    }
    void OnRedo() override {
        // Backwards, so the workflow is there again before its objects, and these before the
        // selection. The emptied list lets a later undo start afresh.
        for (; !m_taken.empty(); m_taken.pop_back()) m_taken.back()->OnUndo();
        m_added->WizardShow();
    }

private:
    void Take(std::unique_ptr<xUndoData> record) {
        record->OnInitialize();
        m_taken.push_back(std::move(record));
    }
    xReconstruction* const m_added;
    const xReconstructionsSelection m_before;
    const std::vector<int> m_seen;
    std::vector<std::unique_ptr<xUndoData>> m_taken;
};

}  // namespace

// The entry merely points to its table, which must outlive the registration.
void Workflows::Register(WorkflowEntry entry) {
    DocumentClasses::RegisterReconstruction(entry.table->element, [entry] { return entry.make(*entry.table); });
    auto& all = Entries();
    // A table that is registered again keeps its place in the list and gets the new entry.
    const auto known = std::find_if(all.begin(), all.end(), [&](const auto& e) { return e.table == entry.table; });
    known == all.end() ? all.push_back(std::move(entry)) : void(*known = std::move(entry));
}

const std::vector<WorkflowEntry>& Workflows::GetAll() {
    return Entries();
}

QString Workflows::GetUnusedName(const QString& name) {
    const auto taken = [](const QString& text) {
        const auto& all = xDocument::GetInstance()->GetReconstructions();
        return std::any_of(all.begin(), all.end(), [&](const auto& r) { return r->GetName() == text; });
    };
    QString text = name;
    // With "Crowns" and "Crowns 1" taken, this ends at "Crowns 2".
    for (int n = 1; taken(text); ++n) text = QString("%1 %2").arg(name).arg(n);
    return text;
}

Result<xReconstruction*> Workflows::Add(const WorkflowEntry& entry, const WorkflowCase& material, bool undo) {
    WorkflowCase clean = material;
    clean.lowerJaw = WithoutScraps(material.lowerJaw);
    clean.upperJaw = WithoutScraps(material.upperJaw);
    // Asked before the document is touched, so a refusal leaves it as it was.
    const auto start = entry.begin(clean);
    if (!start) return tl::unexpected(start.error());
    xDocument& document = *xDocument::GetInstance();
    auto made = entry.make(*entry.table);
    xReconstruction* const added = made.get();
    added->SetId(document.GetFirstAvailableReconstructionId());
    added->SetName(GetUnusedName(material.name.isEmpty() ? added->GetName() : material.name));
    // Selection and visibility are noted before the workflow enters, since adding and beginning it
    // can change both.
    const xReconstructionsSelection before = document.GetReconstructionsSelection();
    std::vector<int> seen;
    for (const auto& object : document.GetVisualObjects())
        if (object->GetVisibility()) seen.push_back(object->GetId());
    document.AddReconstruction(std::move(made), false);
    xReconstructionsSelection selection;
    selection.Add(added);
    document.SetReconstructionsSelection(selection, nullptr, false);
    added->SetCompanions(material.companions);
    added->Begin(*start);
    if (auto& history = xDocument::GetUndoManager(); undo && history) {
        history->Push(QObject::tr("Add Reconstruction"), TUndoEvent::Repaint, true);
        history->Add(&document, std::make_unique<AddingUndo>(added, before, std::move(seen)));
        history->Pop();
    }
    return added;
}
