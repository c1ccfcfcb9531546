/*
 * Runs the records of one step, backwards for undo and forwards for redo, and adds, removes and
 * measures them. Undo and Redo supply only the loop; Run puts the callbacks, the progress display
 * and the flip around it. Removing records doesn't run them, except where the caller asks for an
 * undo.
 */
#include "VexelCAD/document/observers/xUndoStack.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xScene.h"

namespace {

/// The views stand still while many records run.
class Splash {
public:
    // A null progress, whether unwanted or missing from the context, switches the whole class off,
    // and the views then keep updating.
    Splash(bool show, const QString& step) : m_progress(show ? xDocumentContext::Get().progress : nullptr) {
        if (!m_progress) return;
        m_scene = xDocumentContext::Get().scene;
        if (m_scene) m_scene->SetUpdateEnabled(false);
        m_progress->Start(step);
        m_progress->SetValue(0);
    }
    ~Splash() {
        if (!m_progress) return;
        m_progress->Stop();
        if (m_scene) m_scene->SetUpdateEnabled(true);
    }
    void Show(size_t done, size_t count) const {
        // Whole percent, rounded down: 3 of 8 records show 37.
        if (m_progress) m_progress->SetValue(static_cast<int>(done * 100 / count));
    }

private:
    xUndoProgress* m_progress;
    xScene* m_scene = nullptr;
};

}  // namespace

void xUndoStack::Add(xUndo* owner, std::unique_ptr<xUndoData>&& record) {
    // Taken before the move empties `record`. OnInitialize runs once the record is in the list, so
    // it already finds itself in its step. Null isn't allowed.
    xUndoData* data = record.get();
    m_records.emplace_back(owner, std::move(record));
    data->OnInitialize();
}

void xUndoStack::AddFront(xUndo* owner, std::unique_ptr<xUndoData>&& record) {
    xUndoData* data = record.get();
    m_records.emplace_front(owner, std::move(record));
    data->OnInitialize();
}

template <class Step>
void xUndoStack::Run(TUndoRedoEvent before, TUndoRedoEvent after, Step&& step) {
    if (m_callback) m_callback(before, m_callbackData);
    {
        // Ends before the second callback, which therefore finds the views updating again. It also
        // ends when a record throws, but then the flip and that callback are left out.
        const Splash splash(m_showProgress, m_description);
        size_t done = 0;
        step([&](xUndoData& record, void (xUndoData::*run)()) {
            (record.*run)();
            splash.Show(++done, m_records.size());
        });
    }
    // Records A, B, C are undone as C, B, A and then stored in that order, so redo runs C, B, A
    // too and turns the list back.
    if (m_flip) m_records.reverse();
    if (m_callback) m_callback(after, m_callbackData);
}

void xUndoStack::Undo() {
    Run(TUndoRedoEvent::BeforeUndo, TUndoRedoEvent::AfterUndo, [this](auto&& run) {
        for (auto i = m_records.rbegin(); i != m_records.rend(); ++i) run(*i->second, &xUndoData::OnUndo);
    });
}

void xUndoStack::Redo() {
    Run(TUndoRedoEvent::BeforeRedo, TUndoRedoEvent::AfterRedo, [this](auto&& run) {
        for (auto& record : m_records) run(*record.second, &xUndoData::OnRedo);
    });
}

bool xUndoStack::ChangesDocument() const {
    return std::any_of(m_records.begin(), m_records.end(), [](const Record& record) {
        const xUndoData& data = *record.second;
        // Compares the exact type: a record derived from xWidgetUndo counts as a change. An empty
        // step changes nothing.
        return typeid(data) != typeid(xWidgetUndo);
    });
}

bool xUndoStack::Exist(xUndo* owner) const {
    return std::any_of(m_records.begin(), m_records.end(), [&](const Record& r) { return r.first == owner; });
}

std::unique_ptr<xUndoData> xUndoStack::RevertLast() {
    if (m_records.empty()) return nullptr;
    // The record is handed out without being undone; only its place and its owner are forgotten.
    auto record = std::move(m_records.back().second);
    m_records.pop_back();
    return record;
}

bool xUndoStack::Remove(xUndoData* record, bool undo) {
    return m_records.remove_if([&](Record& r) {
        if (r.second.get() != record) return false;
        // Runs while the record is still in the list; it is destroyed only afterwards.
        if (undo) record->OnUndo();
        return true;
    }) > 0;
}

bool xUndoStack::Remove(xUndo* owner) {
    return m_records.remove_if([&](const Record& r) { return r.first == owner; }) > 0;
}

void xUndoStack::Shorten(size_t count) {
    while (m_records.size() > count) m_records.pop_back();
}

unsigned long long xUndoStack::GetMemory() const {
    unsigned long long sum = 0;
    // In thousands of bytes: three records with the default of 10 give 30.
    for (const Record& record : m_records) sum += record.second->GetMemory();
    return sum;
}
