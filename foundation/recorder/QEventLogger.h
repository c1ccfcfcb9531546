#pragma once

#include <QPoint>
#include <QPointer>
#include <QTcpServer>
#include <QTimer>
#include <functional>
#include <memory>
#include <optional>

#include "foundation/Result.h"
#include "foundation/recorder/RecordedEvent.h"
#include "foundation/recorder/ReplayGuards.h"

class QApplication;
class QEvent;
class QTcpSocket;
class ReplayOptions;
class Upcoming;
struct ReplayTarget;

/// Replays recorded input into the running program, and lets a program on this machine steer that over a
/// local port. Install it with `installEventLogger`; there is one for each application. GUI thread only.
///
/// The application's properties "eventLoggerIsReplaying" and "eventLoggerIsRecording" tell everyone the mode.
class QEventLogger : public QTcpServer {
    Q_OBJECT

public:
    using GUIEvent = recording::GUIEvent;
    using WidgetDescriptor = recording::WidgetDescriptor;
    using WidgetPathStep = recording::WidgetPathStep;
    using PopupTargetDescriptor = recording::PopupTargetDescriptor;
    using RecorderCameraSetting = recording::RecorderCameraSetting;
    using TimelineEntry = recording::TimelineEntry;
    using RecordingMetrics = recording::RecordingMetrics;

    /// With a port it takes requests from this machine; port 0 chooses a free one.
    QEventLogger(QApplication* app, std::optional<int> port, QObject* parent);
    QEventLogger(QApplication* app, int port, QObject* parent) : QEventLogger(app, std::optional(port), parent) {}
    QEventLogger(QApplication* app, QObject* parent) : QEventLogger(app, std::nullopt, parent) {}
    ~QEventLogger() override;

    /// Reads a recording for the next replay. The log says why it can't be.
    bool loadFromFile(const QString& path);
    /// False when the replay doesn't start. `askForFile` lets the user choose a recording, whose options
    /// then hold until the replay ends.
    bool play(bool askForFile);
    void StopPlayback();
    /// Only the first reason of a replay is kept.
    void FailReplay(const QString& reason);
    /// Goes on behind the pause at which the replay halts.
    void ResumeReplayFromPauseMarker();
    bool IsReplaying() const { return m_isReplaying; }
    QString ReplayFailure() const { return m_failureReason; }

    /// Pictures of all visible windows, as NAME.png: how many were saved.
    int saveScreenshot(const QString& folder);
    /// The scene's objects as STL files; asks for the folder when it is empty. Returns how many.
    int saveTestingObjects(QString folder);

    bool eventFilter(QObject* receiver, QEvent* event) override;

protected:
    void incomingConnection(qintptr socketDescriptor) override;

private slots:
    void consumeEvent();
    void handleClientRequest();

private:
    // Modes.
    void Publish();
    void ResetReplayState();
    Upcoming Here() const;
    int ReplayDelayForTimelineEntry(int index) const;
    void Advance();
    void LeaveNestedLoop();
    void HoldCursor();
    void OnShown(QObject* receiver);

    // One event.
    bool ReplayQtEvent(const GUIEvent& event, QString& reason);
    bool HasPressOpenedDialog() const;
    bool EndWithoutRelease(const GUIEvent& event, const ReplayTarget& target);
    void Deliver(const GUIEvent& event, const ReplayTarget& target, bool now);
    bool ShouldSendReplayQtEventSynchronously(const GUIEvent& event, const ReplayTarget& target) const;
    std::optional<RecorderCameraSetting> ResolvePostEventReplayCamera(const GUIEvent& event) const;
    void QueuePostEventReplayCamera(const RecorderCameraSetting& camera, QWidget* view);
    void WarpReplayCursor(const QPoint& global);

    // Automation.
    bool ServeOne(QTcpSocket& socket);
    QByteArray Answer(const QByteArray& request, const QString& body);
    QByteArray FinishedAnswer() const;
    QByteArray SaveData(const QString& folder);
    QByteArray CloseWindow(const QString& name);
    QByteArray Append(const QByteArray& json, QTcpSocket& socket);
    void TellScript();

    Status Load(const QString& path);

    /// What a replay remembers from one event to the next.
    struct Run {
        int searchWaitMs = 0;  ///< how long the present entry has been tried
        int searchWaitIndex = -1;
        bool pausedAtMarker = false;
        bool cursorWarpSuppressed = false;
        std::optional<QPoint> cursorPos;  ///< where the cursor is held
        QPointer<QWidget> pressTarget;    ///< has the mouse until its release
        QPointer<QWidget> modalAtPress;
        replay::ReplayMouseInputState mouseInput;
    };

    QApplication* m_application;
    QList<TimelineEntry> m_timeline;
    RecordingMetrics m_metrics;
    QString m_recordingFile;
    std::unique_ptr<ReplayOptions> m_options;
    int m_index = 0;  ///< of the entry that is being replayed
    bool m_isReplaying = false;
    bool m_loop = false;
    QString m_failureReason;
    int m_failureIndex = -1;
    Run m_run;

    QTimer m_replayTimer, m_cursorWarpTimer;
    int m_runningJobs = 0;
    std::function<void(bool)> m_jobListener;  ///< the one before this

    // A handler that opens a dialog returns only when that is closed; the replay goes on meanwhile.
    QTimer m_nestedLoopTimer;
    int m_step = 0;
    int m_loopLevel = 0;
    bool m_delivered = false;
    QPointer<QWidget> m_modalBefore, m_popupBefore;

    QPointer<QTcpSocket> m_script;  ///< waits for the next pause
    bool m_testingObjectsRequested = false;
    bool m_metricsReady = false;
};
