/*
 * Runs previews on one worker thread that lives as long as its Preview. Start puts the newest task
 * into a single slot, cancels the running job and wakes the thread. Run empties the slot, computes
 * without the lock and dispatches the answer to the GUI thread. The mutex guards the slot, the
 * running job and the stop flag, while the busy flag belongs to the GUI thread alone.
 */
#include "VexelCAD/tools/base/Preview.h"

#include <condition_variable>
#include <mutex>
#include <thread>

#include "foundation/dispatch/dispatch.h"

std::function<void(bool)> Preview::BusyChanged;

struct Preview::Worker : qv::lifetime_tracker_t {
    ~Worker() { SetBusy(false); }
    /// For the GUI thread.
    void SetBusy(bool on) {
        // Shared by all workers: when two overlap it goes 1, 2, 1, 0, and BusyChanged is called
        // only at the first 1 and at the 0.
        static int all = 0;
        if (std::exchange(busy, on) == on) return;
        all += on ? 1 : -1;
        if (all == on && BusyChanged) BusyChanged(on);
    }
    void Run() {
        for (std::unique_lock lock(mutex);;) {
            wakeUp.wait(lock, [&] { return task || stop; });
            if (stop) return;
            const Task work = std::exchange(task, {});
            const auto job = running = std::make_shared<Job>();
            lock.unlock();
            std::function<void()> show;
            try {
                show = work(*job);
            } catch (const std::exception& error) {
                qCritical("A preview failed: %s", error.what());
            }
            if (show)
                qv::dispatch(this, [job, show] {
                    // Start may have cancelled the job while its answer was queued.
                    if (!job->IsCancelled()) show();
                });
            lock.lock();
            if (!task)
                qv::dispatch(this, [this, job] {
                    const std::lock_guard guard(mutex);
                    if (!task && running == job) SetBusy(false);
                });
        }
    }

    std::mutex mutex;
    std::condition_variable wakeUp;
    Task task;
    std::shared_ptr<Job> running;
    bool stop = false, busy = false;
    // Comes last, because the thread uses the members above as soon as it exists.
    std::thread thread{[this] { Run(); }};
};

Preview::Preview() : m_worker(std::make_unique<Worker>()) {}

Preview::~Preview() {
    {
        const std::lock_guard lock(m_worker->mutex);
        m_worker->stop = true;
        if (m_worker->running) m_worker->running->Cancel();
    }
    m_worker->wakeUp.notify_one();
    m_worker->thread.join();
}

void Preview::Start(Task task) {
    // An empty task, as from Drop, ends the busy state at once, even if the cancelled job still
    // computes.
    m_worker->SetBusy(static_cast<bool>(task));
    {
        const std::lock_guard lock(m_worker->mutex);
        m_worker->task = std::move(task);
        if (m_worker->running) m_worker->running->Cancel();
    }
    m_worker->wakeUp.notify_one();
}
