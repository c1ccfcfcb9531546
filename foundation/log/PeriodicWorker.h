#pragma once

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <thread>

namespace logging {

/// Calls a function again and again on a thread of its own, and once more when it is stopped.
class PeriodicWorker {
public:
    PeriodicWorker(std::chrono::seconds interval, std::function<void()> work)
        : m_thread([this, interval, work = std::move(work)] { Run(interval, work); }) {}
    ~PeriodicWorker() { Stop(); }

    /// Returns after the last call.
    void Stop();

private:
    void Run(std::chrono::seconds interval, const std::function<void()>& work);

    bool m_stop = false;
    std::condition_variable m_wakeUp;
    std::mutex m_mutex;
    std::thread m_thread;
};

}  // namespace logging
