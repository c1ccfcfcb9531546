#pragma once

#include <optional>
#include <variant>
#include <vector>

#include "VexelCAD/document/observers/InputEvents.h"
#include "VexelCAD/document/observers/xLambdaObserver.h"
#include "VexelCAD/document/observers/xUndoStack.h"

/// The history of the document. A step is opened with Push, filled with Add and closed with Pop; while one is open,
/// another Push joins it, and each Pop closes what its own Push began. Steps that a tool's work rests on can't be
/// undone while the tool is active. Records that leave the history are never undone: their changes stay. Callbacks
/// without arguments on the observer hear of every change. For the GUI thread.
class xUndoManager : public IxUndoManagerEvent, public xLambdaObserver {
public:
    using Item = std::variant<xUndoData*, xUndo*>;

    xUndoManager() = default;
    ~xUndoManager() override;

    /// Also false while a step is open, and within an undo.
    bool CanUndo() const;
    bool CanRedo() const;
    QString GetUndoDescription() const;
    QString GetRedoDescription() const;
    /// `sender` is the listener that asked; it gets no notification. False when nothing could be undone.
    bool Undo(IxUndoManagerEvent* sender = nullptr);
    bool Redo(IxUndoManagerEvent* sender = nullptr);

    void Push(const QString& description, TUndoEvent event = TUndoEvent::Repaint, bool resetTool = false,
              bool flip = false);
    /// Needs an open step.
    void Add(xUndo* owner, std::unique_ptr<xUndoData>&& record, bool front = false);
    /// `revertEmpty`: a step without records doesn't enter the history.
    void Pop(bool revertEmpty = false);
    /// A step of one record, or one more record of the open step.
    void PushPop(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description,
                 TUndoEvent event = TUndoEvent::Repaint);
    /// Forgets what was recorded since the last Push, or without an open step the last step, and closes it.
    void Revert();
    /// Takes the open step's last record back out; null when there is none.
    std::unique_ptr<xUndoData> RevertLastAdded() const;

    /// These open the last step again: call Add and Pop afterwards. They do nothing, and leave the record to the
    /// caller, when nothing can be undone.
    bool Merge(std::optional<bool> flip = {});
    bool Merge(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description, TUndoEvent event);
    bool Merge(const QString& description, TUndoEvent event, bool resetTool);
    /// The same, and closes it.
    bool MergePop(xUndo* owner, std::unique_ptr<xUndoData>&& record, const QString& description, TUndoEvent event);
    bool PushResetTool();
    /// Everything recorded since the tool's first record becomes one step.
    void MergeActiveTool(xUndo* tool);

    /// Settings of the open step. False when there is none.
    bool FlipStack(bool flip);
    bool ShowProgress(bool show);

    void Reset();
    /// Forgets records, by themselves or by owner. `undo` first undoes those named by themselves.
    bool Remove(const std::vector<Item>& items, bool undo);
    bool Remove(Item item, bool undo) { return Remove(std::vector<Item>{item}, undo); }
    /// All records that are a T or belong to one; without `keepOthers`, all later ones of their steps as well.
    /// True when steps vanished from the past.
    template <class T>
    bool Remove(bool undo, bool keepOthers) {
        return RemoveWith([&](xUndoStack& step) {
            keepOthers ? step.RemoveWhileKeepingOtherUndoTypes<T>(undo) : step.Remove<T>(undo);
        });
    }
    /// For callers that changed records themselves.
    void OnDataRemoved();

    bool IsPush() const { return !m_open.empty(); }
    size_t GetPushSize() const { return IsPush() ? m_steps.back()->GetSize() : 0; }
    bool IsUndoRedoInvoked() const { return m_invoked; }
    unsigned long long GetMemorySize() const;
    const std::vector<std::unique_ptr<xUndoStack>>& GetList() const { return m_steps; }
    /// How many steps are done; the open one isn't.
    size_t GetCurrentUndoStack() const { return m_current; }

    void SetUndoDisabled(bool disabled) { m_disabled = disabled; }
    bool GetUndoDisabled() const { return m_disabled; }
    void SetMaxUndoSteps(int steps) { m_maxSteps = steps; }
    int GetMaxUndoSteps() const { return m_maxSteps; }
    void SetMinUndoSteps(int steps) { m_minSteps = steps; }
    int GetMinUndoSteps() const { return m_minSteps; }
    /// In thousands of bytes.
    void SetMaxMemorySize(unsigned long long size) { m_maxMemory = size; }
    unsigned long long GetMaxMemorySize() const { return m_maxMemory; }

    void OnUndoManagerChange(IxUndoManagerEvent*, TUndoManager) override {}
    void OnUndoManagerPop(IxUndoManagerEvent*) override {}

private:
    class Change;
    /// The first step with a record of this owner.
    std::optional<size_t> FindFirst(xUndo* owner) const;
    bool Reopen();
    bool RemoveFirst();
    bool RemoveWith(const std::function<void(xUndoStack&)>& remove);
    void Compact();
    void Drop(size_t begin, size_t end);
    void UndoEvent(TUndoEvent event) const;

    std::vector<std::unique_ptr<xUndoStack>> m_steps;
    size_t m_current = 0;
    /// For each Push that wasn't closed yet, how many records the step had.
    std::vector<size_t> m_open;
    int m_maxSteps = 100, m_minSteps = 2;
    unsigned long long m_maxMemory = 2048000;
    bool m_busy = false, m_invoked = false, m_disabled = false;
};

/// Keeps a step open for as long as it lives, also when something throws.
class xUndoStep {
public:
    xUndoStep(xUndoManager* manager, const QString& description, TUndoEvent event = TUndoEvent::Repaint)
        : m_manager(manager) {
        if (m_manager) m_manager->Push(description, event);
    }
    ~xUndoStep() {
        if (m_manager) m_manager->Pop(true);
    }
    xUndoStep(const xUndoStep&) = delete;
    xUndoStep& operator=(const xUndoStep&) = delete;

private:
    xUndoManager* m_manager;
};
