/*
 * Runs a job on a thread of its own and passes its progress and end to the thread that shows it.
 * The job's reports only store m_percent and queue a Deliver, which calls the watcher's functions.
 * The future m_worker tells whether the job has ended.
 */
#include "foundation/jobs/ProgressRun.h"

#include "foundation/jobs/xProgress.h"

ProgressRun::ProgressRun(xProgress& job, Look look) : m_job(job), m_look(std::move(look)) {
    m_job.SetProgressCallback([this](int percent) {
        m_percent = percent;
        // Reports of 10, 11 and 12 before the queue gets its turn cause one Deliver, with 12.
        if (!m_queued.exchange(true)) m_queue.dispatch([this] { Deliver(); });
    });
    m_worker = std::async(std::launch::async, [this] {
        try {
            m_job.Execute();
        } catch (...) {
            m_error = std::current_exception();
        }
        m_queue.dispatch([this] {
            Wait();  // the worker has only to return
            Deliver();
        });
    });
}

ProgressRun::~ProgressRun() {
    if (!IsFinished()) m_job.Abort();  // only when its window failed
    m_worker.wait();
    // The callback holds `this`, and the job outlives the run.
    m_job.SetProgressCallback({});
}

void ProgressRun::Watch(std::function<void(int)> progress, std::function<void()> finished) {
    m_progress = std::move(progress);
    m_finished = std::move(finished);
    m_queue.dispatch([this] { Deliver(); });
}

void ProgressRun::Deliver() {
    // Cleared before m_percent is read, so that a later report queues a new call rather than
    // getting lost.
    m_queued = false;
    if (m_progress) m_progress(m_percent);
    // Emptied before the call, so that a further Deliver can't call it again.
    if (IsFinished() && m_finished) std::exchange(m_finished, {})();
}

void ProgressRun::Cancel() {
    m_cancelled = true;
    m_job.Abort();
}

bool ProgressRun::IsFinished() const {
    return m_worker.wait_for(std::chrono::seconds(0)) == std::future_status::ready;
}

bool ProgressRun::Wait(int milliseconds) {
    if (milliseconds >= 0)
        return m_worker.wait_for(std::chrono::milliseconds(milliseconds)) == std::future_status::ready;
    m_worker.wait();
    return true;
}

ProgressHooks& progressHooks() {
    static ProgressHooks hooks;
    return hooks;
}
