#pragma once

#include <QString>

class Upcoming;
struct ReplayTarget;
namespace recording {
struct GUIEvent;
}

/// Holds the next input back until the views show what the last one changed, within limits.
namespace replay {

/// The views' counters before an event is sent.
struct ReplayRenderFenceState {
    qint64 sceneRepaintSerial = 0;
    qint64 cadPaintSerial = 0;
    qint64 vtkRenderEndSerial = 0;
    qint64 frameSwappedSerial = 0;
};
ReplayRenderFenceState CaptureReplayRenderFenceState();

bool ShouldWaitForReplayRenderFence(const recording::GUIEvent& event, const ReplayTarget& target,
                                    const Upcoming& upcoming);

/// Handles events until the views are up to date: at most about 700 ms, or 25 when nothing is repainted.
/// The widgets in `target` may be gone afterwards.
void WaitForReplayRenderFence(const recording::GUIEvent& event, const Upcoming& upcoming,
                              const ReplayRenderFenceState& before);

/// All counters as they are now, for the log.
QString RepaintCounters();

}  // namespace replay
