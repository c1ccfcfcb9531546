#pragma once

#include <QWidget>
#include <functional>
#include <memory>

#include "ai/head/Ct.h"
#include "foundation/Job.h"
#include "foundation/Result.h"
#include "foundation/dispatch/dispatch.h"

class QProgressBar;
class QToolButton;
class TMainForm;

/// A button that has something found in the CT in the background, while the user goes on. Below it is then told how far
/// that is, with a way to cancel. A failure is told; what was found is dropped when the CT has changed meanwhile.
class CtFinder : public QWidget, public qv::enable_dispatch_t {
    Q_OBJECT

public:
    CtFinder(TMainForm& form, const char* name, const QString& text, const QString& working);
    ~CtFinder() override;

    /// `find(ct, job)` returns a Result, and works on a copy of the CT. `show` gets its value, on the GUI thread.
    template <class Find, class Show>
    void Start(Find find, Show show) {
        Run([find = std::move(find), show = std::move(show)](const ai::Ct& ct, Job& job) -> Result<Shown> {
            auto found = std::make_shared<decltype(find(ct, job))>(find(ct, job));
            if (!*found) return tl::unexpected(found->error());
            return [show, found] { show(**found); };
        });
    }
    void Cancel();
    bool IsRunning() const { return static_cast<bool>(m_work); }
    QToolButton& Button() { return *m_button; }

signals:
    void clicked();
    /// Whatever came of it.
    void finished();

private:
    using Shown = std::function<void()>;
    struct Work;
    void Run(std::function<Result<Shown>(const ai::Ct&, Job&)> find);
    void Finish(const Result<Shown>& found);

    TMainForm& m_form;
    QToolButton* m_button;
    QWidget* m_running;
    QProgressBar* m_progress;
    std::unique_ptr<Work> m_work;
};
