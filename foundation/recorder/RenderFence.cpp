/*
 * Waits after a replayed input until the repaints it caused have been rendered and shown. The
 * views' progress is read from counters that are kept as properties of the application object. The
 * caller takes a snapshot before it sends the event, asks whether waiting suits this event, and
 * then passes the snapshot to the wait. While waiting, events are handled in short turns, so that
 * the views can draw at all.
 */
#include "foundation/recorder/RenderFence.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <QVariant>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayTarget.h"
#include "foundation/recorder/Upcoming.h"

using recording::GUIEvent;

namespace replay {
namespace {

// RepaintCounter.cpp publishes the scene, render-end and frame counters under these same names. A
// property that isn't set reads as 0, so a name changed on one side alone would look like a view
// that never repaints.
constexpr char kScene[] = "eventLoggerReplaySceneRepaintSerial";
constexpr char kCadPaint[] = "eventLoggerReplayCadPaintSerial";
constexpr char kVtkEnd[] = "eventLoggerReplayVtkRenderEndSerial";
constexpr char kFrame[] = "eventLoggerReplayFrameSwappedSerial";

// Milliseconds: for a repaint to be asked for, for one counter to catch up, and for the whole
// wait.
constexpr int kRepaintLimit = 25, kPhaseLimit = 250, kLimit = 700;

qint64 ReplayCounterProperty(const char* name) {
    const auto* const application = QCoreApplication::instance();
    return application ? application->property(name).toLongLong() : 0;
}

void Pump(int milliseconds) {
    QCoreApplication::sendPostedEvents();
    // The time is an upper bound: the call returns earlier when no events are pending, so the
    // callers check their counter in a loop.
    QCoreApplication::processEvents(QEventLoop::AllEvents, milliseconds);
}

/// Whether the counter reaches the value in time.
bool Reaches(const char* counter, qint64 value, const QElapsedTimer& total) {
    // This clock starts anew with each call, while `total` runs through all of them. One slow
    // counter thus can't use up the whole limit.
    QElapsedTimer phase;
    phase.start();
    while (ReplayCounterProperty(counter) < value) {
        if (total.elapsed() >= kLimit || phase.elapsed() >= kPhaseLimit) return false;
        Pump(10);
    }
    return true;
}

}  // namespace

QString RepaintCounters() {
    return QString("scene=%1 vtkEnd=%2 frame=%3 paint=%4 paintedScene=%5 visibleProps=%6")
        .arg(ReplayCounterProperty(kScene))
        .arg(ReplayCounterProperty(kVtkEnd))
        .arg(ReplayCounterProperty(kFrame))
        .arg(ReplayCounterProperty(kCadPaint))
        .arg(ReplayCounterProperty("eventLoggerReplayCadPaintedSceneSerial"))
        .arg(ReplayCounterProperty("eventLoggerReplayVisiblePropCount"));
}

// Must run before the event is sent. A repaint asked for during delivery would otherwise already
// be in the snapshot and wouldn't be noticed.
ReplayRenderFenceState CaptureReplayRenderFenceState() {
    return {ReplayCounterProperty(kScene), ReplayCounterProperty(kCadPaint), ReplayCounterProperty(kVtkEnd),
            ReplayCounterProperty(kFrame)};
}

bool ShouldWaitForReplayRenderFence(const GUIEvent& event, const ReplayTarget& target, const Upcoming& upcoming) {
    // Only releases, key presses and wheel turns wait, so moves and mouse presses follow each
    // other without delay. Popups, a different modal window coming next and events aimed at a VTK
    // view are left out too.
    return !event.IsPopupRelated() && !upcoming.IsPopupNext() && !upcoming.IsOtherModalNext(event) &&
           !IsPopupWindow(target.topLevel) && !event.hasVTKContext && !ResolveVTKReplayWidget(target) &&
           (event.type == recording::MouseRelease || event.type == recording::KeyPress ||
            event.type == recording::Wheel);
}

void WaitForReplayRenderFence(const GUIEvent& event, const Upcoming& upcoming, const ReplayRenderFenceState& before) {
    QElapsedTimer total;
    total.start();
    qint64 scene = ReplayCounterProperty(kScene);
    while (scene <= before.sceneRepaintSerial && total.elapsed() < kRepaintLimit) {
        Pump(5);
        scene = ReplayCounterProperty(kScene);
    }
    // No repaint was asked for in time, so there is nothing to wait for; that is no timeout and
    // isn't logged.
    if (scene <= before.sceneRepaintSerial) return;

    const auto logTimeout = [&](const char* phase) {
        Log(QString("QEventLogger replay renderFence timeout phase=%1 idx=%2 type=%3 sceneBefore=%4 target=%5 ")
                .arg(phase)
                .arg(upcoming.Index())
                .arg(recording::InputTypeToString(event.type))
                .arg(before.sceneRepaintSerial)
                .arg(scene) +
            RepaintCounters());
    };
    // With 7 in the snapshot and the scene now at 8, both counters must reach 8. If the scene has
    // meanwhile moved to 9, another round waits for 9. The wait ends when a round brings no new
    // repaint.
    while (total.elapsed() < kLimit) {
        if (!Reaches(kVtkEnd, scene, total)) return logTimeout("vtk-render");
        if (!Reaches(kFrame, scene, total)) return logTimeout("frame-swapped");
        Pump(5);
        const qint64 now = ReplayCounterProperty(kScene);
        if (now == scene) return;
        scene = now;
    }
    // Time ran out while new repaints kept coming. It is logged only if the newest one seen is
    // still not rendered or shown.
    if (ReplayCounterProperty(kVtkEnd) < scene || ReplayCounterProperty(kFrame) < scene) logTimeout("stable-scene");
}

}  // namespace replay
