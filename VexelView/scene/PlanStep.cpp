#include "VexelView/scene/PlanStep.h"

#include "VexelView/scene/TObject3DCollection.h"

PlanStep::PlanStep(TObject3D& item, const QString& name)
    : m_host(item.Host()), m_item(&item), m_undo(m_host.StartUndoOperation(&item, name)) {}

PlanStep::~PlanStep() {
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
