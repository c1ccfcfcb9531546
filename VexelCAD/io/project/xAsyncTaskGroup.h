#pragma once

#include <atomic>
#include <functional>
#include <future>
#include <memory>

/// Tasks in the background that somebody waits for together.
class xAsyncTaskGroup {
public:
    xAsyncTaskGroup();
    /// Waits for what still runs.
    ~xAsyncTaskGroup();
    xAsyncTaskGroup(const xAsyncTaskGroup&) = delete;
    xAsyncTaskGroup& operator=(const xAsyncTaskGroup&) = delete;

    /// The future also carries what the task threw. Dropping it doesn't wait.
    std::future<void> AddAsyncTask(std::function<void()> task);
    void AwaitAsyncTasks();

    bool IsTaskAdded() const { return m_added; }
    bool IsAwaitCalled() const { return m_awaited; }

private:
    struct Pool;
    std::unique_ptr<Pool> m_pool;
    std::atomic<bool> m_added{false}, m_awaited{false};
};
