/*
 * Drives the replay of a loaded recording with timers, and filters events so that keys can start
 * and stop it. Load fills the timeline; play prepares participants, dialogs and state, then starts
 * the timer that calls consumeEvent. StopPlayback takes this down again or, for a looping
 * recording, begins the next round, and FailReplay ends through it too. They share m_isReplaying,
 * which Publish has to copy to the application's properties after each change.
 */
#include "foundation/recorder/QEventLogger.h"

#include <QApplication>
#include <QFile>
#include <QFileDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QKeyEvent>
#include <QTcpSocket>
#include <QVariant>

#include "foundation/jobs/ProgressRun.h"
#include "foundation/paths/folders.h"
#include "foundation/recorder/Participants.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/recorder/RecordingFile.h"
#include "foundation/recorder/RepaintCounter.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayOptions.h"
#include "foundation/recorder/ReplayParticipant.h"
#include "foundation/recorder/ReplayScreen.h"

namespace {

constexpr int kStartDelayMs = 1000;
constexpr int kCursorHoldMs = 10;
constexpr int kNestedLoopCheckMs = 10;

}  // namespace

QEventLogger::QEventLogger(QApplication* app, std::optional<int> port, QObject* parent)
    : QTcpServer(parent), m_application(app), m_options(std::make_unique<ReplayOptions>(getUserTempDir())) {
    m_options->Restore();
    Publish();
    if (port) {
        // The range is checked before the cast, because quint16 would wrap: 70000 would become
        // port 4464.
        const bool listens = *port >= 0 && *port <= 0xffff && listen(QHostAddress::LocalHost, quint16(*port));
        if (listens)
            qDebug("Server started on port: %d", serverPort());
        else
            qWarning("Error listening on port: %d", *port);
    }
    m_replayTimer.setSingleShot(true);
    connect(&m_replayTimer, &QTimer::timeout, this, &QEventLogger::consumeEvent);
    m_cursorWarpTimer.setInterval(kCursorHoldMs);
    connect(&m_cursorWarpTimer, &QTimer::timeout, this, &QEventLogger::HoldCursor);
    m_nestedLoopTimer.setInterval(kNestedLoopCheckMs);
    connect(&m_nestedLoopTimer, &QTimer::timeout, this, &QEventLogger::LeaveNestedLoop);

    // The hook holds one function, so the earlier listener is kept and called first from the new
    // one. m_runningJobs goes up at each begin and down at each end, and is zero when these
    // balance.
    m_jobListener = progressHooks().running;
    progressHooks().running = [this](bool begins) {
        if (m_jobListener) m_jobListener(begins);
        m_runningJobs += begins ? 1 : -1;
    };
}

QEventLogger::~QEventLogger() {
    if (m_isReplaying) StopPlayback();
    // The installed function captures this object, so it must be gone before the object is.
    progressHooks().running = m_jobListener;
}

void QEventLogger::Publish() {
    if (!m_application) return;
    m_application->setProperty("eventLoggerIsRecording", false);
    m_application->setProperty("eventLoggerIsReplaying", m_isReplaying);
    m_application->setProperty("eventLoggerOldSchedulerReplayCompat", false);
}

bool QEventLogger::play(bool askForFile) {
    if (askForFile) {
        m_timeline.clear();
        const QString file =
            QFileDialog::getOpenFileName(nullptr, tr("Select Recording"), {}, tr("files") + " (*.json)");
        if (file.isEmpty() || !loadFromFile(file)) return false;
        // The file is already loaded here; if its options are refused, the timeline is emptied so
        // that none of its entries is left to replay.
        if (!m_options->Activate(file)) {
            m_timeline.clear();
            return false;
        }
    }
    // Participants are asked before the mode changes, so a refusal needs no StopPlayback: clearing
    // the timeline and restoring the options is enough for the logger itself.
    for (ReplayParticipant* const participant : replay::Participants()) {
        const Status status = participant->Begin();
        if (status) continue;
        replay::Log("QEventLogger cannot start replay: " + QString::fromStdString(status.error().text));
        m_timeline.clear();
        m_options->Restore();
        return false;
    }
    m_isReplaying = true;
    Publish();
    QEventLoggerFileDialog::BeginReplay();
    ResetReplayState();
    m_cursorWarpTimer.start();
    replay::ApplyReplayScreenPlacement(m_metrics);
    // Nothing is replayed inside play: it returns first, and the first entry is due a second
    // later.
    m_replayTimer.start(kStartDelayMs);
    return true;
}

bool QEventLogger::loadFromFile(const QString& path) {
    const Status status = Load(path);
    if (!status) replay::Log(QString::fromStdString(status.error().text));
    return status.has_value();
}

Status QEventLogger::Load(const QString& path) {
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly))
        return Fail(Failure::Kind::Io, "Failed to open file for reading: " + path.toStdString());
    const QJsonDocument document = QJsonDocument::fromJson(file.readAll());
    // Parsing comes before any change, so a file that can't be opened or parsed leaves the present
    // timeline and a running replay as they were.
    auto recording = recording::ParseRecording(document);
    if (!recording) return tl::unexpected(recording.error());
    if (m_isReplaying) StopPlayback();
    m_timeline.clear();
    if (m_application) m_application->setProperty("eventLoggerRecording", path);
    // The timeline is still empty here and is filled only after all participants have accepted the
    // recording. If one fails, the old entries are gone and the new ones never arrive.
    for (ReplayParticipant* const participant : replay::Participants())
        if (Status status = participant->Load(path, document.object()); !status) return status;
    m_timeline = std::move(recording->timeline);
    m_loop = recording->loop;
    m_metrics = recording->metrics;
    m_index = 0;
    m_failureReason.clear();
    QEventLoggerFileDialog::LoadReplayDialogs(path, document["fd"].toArray());
    return {};
}

// Puts back what one round of a replay changes, and runs at the start of each round, looped ones
// too. The published event index starts at -1 although m_index starts at 0.
void QEventLogger::ResetReplayState() {
    m_index = 0;
    m_run = {};
    m_failureReason.clear();
    m_failureIndex = -1;
    RepaintCounter::Reset();
    for (const char* counter : {"eventLoggerReplayCadPaintSerial", "eventLoggerReplayCadPaintedSceneSerial",
                                "eventLoggerReplayVisiblePropCount"})
        m_application->setProperty(counter, 0LL);
    m_application->setProperty("eventLoggerReplayEventIndex", -1LL);
    m_application->setProperty("eventLoggerReplayActiveRenderWindow", 0ULL);
}

void QEventLogger::StopPlayback() {
    // Has to be worked out before the mode is cleared below. A failure reason prevents another
    // round, so a failing recording doesn't loop forever.
    const bool again = m_isReplaying && m_loop && m_failureReason.isEmpty();
    ++m_step;
    m_replayTimer.stop();
    m_cursorWarpTimer.stop();
    m_nestedLoopTimer.stop();
    m_isReplaying = false;
    m_run = {};
    Publish();
    qDebug("Stopped playing");
    // Between rounds the participants are rewound, not ended, and the file dialogs and options
    // stay active. play(false) uses the timeline that is already loaded.
    if (again) {
        for (ReplayParticipant* const participant : replay::Participants()) participant->Rewind();
        play(false);
        return;
    }
    QEventLoggerFileDialog::EndReplay();
    for (ReplayParticipant* const participant : replay::Participants()) participant->End();
    m_options->Restore();
    TellScript();
}

void QEventLogger::FailReplay(const QString& reason) {
    // The reason must be stored before StopPlayback, which would otherwise start a looping
    // recording again. Later reasons are dropped but still stop the replay.
    if (m_failureReason.isEmpty()) {
        m_failureReason = reason;
        m_failureIndex = m_index;
        replay::Log(QString("QEventLogger replay warning failed idx=%1 reason=").arg(m_index) + reason);
    }
    StopPlayback();
}

void QEventLogger::OnShown(QObject* receiver) {
    // The filter sees the event before the dialog does, so the answer waits for the next turn of
    // the event loop. With the dialog as context, the call is dropped if the dialog is deleted
    // first.
    if (auto* const dialog = qobject_cast<QFileDialog*>(receiver); dialog && m_isReplaying)
        QTimer::singleShot(0, dialog, [dialog] { QEventLoggerFileDialog::AnswerShownDialog(*dialog); });
    // Screens of automation have no window manager, which would give these their size.
    auto* const window = qobject_cast<QWidget*>(receiver);
    if (window && window->isWindow() && window->isMaximized() &&
        m_application->property("eventLoggerAutomationMode").toBool())
        QTimer::singleShot(0, window, [window] { replay::PlaceOnScreen(window, window->screen()); });
}

/// The keys that steer replays work in every window.
bool QEventLogger::eventFilter(QObject* receiver, QEvent* event) {
    // The real mouse doesn't disturb a replay.
    if (event->type() == QEvent::MouseMove) return m_isReplaying && event->spontaneous();
    if (event->type() == QEvent::Show) {
        OnShown(receiver);
        return false;
    }
    if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
    const auto* const key = static_cast<QKeyEvent*>(event);
    // Releases and repeats of F7, F11 and F12 do nothing, but the filter swallows them like the
    // press, so no widget sees half a keystroke.
    const bool pressed = event->type() == QEvent::KeyPress && !key->isAutoRepeat();
    // Read before the switch, because the handling of F12 may change the mode. Outside a replay
    // F12 goes on to its receiver.
    const bool wasReplaying = m_isReplaying;
    switch (key->key()) {
        case Qt::Key_F7:
            if (pressed && !m_isReplaying) play(true);
            return true;
        case Qt::Key_F10:
            if (m_testingObjectsRequested) return false;
            // Set before the call, since asking for a folder runs an event loop in which F10 could
            // arrive again. The flag isn't reset here, so later F10 events pass through.
            m_testingObjectsRequested = true;
            saveTestingObjects({});
            return true;
        case Qt::Key_F11:
            if (pressed && m_isReplaying) StopPlayback();
            return true;
        case Qt::Key_F12:
            if (pressed) ResumeReplayFromPauseMarker();
            return wasReplaying;
        default:
            return false;
    }
}
