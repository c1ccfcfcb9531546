#pragma once

#include <atomic>
#include <functional>
#include <mutex>

/// A long job that reports percentages and can be asked to stop.
class xProgress {
public:
    xProgress() = default;
    virtual ~xProgress() = default;
    xProgress(const xProgress&) = delete;
    xProgress& operator=(const xProgress&) = delete;

    /// Does the work, on whatever thread the runner chose.
    virtual void Execute() {}
    /// From any thread, while Execute runs. Execute is to return within a second.
    virtual void Abort() {}

    /// From any thread; the callback hears one percentage at a time.
    void NotifyProgressUpdate(int percent);
    void SetProgressCallback(std::function<void(int)> callback);

private:
    std::function<void(int)> m_progressCallback;
    std::mutex m_progressMutex;
};

/// A function that neither reports nor stops early.
class xLambdaProgress : public xProgress {
public:
    explicit xLambdaProgress(std::function<void()> task) : m_task(std::move(task)) {}
    void Execute() override;

private:
    std::function<void()> m_task;
};

/// A function that reports percentages and looks at an abort flag.
class xLambdaProgressWithUpdate : public xProgress {
public:
    using Task = std::function<void(const std::function<void(int)>& report, const std::atomic<bool>& abort)>;
    explicit xLambdaProgressWithUpdate(Task task) : m_task(std::move(task)) {}
    void Execute() override;
    void Abort() override { m_abort = true; }

private:
    Task m_task;
    std::atomic<bool> m_abort{false};
};
