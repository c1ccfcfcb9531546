/*
 * Lets a press from a hand-written entry go out only where a user could make it. MakeReachable
 * lets other events through at once, refuses a disabled widget, scrolls the widget into view if
 * the point is hidden, and last asks Qt which widget really lies there. It may change
 * `target.globalPos`, so the press must be sent to the position it holds after the call.
 */
#include "foundation/recorder/Reachable.h"

#include <QApplication>
#include <QScrollArea>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/RecordedEvent.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayTarget.h"

namespace replay {
namespace {

void ScrollIntoView(QWidget* widget) {
    // The walk doesn't stop at the first scroll area, since that one may itself be scrolled out of
    // view in an outer one.
    for (QWidget* above = widget->parentWidget(); above && !widget->isWindow(); above = above->parentWidget())
        if (auto* const area = qobject_cast<QScrollArea*>(above)) area->ensureWidgetVisible(widget, 0, 0);
}

/// Recordings always say of which class a widget and those above it are.
bool IsHandWritten(const recording::WidgetDescriptor& target) {
    // The last path step is the widget itself. An entry with just an object name counts as
    // hand-written, one whose last step has the class "QPushButton" doesn't, and neither does a
    // wholly empty descriptor.
    return target.path.isEmpty() ? target.className.isEmpty() && !target.IsEmpty()
                                 : target.path.last().className.isEmpty();
}

}  // namespace

bool MakeReachable(const recording::GUIEvent& event, ReplayTarget& target, QString& error) {
    if (!IsHandWritten(event.target) || event.type != recording::MousePress) return true;
    if (!target.widget->isEnabled()) {
        error = "target widget is disabled: " + WidgetToString(target.widget);
        return false;
    }
    // Taken before scrolling: the point within the widget stays the same while its place on the
    // screen moves.
    const QPoint inWidget = target.widget->mapFromGlobal(target.globalPos);
    if (!target.widget->visibleRegion().contains(inWidget)) {
        ScrollIntoView(target.widget);
        target.globalPos = target.widget->mapToGlobal(inWidget);
    }
    // Decorations that let the mouse through lie above their widget too.
    QWidget* const hit = QApplication::widgetAt(target.globalPos);
    // A child under the point is accepted as part of the widget. No hit at all counts as covered.
    if (hit && (hit == target.widget || target.widget->isAncestorOf(hit))) return true;
    error = QString("target widget is covered: %1 by %2").arg(WidgetToString(target.widget), WidgetToString(hit));
    return false;
}

}  // namespace replay
