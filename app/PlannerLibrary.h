#pragma once

#include <QObject>
#include <future>

#include "foundation/Result.h"

struct PlannerEntry;

/// The planner, which is many times the browser's size: the program starts without it and loads it beside the
/// patient list.
class PlannerLibrary : public QObject {
public:
    PlannerLibrary();
    /// Begins to load it, on a thread of its own, as soon as the window has been painted.
    void LoadBehind(QWidget& window);
    /// Waits until it is there. Fails when it is missing or damaged.
    Result<const PlannerEntry*> Entry();

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    using Start = const PlannerEntry* (*)();
    static Result<Start> Load();
    void Begin();

    std::future<Result<Start>> m_loading;
    const PlannerEntry* m_entry = nullptr;
};
