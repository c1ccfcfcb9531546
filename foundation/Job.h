#pragma once

#include <atomic>
#include <functional>

/// Progress and cancel of one long operation, shared by the thread that works and the one that
/// watches. Every member may be called from any thread.
class Job {
public:
    Job() = default;
    /// `watcher` hears each change of the progress, from the thread that reports it.
    explicit Job(std::function<void(double)> watcher) : m_watcher(std::move(watcher)) {}
    Job(const Job&) = delete;
    Job& operator=(const Job&) = delete;

    /// For callers that neither watch nor cancel.
    static Job& Silent() {
        static Job silent;
        return silent;
    }

    void Cancel() noexcept {
        if (this != &Silent()) m_cancelled.store(true, std::memory_order_relaxed);
    }
    /// Work asks this at least every tenth of a second and stops soon after it is true.
    [[nodiscard]] bool IsCancelled() const noexcept { return m_cancelled.load(std::memory_order_relaxed); }

    /// Progress from 0 to 1. Changes below a hundredth aren't passed on.
    void Report(double fraction) {
        const int percent = static_cast<int>(fraction * 100);
        if (m_percent.exchange(percent, std::memory_order_relaxed) != percent && m_watcher) m_watcher(fraction);
    }

private:
    std::function<void(double)> m_watcher;
    std::atomic<bool> m_cancelled{false};
    std::atomic<int> m_percent{-1};
};
