#pragma once

#include <functional>
#include <memory>

#include "foundation/Job.h"

/// Computes a tool's previews in the background, one at a time. A new question replaces those that wait and cancels the
/// one that runs: only the newest answer is shown. For the GUI thread.
class Preview {
public:
    /// Hears when the first one begins to compute, and when none does any more. On the GUI thread.
    static std::function<void(bool busy)> BusyChanged;

    Preview();
    /// Waits until the last computation has noticed that nobody wants it.
    ~Preview();

    /// `compute(Job&)` runs in the background and works on copies. `show` gets what it returned, on the GUI thread.
    template <class Compute, class Show>
    void Ask(Compute compute, Show show) {
        Start([compute = std::move(compute), show = std::move(show)](Job& job) -> std::function<void()> {
            auto answer = std::make_shared<decltype(compute(job))>(compute(job));
            return [answer, show] { show(std::move(*answer)); };
        });
    }
    /// Nothing that was asked is shown any more.
    void Drop() { Start({}); }

private:
    using Task = std::function<std::function<void()>(Job&)>;
    void Start(Task task);

    struct Worker;
    const std::unique_ptr<Worker> m_worker;
};
