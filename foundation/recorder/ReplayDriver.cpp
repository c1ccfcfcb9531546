/*
 * Drives a replay through the timeline, one event per call of consumeEvent. An event that was
 * replayed leads to Advance, which starts the timer for the next; one whose target isn't found is
 * tried again until a limit. Sending an event may not return for long, because a dialog or menu
 * runs its own event loop. LeaveNestedLoop then carries on from inside that loop, and `m_step`
 * tells the held-up call that it has been overtaken.
 */
#include <QApplication>
#include <QCursor>
#include <QThread>

#include "foundation/recorder/QEventLogger.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayScreen.h"
#include "foundation/recorder/Upcoming.h"

// The steps from one recorded event to the next. Every wait is a timer, so that the program goes on.

namespace {

constexpr float kDelayMultiplier = 1.2f;
constexpr int kSearchRetryMs = 100;
constexpr int kSearchTimeoutMs = 5000;
constexpr int kJobCheckMs = 300;

}  // namespace

Upcoming QEventLogger::Here() const {
    return {m_timeline, m_index};
}

int QEventLogger::ReplayDelayForTimelineEntry(int index) const {
    if (index >= m_timeline.size()) return 1;
    // A recorded gap of 100 ms becomes 120 ms. The lower bound of 1 covers events recorded without
    // a gap.
    return qMax(1, static_cast<int>(static_cast<float>(m_timeline[index].event.timeMs) * kDelayMultiplier));
}

void QEventLogger::consumeEvent() {
    if (!m_isReplaying) return;
    if (QEventLoggerFileDialog::HasReplayError()) return FailReplay(QEventLoggerFileDialog::TakeReplayError());
    // Comes back for the same event later. The time spent on jobs doesn't count towards the search
    // limit.
    if (m_runningJobs > 0) return m_replayTimer.start(kJobCheckMs);
    if (m_index >= m_timeline.size()) return StopPlayback();

    // The step number and the state below are taken before sending; LeaveNestedLoop compares
    // against them to see what the event has opened.
    const int step = ++m_step;
    m_delivered = false;
    m_loopLevel = QThread::currentThread()->loopLevel();
    m_modalBefore = QApplication::activeModalWidget();
    m_popupBefore = QApplication::activePopupWidget();
    m_nestedLoopTimer.start();
    QString reason;
    // A copy, since a nested event loop may change the timeline before ReplayQtEvent returns.
    const GUIEvent event = m_timeline[m_index].event;
    const bool replayed = ReplayQtEvent(event, reason);
    if (step != m_step) return;  // the replay went on without this step
    m_nestedLoopTimer.stop();
    if (replayed) {
        // At a pause marker the index stays where it is until ResumeReplayFromPauseMarker moves it
        // on.
        if (!m_run.pausedAtMarker) Advance();
        return;
    }

    // The first failure at this index starts a new count, and the reason is logged just this once.
    if (m_run.searchWaitIndex != m_index) {
        m_run.searchWaitIndex = m_index;
        m_run.searchWaitMs = 0;
        replay::Log(QString("QEventLogger replay searchWait idx=%1 timeoutMs=%2 initialReason=")
                        .arg(m_index)
                        .arg(kSearchTimeoutMs) +
                    reason);
    }
    // Counts the planned pauses, not the time the search takes: after 50 pauses of 100 ms the 51st
    // failure ends the replay.
    if (m_run.searchWaitMs >= kSearchTimeoutMs) return FailReplay(QString("event %1: ").arg(m_index) + reason);
    m_run.searchWaitMs += kSearchRetryMs;
    m_replayTimer.start(kSearchRetryMs);
}

void QEventLogger::Advance() {
    ++m_index;
    m_run.searchWaitMs = 0;
    m_run.searchWaitIndex = -1;
    if (m_index >= m_timeline.size()) return StopPlayback();
    m_replayTimer.start(ReplayDelayForTimelineEntry(m_index));
}

void QEventLogger::LeaveNestedLoop() {
    const bool opened = (QApplication::activeModalWidget() && QApplication::activeModalWidget() != m_modalBefore) ||
                        (QApplication::activePopupWidget() && QApplication::activePopupWidget() != m_popupBefore);
    // The browser's call that opens a planning window returns only when that closes.
    const bool nested = m_delivered && QThread::currentThread()->loopLevel() > m_loopLevel;
    // With neither a new window nor a deeper loop the call is merely busy, and going on would send
    // the next event too early.
    if ((!opened && !nested) || m_runningJobs > 0) return;
    // From here on the consumeEvent that is still waiting further down the stack returns without
    // touching index or timers. Without this the timeline would advance twice for one event.
    ++m_step;
    m_nestedLoopTimer.stop();
    // An event that was not yet delivered is tried again at the same index, not skipped.
    if (m_delivered)
        Advance();
    else
        m_replayTimer.start(kSearchRetryMs);
}

void QEventLogger::ResumeReplayFromPauseMarker() {
    if (!m_isReplaying || !m_run.pausedAtMarker) return;
    m_run.pausedAtMarker = false;
    Advance();
    // Checked again because Advance stops the playback when the marker was the last entry.
    if (m_isReplaying) replay::Log(QString("QEventLogger replay resumed from pause marker nextIdx=%1").arg(m_index));
}

void QEventLogger::HoldCursor() {
    if (m_isReplaying && !m_run.cursorWarpSuppressed && m_run.cursorPos && replay::ShouldWarpReplayCursor())
        QCursor::setPos(*m_run.cursorPos);
}
