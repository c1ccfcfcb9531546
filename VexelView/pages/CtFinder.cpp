/*
 * Runs a finder on a copy of the CT in its own thread, while the button is disabled and a progress
 * bar with a cancel button is shown. Run allows one Work at a time; progress and result come back
 * through dispatch, and Finish clears the work and calls the function that shows what was found.
 * Cancel merely marks the job, so the page returns to its idle look when the finder has returned.
 */
#include "VexelView/pages/CtFinder.h"

#include <QBoxLayout>
#include <QLabel>
#include <QProgressBar>
#include <QToolButton>
#include <thread>

#include "VexelView/core/TRawData.h"
#include "VexelView/pages/PageForm.h"
#include "VexelView/window/TMainForm.h"
#include "ai/dialogs/xAIErrorText.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/TButton.h"

struct CtFinder::Work {
    explicit Work(std::function<void(double)> watcher) : job(std::move(watcher)) {}
    // Members go in reverse order, so the thread is joined first, while the voxels and the job
    // that it uses still exist. Cancelling before that keeps the wait short if the finder heeds
    // the job.
    ~Work() { job.Cancel(); }

    std::vector<short> voxels;
    ai::Ct ct;
    Job job;
    std::jthread thread;  // ends before the rest goes
};

CtFinder::CtFinder(TMainForm& form, const char* name, const QString& text, const QString& working) : m_form(form) {
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(4);
    m_button = Named(new TAIButton, name);
    m_button->setText(text);
    m_button->setProperty("mainButton", true);
    m_button->setFocusPolicy(Qt::StrongFocus);
    m_button->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    column->addWidget(m_button);

    m_running = new QWidget;
    column->addWidget(m_running);
    auto* const rows = new QVBoxLayout(m_running);
    rows->setContentsMargins(0, 0, 0, 0);
    rows->setSpacing(4);
    page::Text(rows, "working", working);
    auto* const row = new QHBoxLayout;
    rows->addLayout(row);
    row->addWidget(m_progress = Named(new QProgressBar, "findingProgress"), 1);
    m_progress->setRange(0, 100);
    QToolButton* const cancel = page::Button(row, "btnCancelFinding", tr("Cancel"));
    cancel->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Fixed);
    m_running->hide();

    connect(m_button, &QToolButton::clicked, this, &CtFinder::clicked);
    connect(cancel, &QToolButton::clicked, this, &CtFinder::Cancel);
}

// Defined here because Work must be a complete type where its owner is destroyed.
CtFinder::~CtFinder() = default;

void CtFinder::Run(std::function<Result<Shown>(const ai::Ct&, Job&)> find) {
    const TRawData* const volume = m_form.Volume();
    if (m_work || !volume || !volume->HasImages()) return;
    auto work = std::make_unique<Work>(
        [this](double done) { dispatch([this, done] { m_progress->setValue(int(done * 100)); }); });
    const std::span<const short> voxels = volume->GetMainImageArray();
    // The finder reads a copy, so the volume may change meanwhile. If memory runs out, m_work is
    // still empty and the button can be used again.
    try {
        work->voxels.assign(voxels.begin(), voxels.end());
    } catch (const std::bad_alloc&) {
        return xAIErrorText::ShowError({Failure::Kind::Io, "No memory for a copy of the CT."}, &m_form);
    }
    work->ct = {work->voxels.data(), volume->GetRawDims(), volume->GetRawSpacing()};
    // A result for images that have changed would no longer fit, so a change cancels. The
    // connections are unique because each run makes them anew on what may be the same volume.
    for (const auto change : {&TRawData::ImageChanged, &TRawData::VoxelsChanged})
        connect(volume, change, this, &CtFinder::Cancel, Qt::UniqueConnection);
    connect(volume, &QObject::destroyed, this, &CtFinder::Cancel, Qt::UniqueConnection);

    m_work = std::move(work);
    m_progress->setValue(0);
    m_running->show();
    m_button->setEnabled(false);
    m_work->thread = std::jthread([this, find = std::move(find), &work = *m_work] {
        // Starts as the memory failure, which lets the handler for bad_alloc stay empty.
        Result<Shown> found = Fail(Failure::Kind::Io, "The memory doesn't suffice.");
        try {
            found = find(work.ct, work.job);
        } catch (const std::bad_alloc&) {
        } catch (const std::exception& error) {
            found = Fail(Failure::Kind::Internal, error.what());
        }
        // By the time this is called the work may be gone or replaced. The pointer is only
        // compared, and a result that isn't the current work's is dropped.
        dispatch([this, found = std::move(found), mine = &work] {
            if (m_work.get() == mine) Finish(found);
        });
    });
}

void CtFinder::Cancel() {
    if (m_work) m_work->job.Cancel();
}

void CtFinder::Finish(const Result<Shown>& found) {
    // Read before the reset, which destroys the job. A result that arrives in spite of a cancel
    // isn't shown either.
    const bool cancelled = m_work->job.IsCancelled();
    m_work.reset();
    m_running->hide();
    m_button->setEnabled(true);
    if (found && !cancelled) (*found)();
    emit finished();
    // Who has cancelled knows.
    if (!found && !cancelled) xAIErrorText::ShowError(found.error(), &m_form);
}
