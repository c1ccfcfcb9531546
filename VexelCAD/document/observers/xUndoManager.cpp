/*
 * Keeps the history as a row of steps with a cursor: the steps before `m_current` are done, those
 * behind it were undone and can be redone. While `m_open` isn't empty, the last step is open and
 * `m_current` is its index, so it doesn't count as done until Pop. Undo and Redo move the cursor
 * and run one step; Push, Revert, the merges and the removals reshape the row, and steps leave it
 * through Drop. Closing a step, undo, redo and most reshaping tell the listeners through a Change,
 * while the project is still marked as changing.
 */
#include "VexelCAD/document/observers/xUndoManager.h"

#include <algorithm>

#include "VexelCAD/document/observers/xDocumentContext.h"
#include "VexelCAD/document/observers/xDocumentState.h"

/// Marks the project while the history changes, and tells the listeners afterwards.
class xUndoManager::Change {
public:
    explicit Change(xUndoManager& manager) : m_manager(manager) {
        xDocumentContext::Get().SetProjectState(TProjectState::Changing);
    }
    // Without a kind the listeners hear of a pop, otherwise of a change of that kind. The
    // callbacks on the manager itself are called in both cases, even when the context has no undo
    // events.
    void Tell(IxUndoManagerEvent* sender, std::optional<TUndoManager> kind) {
        if (auto* events = xDocumentContext::Get().undoEvents)
            kind ? events->NotifyUndoManagerChange(sender, *kind) : events->NotifyUndoManagerPop(sender);
        m_manager.Notify();
    }
    ~Change() { xDocumentContext::Get().SetProjectState(TProjectState::Changed); }

private:
    xUndoManager& m_manager;
};

namespace {

/// True for as long as it lives, also when a record throws.
class Raised {
public:
    explicit Raised(bool& flag) : m_flag(flag) { m_flag = true; }
    ~Raised() { m_flag = false; }

private:
    bool& m_flag;
};

}  // namespace

// Goes through Reset so that objects dying with their records still find a living manager, with
// `m_busy` raised.
xUndoManager::~xUndoManager() {
    Reset();
}

std::optional<size_t> xUndoManager::FindFirst(xUndo* owner) const {
    const auto found = std::find_if(m_steps.begin(), m_steps.end(), [&](const auto& s) { return s->Exist(owner); });
    if (found == m_steps.end()) return {};
    return found - m_steps.begin();
}

// The first tool found from the last layer backwards decides alone. If its first record is in step
// 2, undo is free while `m_current` is above 3; at 3 it needs the reset flag of step 2.
bool xUndoManager::CanUndo() const {
    if (IsPush() || m_invoked || m_disabled || m_current == 0) return false;
    const xActiveTools* tools = xDocumentContext::Get().tools;
    if (!tools) return true;
    for (auto layer = TToolLayers::sLayers.rbegin(); layer != TToolLayers::sLayers.rend(); ++layer)
        if (xUndo* tool = tools->GetUndoWidget(*layer, false)) {
            const auto first = FindFirst(tool);
            // A tool without any record in the history allows undo only while no step has been
            // undone.
            if (!first) return m_current == m_steps.size();
            // A step that ends the tool may be undone, although the tool began in it.
            return m_current > *first + 1 || (m_current == *first + 1 && m_steps[*first]->GetResetTool());
        }
    return true;
}

bool xUndoManager::CanRedo() const {
    return !IsPush() && !m_invoked && m_current < m_steps.size();
}

QString xUndoManager::GetUndoDescription() const {
    return CanUndo() ? m_steps[m_current - 1]->GetDescription() : QString();
}

QString xUndoManager::GetRedoDescription() const {
    return CanRedo() ? m_steps[m_current]->GetDescription() : QString();
}

bool xUndoManager::Undo(IxUndoManagerEvent* sender) {
    // The listeners hear of the attempt even if nothing can be undone. CanUndo comes after them,
    // so what they change still counts.
    if (auto* events = xDocumentContext::Get().undoEvents)
        events->NotifyUndoManagerUndoRedoStart(sender, TUndoManager::Undo);
    if (!CanUndo()) return false;
    Change change(*this);
    {
        // Refuses an undo or redo started by a record or by the repaint. It ends with this block,
        // so that listeners told below get true answers from CanUndo and CanRedo.
        const Raised invoked(m_invoked);
        xUndoStack& step = *m_steps[--m_current];
        if (step.GetResetTool()) {
            // Cleared before the tool is switched off: the flag works once, and a later redo and
            // undo of this step leave the tools alone unless it is set again.
            step.SetResetTool(false);
            if (xActiveTools* tools = xDocumentContext::Get().tools) tools->ResetDefaultLayer();
        }
        step.Undo();
        UndoEvent(step.GetUndoEvent());
    }
    xDocumentContext::Get().Changed();
    change.Tell(sender, TUndoManager::Undo);
    return true;
}

bool xUndoManager::Redo(IxUndoManagerEvent* sender) {
    if (auto* events = xDocumentContext::Get().undoEvents)
        events->NotifyUndoManagerUndoRedoStart(sender, TUndoManager::Redo);
    if (!CanRedo()) return false;
    Change change(*this);
    {
        const Raised invoked(m_invoked);
        xUndoStack& step = *m_steps[m_current];
        step.Redo();
        // Moves on only after the records have run; if one throws, the step can still be redone.
        ++m_current;
        UndoEvent(step.GetUndoEvent());
    }
    xDocumentContext::Get().Changed();
    change.Tell(sender, TUndoManager::Redo);
    return true;
}

void xUndoManager::UndoEvent(TUndoEvent event) const {
    const xDocumentContext& context = xDocumentContext::Get();
    if (event == TUndoEvent::None) return;
    if (context.state) event == TUndoEvent::Refresh ? context.state->SceneRefresh() : context.state->SceneRepaint();
    if (context.viewEnterEvents) context.viewEnterEvents->NotifyViewEnterEvent(nullptr);
}

/// Newest first. Objects that die with their records want to leave the history too, which `m_busy` refuses.
void xUndoManager::Drop(size_t begin, size_t end) {
    // The steps leave the row before they die, so whatever their destructors ask finds a history
    // without them. `m_current` isn't touched here: callers have to put it right.
    std::vector<std::unique_ptr<xUndoStack>> gone(std::make_move_iterator(m_steps.begin() + begin),
                                                  std::make_move_iterator(m_steps.begin() + end));
    m_steps.erase(m_steps.begin() + begin, m_steps.begin() + end);
    const bool busy = std::exchange(m_busy, true);
    while (!gone.empty()) gone.pop_back();
    // Back to the former value rather than to false, so an outer user of the flag keeps its
    // protection.
    m_busy = busy;
}

void xUndoManager::Push(const QString& description, TUndoEvent event, bool resetTool, bool flip) {
    if (IsPush()) {
        xUndoStack& step = *m_steps.back();
        // A joined Push can raise the event of the step by its enum order but never lower it.
        step.SetUndoEvent(std::max(step.GetUndoEvent(), event));
        if (resetTool) step.SetResetTool(true);
        // Tells Revert where to cut: if the step had 3 records and this Push adds 2, Revert
        // shortens it from 5 back to 3.
        m_open.push_back(step.GetSize());
        return;
    }
    Drop(m_current, m_steps.size());
    const auto full = [this] {
        const int count = static_cast<int>(m_steps.size());
        // Counts the steps before the new one joins. With a maximum of 100, a row of 102 shrinks
        // to 101; memory only matters above `m_minSteps`, so with 2 as the minimum the last two
        // steps stay, however large.
        return count > m_maxSteps + 1 || (count > m_minSteps && GetMemorySize() > m_maxMemory);
    };
    // RemoveFirst gives false when no step may go, which ends the loop even if the history is
    // still too large.
    while (full() && RemoveFirst()) {
    }
    m_current = m_steps.size();
    m_steps.push_back(std::make_unique<xUndoStack>(description, event, resetTool, flip));
    m_open.push_back(0);
}

/// The step in which an active tool began has to stay, and with it the document as the tool found it.
bool xUndoManager::RemoveFirst() {
    if (m_steps.empty()) return false;
    size_t index = 0;
    if (const xActiveTools* tools = xDocumentContext::Get().tools)
        for (auto layer = TToolLayers::sLayers.rbegin(); layer != TToolLayers::sLayers.rend(); ++layer) {
            xUndo* tool = tools->GetUndoWidget(*layer, true);
            const auto first = tool ? FindFirst(tool) : std::nullopt;
            if (!first) continue;
            // If the tool began in step 4, steps 0 to 4 stay and step 5 is dropped. If step 4 is
            // the last one, nothing can go.
            index = *first + 1;
            break;
        }
    if (index >= m_steps.size()) return false;
    Drop(index, index + 1);
    return true;
}

void xUndoManager::Add(xUndo* owner, std::unique_ptr<xUndoData>&& record, bool front) {
    Q_ASSERT(IsPush());
    // A record refused here stays with the caller, because nothing has been moved from it.
    if (!IsPush() || !record) return;
    front ? m_steps.back()->AddFront(owner, std::move(record)) : m_steps.back()->Add(owner, std::move(record));
}

void xUndoManager::Pop(bool revertEmpty) {
    if (!IsPush()) return;
    // An inner Pop only forgets its own start. The step stays open, and nobody is told until the
    // outermost Pop.
    if (m_open.size() > 1) {
        m_open.pop_back();
        return;
    }
    if (revertEmpty && m_steps.back()->GetStack().empty()) return Revert();
    Change change(*this);
    m_open.clear();
    m_current = m_steps.size();
    // A step that merely marks a tool leaves the document unchanged, yet it enters the history and
    // is announced.
    if (m_steps.back()->ChangesDocument()) xDocumentContext::Get().Changed();
    change.Tell(nullptr, std::nullopt);
}

void xUndoManager::PushPop(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description,
                           TUndoEvent event) {
    Push(description, event);
    Add(owner, std::move(record));
    Pop();
}

void xUndoManager::Revert() {
    if (m_open.size() > 1) {
        // Records that die here may bring down objects that call Remove, which would change the
        // list being shortened.
        const bool busy = std::exchange(m_busy, true);
        m_steps.back()->Shorten(m_open.back());
        m_busy = busy;
        m_open.pop_back();
        return;
    }
    if (m_steps.empty()) return;
    Change change(*this);
    // The open step is always the last. Its records are dropped without being undone, as in the
    // other branches.
    if (IsPush())
        Drop(m_steps.size() - 1, m_steps.size());
    else if (m_current > 0)
        Drop(m_current - 1, m_current);
    m_open.clear();
    m_current = m_steps.size();
    change.Tell(this, TUndoManager::Changed);
}

std::unique_ptr<xUndoData> xUndoManager::RevertLastAdded() const {
    return IsPush() ? m_steps.back()->RevertLast() : nullptr;
}

/// Steps that were undone go: the open one is always the last.
bool xUndoManager::Reopen() {
    if (!CanUndo()) return false;
    Drop(m_current, m_steps.size());
    // The step becomes the open one, so the cursor goes back to its index as after Push, and Pop
    // counts it as done again. A Revert before that drops the whole step, with its older records.
    --m_current;
    m_open.push_back(m_steps.back()->GetSize());
    return true;
}

bool xUndoManager::Merge(std::optional<bool> flip) {
    if (!Reopen()) return false;
    if (flip) m_steps.back()->SetFlip(*flip);
    return true;
}

bool xUndoManager::Merge(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description,
                         TUndoEvent event) {
    if (!Reopen()) return false;
    // Goes straight to the step, which calls the record at once, so unlike in Add it mustn't be
    // null.
    m_steps.back()->Add(owner, std::move(record));
    m_steps.back()->SetDescription(description);
    m_steps.back()->SetUndoEvent(event);
    return true;
}

bool xUndoManager::Merge(const QString& description, TUndoEvent event, bool resetTool) {
    if (!Reopen()) return false;
    m_steps.back()->SetDescription(description);
    m_steps.back()->SetUndoEvent(event);
    m_steps.back()->SetResetTool(resetTool);
    return true;
}

bool xUndoManager::MergePop(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description,
                            TUndoEvent event) {
    if (!Merge(owner, std::move(record), description, event)) return false;
    Pop();
    return true;
}

bool xUndoManager::PushResetTool() {
    if (!CanUndo()) return false;
    // Marks the last done step without opening it. This also lets CanUndo pass the step in which
    // the tool began.
    m_steps[m_current - 1]->SetResetTool(true);
    return true;
}

void xUndoManager::MergeActiveTool(xUndo* tool) {
    const auto first = FindFirst(tool);
    if (m_current == 0 || IsPush() || !first || *first >= m_current) return;
    Drop(m_current, m_steps.size());  // undone steps would come back to life within the merged one
    if (*first + 1 == m_steps.size()) return;
    Change change(*this);
    // With six steps and a tool that began in step 3, the records of steps 4 and 5 are put behind
    // its own in order. The emptied steps are dropped and `m_current` becomes 4; the merged step
    // keeps the description and settings of step 3.
    for (size_t i = *first + 1; i < m_steps.size(); ++i) m_steps[*first]->AppendStack(m_steps[i].get());
    Drop(*first + 1, m_steps.size());
    m_current = m_steps.size();
    change.Tell(this, std::nullopt);
}

bool xUndoManager::FlipStack(bool flip) {
    if (IsPush()) m_steps.back()->SetFlip(flip);
    return IsPush();
}

bool xUndoManager::ShowProgress(bool show) {
    if (IsPush()) m_steps.back()->ShowProgress(show);
    return IsPush();
}

void xUndoManager::Reset() {
    Change change(*this);
    Drop(0, m_steps.size());
    m_open.clear();
    m_current = 0;
    change.Tell(this, TUndoManager::Changed);
}

bool xUndoManager::Remove(const std::vector<Item>& items, bool undo) {
    // Objects that die while records are being dropped end up here; their records are already on
    // the way out.
    if (m_busy || m_steps.empty()) return false;
    bool removed = false;
    const bool ran = RemoveWith([&](xUndoStack& step) {
        for (const Item& item : items)
            removed |= std::holds_alternative<xUndo*>(item) ? step.Remove(std::get<xUndo*>(item))
                                                            : step.Remove(std::get<xUndoData*>(item), undo);
    });
    return ran || removed;
}

bool xUndoManager::RemoveWith(const std::function<void(xUndoStack&)>& remove) {
    if (m_busy || m_steps.empty()) return false;
    const size_t done = m_current;
    // Undoing or destroying a record may call Remove again, which would drop steps under this
    // loop.
    m_busy = true;
    for (const auto& step : m_steps) remove(*step);
    m_busy = false;
    Compact();
    OnDataRemoved();
    // Compact moves the cursor only for done steps, so losing undone ones alone gives false.
    return m_current != done;
}

/// Drops the steps that have become empty.
void xUndoManager::Compact() {
    // Runs from the end so that dropping a step leaves the indices still to come valid. The open
    // step stays even when empty, because Pop needs it. With `m_current` at 3 and steps 1 and 4
    // empty, dropping 4 leaves the cursor alone and dropping 1 moves it to 2.
    for (size_t i = m_steps.size() - (IsPush() ? 1 : 0); i-- > 0;) {
        if (!m_steps[i]->GetStack().empty()) continue;
        Drop(i, i + 1);
        if (i < m_current) --m_current;
    }
    // Inner starts mustn't lie behind the end of a step that lost records: a start of 4 becomes 2
    // when only 2 are left.
    for (size_t& start : m_open) start = std::min(start, m_steps.back()->GetSize());
}

void xUndoManager::OnDataRemoved() {
    Change change(*this);
    change.Tell(this, TUndoManager::Changed);
}

unsigned long long xUndoManager::GetMemorySize() const {
    unsigned long long sum = 0;
    for (const auto& step : m_steps) sum += step->GetMemory();
    return sum;
}
