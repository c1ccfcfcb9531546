/*
 * Brackets a change of the plan between the start and end of an undo operation, then has conflicts
 * checked and the views drawn. For several items, an ItemGroup passes saving and loading on to
 * each one still alive.
 */
#include "VexelView/scene/PlanStep.h"

#include "VexelView/scene/TObject3DCollection.h"

PlanStep::PlanStep(TObject3D& item, const QString& name)
    : m_host(item.Host()), m_item(&item), m_undo(m_host.StartUndoOperation(&item, name)) {}

// Needs a host with Items3D, which becomes the group's parent and so deletes it. m_item stays
// null.
PlanStep::PlanStep(PlannerHost& host, const QList<TObject3D*>& items, const QString& name)
    : m_host(host), m_undo(host.StartUndoOperation(new ItemGroup(items, *host.Items3D()), name)) {}

PlanStep::~PlanStep() {
    // Ended first, so the conflict check falls outside the undo step.
    m_host.EndUndoOperation(m_undo);
    Follow(m_host, m_item);
}

void PlanStep::Created(TObject3D& item, const QString& name) {
    constexpr int creation = 1;
    item.Host().EndUndoOperation(item.Host().StartUndoOperation(&item, name, creation));
    Follow(item.Host(), &item);
}

void PlanStep::Follow(PlannerHost& host, TObject3D* item) {
    if (TObject3DCollection* const plan = host.Items3D()) plan->CheckConflicts();
    host.OnItemChange(item, false);
    host.Draw();
}

struct ItemGroup::State : UndoState {
    std::vector<std::pair<QPointer<TObject3D>, std::unique_ptr<UndoState>>> Items;
};

ItemGroup::ItemGroup(const QList<TObject3D*>& items, TObject3DCollection& owner) : m_items(items.begin(), items.end()) {
    setParent(&owner);
    // Once one item loses its states, the group's are incomplete too.
    for (TObject3D* const item : items) connect(item, &TUndoObject::UndoStatesLost, this, &TUndoObject::UndoStatesLost);
}

std::unique_ptr<UndoState> ItemGroup::SaveUndoState(int kind) {
    auto state = std::make_unique<State>();
    for (const auto& item : m_items) {
        if (item) state->Items.emplace_back(item, item->SaveUndoState(kind));
    }
    return state;
}

bool ItemGroup::LoadUndoRedoState(const UndoState& state) {
    // A state of another class throws std::bad_cast; items destroyed since saving are skipped.
    for (const auto& [item, saved] : dynamic_cast<const State&>(state).Items) {
        if (item && saved) item->LoadUndoRedoState(*saved);
    }
    return true;
}
