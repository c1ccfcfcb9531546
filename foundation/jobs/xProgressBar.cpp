/*
 * Decides whether a job runs on the calling thread or on a worker with a window. It stays on the
 * calling thread when the staysInline hook says so, when another run is counted in `instances`, or
 * away from the GUI thread. Otherwise a ProgressRun carries it, and its error and cancellation
 * come back from there.
 */
#include "foundation/jobs/xProgressBar.h"

#include <QCoreApplication>
#include <QThread>

#include "foundation/jobs/ProgressRun.h"

namespace {

constexpr int graceMilliseconds = 75;

std::atomic<int> instances{0};

struct Instance {
    // One atomic step, so of several calls at once only one is first.
    const bool isFirst = instances++ == 0;
    ~Instance() { --instances; }
};

struct Announcement {
    explicit Announcement(const std::function<void(bool)>& running) : hook(running) {
        if (hook) hook(true);
    }
    ~Announcement() {
        if (hook) hook(false);
    }
    const std::function<void(bool)>& hook;
};

bool OnGuiThread() {
    const QCoreApplication* application = QCoreApplication::instance();
    return !application || application->thread() == QThread::currentThread();
}

}  // namespace

bool xProgressBar::IsProgressActive() {
    return instances > 0;
}

bool xProgressBar::ExecuteProgress(std::function<void()>&& work, const Title& title, bool delayed) {
    return ExecuteProgress(std::make_unique<xLambdaProgress>(std::move(work)), title, false, true, delayed);
}

bool xProgressBar::ExecuteProgress(std::unique_ptr<xProgress>&& job, const Title& title, bool cancelable, bool busy,
                                   bool delayed) {
    const ProgressHooks& hooks = progressHooks();
    if (hooks.staysInline && hooks.staysInline()) {
        job->Execute();
        return false;
    }
    const Instance instance;
    if (!instance.isFirst || !OnGuiThread()) {
        job->Execute();
        return false;
    }

    // Declared before `run` and hence destroyed after it, as the run's destructor still uses the
    // job.
    const auto owned = std::move(job);
    const Announcement announcement(hooks.running);
    ProgressRun run(*owned, {title.text, cancelable, busy});
    // A delayed job that ends within 75 ms, say after 40, gets no window; without the delay this
    // first wait is skipped.
    if (!(delayed && run.Wait(graceMilliseconds)) && hooks.window) hooks.window(run);
    run.Wait();
    if (run.Error()) std::rethrow_exception(run.Error());
    return run.IsCancelled();
}
