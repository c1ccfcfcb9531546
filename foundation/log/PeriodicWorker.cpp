/*
 * Calls a function after each interval on a thread of its own until Stop, which wakes the thread
 * and waits for one last call.
 */
#include "foundation/log/PeriodicWorker.h"

namespace logging {

void PeriodicWorker::Stop() {
    {
        const std::lock_guard lock(m_mutex);
        m_stop = true;
    }
    m_wakeUp.notify_all();
    if (m_thread.joinable()) m_thread.join();
}

void PeriodicWorker::Run(std::chrono::seconds interval, const std::function<void()>& work) {
    for (bool last = false; !last;) {
        {
            std::unique_lock lock(m_mutex);
            m_wakeUp.wait_for(lock, interval, [this] { return m_stop; });
            // Read under the lock; a stop 20 s into a 60 s interval brings the last call at once.
            last = m_stop;
        }
        work();
    }
}

}  // namespace logging
