/*
 * Wraps a function that takes a Job as an xProgress, runs it behind the progress window and turns
 * exceptions into a failed Status. Cancelling isn't reported here: the answer of ExecuteProgress
 * is dropped, and the work learns of it through its Job.
 */
#include "foundation/jobs/RunWithProgress.h"

namespace {

/// Lets a job handle listen to the progress window.
class HandleProgress : public xProgress {
public:
    explicit HandleProgress(std::function<void(Job&)> work) : m_work(std::move(work)) {}
    void Execute() override { m_work(m_job); }
    void Abort() override { m_job.Cancel(); }

private:
    std::function<void(Job&)> m_work;
    // Cuts off decimals: 0.999 is reported as 99.
    Job m_job{[this](double fraction) { NotifyProgressUpdate(static_cast<int>(fraction * 100)); }};
};

}  // namespace

Status qv::internals::RunJob(std::function<void(Job&)> work, const xProgressBar::Title& title,
                             const ProgressLook& look) {
    try {
        xProgressBar::ExecuteProgress(std::make_unique<HandleProgress>(std::move(work)), title, look.cancelable,
                                      look.busy, look.delayed);
        return {};
    } catch (const std::bad_alloc&) {
        // std::bad_alloc is also a std::exception, so it has to be caught first.
        return Fail(Failure::Kind::Internal, "There is not enough memory for this operation.");
    } catch (const std::exception& error) {
        return Fail(Failure::Kind::Internal, error.what());
    }
}
