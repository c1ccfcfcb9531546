#pragma once

#include <QString>

class QScreen;
class QWidget;
namespace recording {
struct RecordingMetrics;
}

/// Replays and automation show the program on the screen that they were made for.
namespace replay {

/// Null for an empty name and when no screen has it.
QScreen* FindScreenByName(const QString& name);
/// Fills the screen's free area with the window.
void PlaceOnScreen(QWidget* window, QScreen* screen);
/// Moves the main window to the screen that automation asks for, else to the one most like the recorded.
void ApplyReplayScreenPlacement(const recording::RecordingMetrics& recorded);
/// Automation may keep the real cursor still.
bool ShouldWarpReplayCursor();

}  // namespace replay
