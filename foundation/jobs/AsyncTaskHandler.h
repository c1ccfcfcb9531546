#pragma once

#include <condition_variable>
#include <functional>
#include <mutex>
#include <queue>
#include <thread>
#include <vector>

/// Runs tasks in the background in the order given, at most `concurrency` at once; below 1 means one.
/// Its destructor first runs what is still queued.
class AsyncTaskHandler {
public:
    explicit AsyncTaskHandler(int concurrency);
    ~AsyncTaskHandler();

    /// `done` follows the task on the same thread, unless the task threw; that is only logged.
    void addTask(std::function<void()> task, std::function<void()> done = {});

private:
    void Work();

    std::mutex m_mutex;
    std::condition_variable m_wakeUp;
    std::queue<std::function<void()>> m_tasks;
    bool m_stop = false;
    std::vector<std::thread> m_workers;
};
