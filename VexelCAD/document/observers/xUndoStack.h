#pragma once

#include <QString>
#include <any>
#include <functional>
#include <list>
#include <memory>

#include "VexelCAD/document/observers/DocumentTypes.h"

/// Whatever can be undone. Records in the history name it by its address; it takes them out of the history itself
/// before it dies.
class xUndo {
public:
    virtual ~xUndo() = default;
};

/// One change that can be taken back.
class xUndoData {
public:
    virtual ~xUndoData() = default;
    virtual void OnUndo() = 0;
    virtual void OnRedo() = 0;
    /// Called once, when the record joins a step. Some records make their change here.
    virtual void OnInitialize() {}
    /// About how many thousand bytes the record holds.
    virtual unsigned long long GetMemory() const { return 10; }
};

/// Marks a step as a tool's, and is the base of what tools record.
class xWidgetUndo : public xUndoData {
public:
    void OnUndo() override {}
    void OnRedo() override {}
};

/// A named step of the history: records in the order of their changes, each with its owner.
class xUndoStack {
public:
    enum class TUndoRedoEvent { BeforeUndo, AfterUndo, BeforeRedo, AfterRedo };
    using Record = std::pair<xUndo*, std::unique_ptr<xUndoData>>;

    xUndoStack(QString description, TUndoEvent event, bool resetTool, bool flip)
        : m_event(event), m_description(std::move(description)), m_resetTool(resetTool), m_flip(flip) {}

    void Add(xUndo* owner, std::unique_ptr<xUndoData>&& record);
    void AddFront(xUndo* owner, std::unique_ptr<xUndoData>&& record);
    /// Takes all records of a later step.
    void AppendStack(xUndoStack* other) { m_records.splice(m_records.end(), other->m_records); }

    void Undo();
    void Redo();

    bool Exist(xUndo* owner) const;
    /// False for steps that only mark where a tool began.
    bool ChangesDocument() const;
    /// Hands out the last record; null when there is none.
    std::unique_ptr<xUndoData> RevertLast();
    /// Forgets records without undoing them, unless `undo` says so. True when there were any.
    bool Remove(xUndoData* record, bool undo);
    bool Remove(xUndo* owner);
    /// Forgets all records after the first `count`.
    void Shorten(size_t count);
    /// The records that are a T or whose owner is one.
    template <class T>
    void RemoveWhileKeepingOtherUndoTypes(bool undo) {
        m_records.remove_if([&](Record& record) { return Matches<T>(record, undo); });
    }
    /// The first such record and all that follow it.
    template <class T>
    void Remove(bool undo) {
        const auto first =
            std::find_if(m_records.begin(), m_records.end(), [&](Record& record) { return Matches<T>(record, undo); });
        m_records.erase(first, m_records.end());
    }

    void SetDescription(const QString& text) { m_description = text; }
    QString GetDescription() const { return m_description; }
    void SetUndoEvent(TUndoEvent event) { m_event = event; }
    TUndoEvent GetUndoEvent() const { return m_event; }
    /// Undoing the step first switches the default layer's tool off.
    void SetResetTool(bool reset) { m_resetTool = reset; }
    bool GetResetTool() const { return m_resetTool; }
    /// The order of the records turns round after each undo and redo, so that both run them in the same order.
    void SetFlip(bool flip) { m_flip = flip; }
    void ShowProgress(bool show) { m_showProgress = show; }
    /// Called around undo and redo, with data that the step keeps for it.
    void SetUndoRedoEvent(std::function<void(TUndoRedoEvent, std::any&)> callback) { m_callback.swap(callback); }

    const std::list<Record>& GetStack() const { return m_records; }
    unsigned long long GetMemory() const;
    size_t GetSize() const { return m_records.size(); }

private:
    template <class T>
    static bool Matches(Record& record, bool undo) {
        T* match = dynamic_cast<T*>(record.second.get());
        if (undo && match) record.second->OnUndo();
        return match || dynamic_cast<T*>(record.first);
    }
    template <class Step>
    void Run(TUndoRedoEvent before, TUndoRedoEvent after, Step&& step);

    std::list<Record> m_records;
    TUndoEvent m_event;
    QString m_description;
    bool m_resetTool, m_flip, m_showProgress = false;
    std::function<void(TUndoRedoEvent, std::any&)> m_callback;
    std::any m_callbackData;
};
