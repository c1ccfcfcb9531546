#pragma once

class QPoint;
class QWidget;

namespace replay {

/// Lets the pointer leave the widgets of this window that aren't under it any more and enter the others,
/// down to `widget`. The real pointer's moves, which would do that, are kept away from replays.
void MoveHover(QWidget* widget, const QPoint& global);

}  // namespace replay
