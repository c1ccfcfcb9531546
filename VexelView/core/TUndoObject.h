#pragma once

#include <QObject>
#include <memory>

/// One saved state of an object. Each kind of object derives its own.
class UndoState {
public:
    virtual ~UndoState() = default;
    /// Holds a volume or the like, of which only a few can be kept.
    virtual bool IsLarge() const { return false; }
};

/// Base of everything whose changes the planner can undo. The undo list owns the saved states, so an
/// object may take part in any number of operations.
class TUndoObject : public QObject {
    Q_OBJECT

public:
    /// The present state, or null when there is none to return to.
    /// `kind` is what the operation was started with.
    virtual std::unique_ptr<UndoState> SaveUndoState(int kind);
    /// Returns to a state that this object saved. False leaves the object as it was.
    virtual bool LoadUndoRedoState(const UndoState& state);

signals:
    /// The states saved so far don't fit the object any more.
    void UndoStatesLost();
};
