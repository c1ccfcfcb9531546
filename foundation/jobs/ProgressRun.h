#pragma once

#include <QString>
#include <exception>
#include <functional>
#include <future>
#include <memory>

#include "foundation/dispatch/callback_dispatcher.h"

class xProgress;

/// A job on its worker thread, as the window that shows it sees it. All members are for the thread
/// that made it.
class ProgressRun {
public:
    struct Look {
        QString title;
        bool cancelable = false;
        bool busy = false;  ///< no percentages are to be shown
    };

    /// Starts the job, which has to outlive the run.
    ProgressRun(xProgress& job, Look look);
    /// Waits for the job.
    ~ProgressRun();

    const Look& look() const { return m_look; }

    /// The event loop calls `progress` with the newest percentage, and `finished` once, also when the
    /// job had ended before.
    void Watch(std::function<void(int)> progress, std::function<void()> finished);
    /// Asks the job to stop. The window stays until `finished`.
    void Cancel();
    bool IsCancelled() const { return m_cancelled; }

    bool IsFinished() const;
    /// Blocks at most `milliseconds`, or as long as it takes; true when the job has ended.
    bool Wait(int milliseconds = -1);
    /// What the job threw, if it has ended.
    std::exception_ptr Error() const { return m_error; }

private:
    void Deliver();

    xProgress& m_job;
    const Look m_look;
    bool m_cancelled = false;
    std::function<void(int)> m_progress;
    std::function<void()> m_finished;
    std::atomic<int> m_percent{0};
    std::atomic<bool> m_queued{false};  ///< one call in the queue carries any number of reports
    std::exception_ptr m_error;
    xQt::callback_dispatcher m_queue;
    std::future<void> m_worker;
};

/// How the layers above take part in runs. They set these at start, on the GUI thread.
struct ProgressHooks {
    /// Shows a run and returns when it has finished. Without a window the caller just waits.
    std::function<void(ProgressRun&)> window;
    /// Whether work has to stay on the calling thread just now. Any thread may ask.
    std::function<bool()> staysInline;
    /// Hears true before a run and false after it.
    std::function<void(bool begins)> running;
};
ProgressHooks& progressHooks();
