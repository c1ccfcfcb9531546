#pragma once

#include <QPointer>
#include <QString>
#include <functional>
#include <list>
#include <memory>

#include "VexelView/core/TUndoObject.h"
#include "foundation/Result.h"

/// The operations on plan objects that can be undone, oldest first. An operation is bracketed:
/// start, change the object, end. Undo and redo return the object to the state before and after.
class TUndoList {
public:
    static constexpr int Capacity = 1000;
    static constexpr int LargeCapacity = 10;  ///< of operations whose states are large

    TUndoList();
    ~TUndoList();

    /// Opens an operation and forgets what was undone before it. The result is its number for
    /// EndUndoOperation, or 0 when the object has no state to return to: then nothing is recorded.
    int StartUndoOperation(TUndoObject* object, const QString& name, int kind = 0);
    /// Closes an operation. False when it is closed already or was dropped meanwhile.
    bool EndUndoOperation(int number, int kind = 0);

    /// The kind of the operation that was undone or redone.
    Result<int> Undo();
    Result<int> Redo();
    void ClearUndoStack();

    bool CanUndo() const { return m_done > 0; }
    bool CanRedo() const;
    QString UndoName() const;
    QString RedoName() const;
    int Count() const { return static_cast<int>(m_operations.size()); }

    /// Called after every change of what can be undone or redone.
    std::function<void()> Changed;

private:
    struct TUndoOperationLink;
    using Operations = std::list<TUndoOperationLink>;

    Operations::iterator At(int index) { return std::next(m_operations.begin(), index); }
    void Watch(TUndoObject* object);
    void Forget(const QObject* object);
    void Notify() const;

    Operations m_operations;
    int m_done = 0;    // operations before this position are done, the others undone
    int m_number = 0;  // last number given out
    std::unique_ptr<QObject> m_watcher;
};
