/*
 * Keeps a linear history of operations, each with the state of its object before and after. m_done
 * splits it: operations before that position can be undone, those from it on can be redone.
 * StartUndoOperation and EndUndoOperation record the two states, and Undo and Redo load one and
 * move m_done. Objects aren't owned, so their signals remove their operations through Forget.
 */
#include "VexelView/core/TUndoList.h"

#include <algorithm>

struct TUndoList::TUndoOperationLink {
    int Number;
    TUndoObject* Object;  // taken out when the object goes
    QString Name;
    std::unique_ptr<UndoState> StartState;
    std::unique_ptr<UndoState> EndState;  // null while the operation is open
    int Kind;
};

// The watcher is the context of the signal connections, so they end with it and no longer reach
// this list.
TUndoList::TUndoList() : m_watcher(std::make_unique<QObject>()) {}
TUndoList::~TUndoList() = default;

int TUndoList::StartUndoOperation(TUndoObject* object, const QString& name, int kind) {
    auto state = object ? object->SaveUndoState(kind) : nullptr;
    if (!state) return 0;
    // A new operation makes the undone ones unreachable, but only once its state was saved; a
    // failed start keeps redo intact.
    m_operations.erase(At(m_done), m_operations.end());
    const auto large = [](const TUndoOperationLink& o) { return o.StartState->IsLarge(); };
    const bool crowded =
        state->IsLarge() && std::count_if(m_operations.begin(), m_operations.end(), large) == LargeCapacity;
    // History has no gaps: what is older goes too.
    while (crowded && !large(m_operations.front())) m_operations.pop_front();
    // In the crowded case this removes the oldest large state itself. With room for two, the
    // history small, large, small, large shrinks to small, large before a new large one joins.
    if (crowded || Count() == Capacity) m_operations.pop_front();
    // Has to come before push_back, or Watch would find the new operation and take the object for
    // watched already.
    Watch(object);
    m_operations.push_back({++m_number, object, name, std::move(state), nullptr, kind});
    m_done = Count();
    Notify();
    return m_number;
}

bool TUndoList::EndUndoOperation(int number, int kind) {
    const auto found = std::find_if(m_operations.begin(), m_operations.end(),
                                    [&](const TUndoOperationLink& o) { return o.Number == number; });
    if (found == m_operations.end() || found->EndState) return false;
    found->EndState = found->Object->SaveUndoState(kind);
    // Zero keeps the kind given at the start.
    if (kind) found->Kind = kind;
    return found->EndState != nullptr;
}

Result<int> TUndoList::Undo() {
    if (!CanUndo()) return Fail(Failure::Kind::NotFound, "Nothing to undo");
    const auto operation = At(m_done - 1);
    const int kind = operation->Kind;
    // An operation left open is undone too; what it did so far must survive for redo.
    if (!operation->EndState) operation->EndState = operation->Object->SaveUndoState(kind);
    if (!operation->Object->LoadUndoRedoState(*operation->StartState)) {
        return Fail(Failure::Kind::Io, "Can not open undo file!");
    }
    // Moves only after a successful load, so a failed undo can be tried again. Loading must not
    // emit UndoStatesLost, since Forget would then lower m_done as well.
    --m_done;
    Notify();
    return kind;
}

Result<int> TUndoList::Redo() {
    if (!CanRedo()) return Fail(Failure::Kind::NotFound, "Nothing to redo");
    const auto operation = At(m_done);
    const int kind = operation->Kind;
    if (!operation->Object->LoadUndoRedoState(*operation->EndState)) {
        return Fail(Failure::Kind::Io, "Can not open undo file!");
    }
    ++m_done;
    Notify();
    return kind;
}

void TUndoList::ClearUndoStack() {
    m_operations.clear();
    m_done = 0;
    Notify();
}

bool TUndoList::CanRedo() const {
    // An undone operation whose end state couldn't be saved blocks redo here, so Redo can rely on
    // EndState.
    return m_done < Count() && std::next(m_operations.begin(), m_done)->EndState;
}

QString TUndoList::UndoName() const {
    return CanUndo() ? std::next(m_operations.begin(), m_done - 1)->Name : QString();
}

QString TUndoList::RedoName() const {
    return CanRedo() ? std::next(m_operations.begin(), m_done)->Name : QString();
}

void TUndoList::Watch(TUndoObject* object) {
    const bool watched = std::any_of(m_operations.begin(), m_operations.end(),
                                     [&](const TUndoOperationLink& o) { return o.Object == object; });
    if (watched) return;
    // Connections outlive operations that were dropped for space or cleared; without this they
    // would pile up.
    QObject::disconnect(object, nullptr, m_watcher.get(), nullptr);
    QObject::connect(object, &QObject::destroyed, m_watcher.get(), [this](QObject* gone) { Forget(gone); });
    QObject::connect(object, &TUndoObject::UndoStatesLost, m_watcher.get(), [this, object] { Forget(object); });
}

void TUndoList::Forget(const QObject* object) {
    int index = 0;
    for (auto o = m_operations.begin(); o != m_operations.end();) {
        if (o->Object != object) {
            ++o, ++index;
            continue;
        }
        // The index stands still on removal because later operations move up. Forgetting A in A,
        // B, A, C with m_done 3 leaves B, C with m_done 1.
        if (index < m_done) --m_done;
        o = m_operations.erase(o);
    }
    Notify();
}

void TUndoList::Notify() const {
    if (Changed) Changed();
}
