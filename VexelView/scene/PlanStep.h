#pragma once

#include <QPointer>

#include "VexelView/scene/TObject3D.h"

/// One change of the plan, open for as long as this lives, also when something throws: a single step of undo. At its
/// end the plan is checked for conflicts, all that shows it hears of the change, and the views are drawn.
class PlanStep {
public:
    PlanStep(TObject3D& item, const QString& name);
    /// Of all of them at once.
    PlanStep(PlannerHost& host, const QList<TObject3D*>& items, const QString& name);
    ~PlanStep();
    PlanStep(const PlanStep&) = delete;
    PlanStep& operator=(const PlanStep&) = delete;

    /// The item was just made: undo takes it away again.
    static void Created(TObject3D& item, const QString& name);
    /// The end of a step, for changes that undo doesn't keep.
    static void Follow(PlannerHost& host, TObject3D* item = nullptr);

private:
    PlannerHost& m_host;
    QPointer<TObject3D> m_item;
    int m_undo;
};

/// Several items as one object for the undo list. It belongs to their collection, as long as which their steps live.
class ItemGroup : public TUndoObject {
public:
    ItemGroup(const QList<TObject3D*>& items, TObject3DCollection& owner);

    std::unique_ptr<UndoState> SaveUndoState(int kind) override;
    bool LoadUndoRedoState(const UndoState& state) override;

private:
    struct State;
    std::vector<QPointer<TObject3D>> m_items;
};
