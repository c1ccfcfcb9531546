/*
 * Decides from the events around a recorded one whether replay leaves it out. The combo box rule
 * looks ahead for popup input and, when it finds some, drops the release that follows the opening
 * press. The rule for 3-D views compares a move or release with the one before it. The caller
 * keeps that earlier input and has to pass the same state in for each event, or repeats go
 * unnoticed.
 */
#include "foundation/recorder/ReplayGuards.h"

#include <QApplication>
#include <QComboBox>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/RenderFence.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayTarget.h"
#include "foundation/recorder/Upcoming.h"

using recording::GUIEvent;

namespace replay {
namespace {

bool IsComboBox(const GUIEvent& event) {
    return event.target.className.contains("ComboBox", Qt::CaseInsensitive);
}

// A move at the exact place of the release after it is still delivered, even when it repeats the
// last input.
bool IsStationaryMouseMoveBeforeRelease(const GUIEvent& event, const Upcoming& upcoming) {
    const GUIEvent* const next = upcoming.Next();
    return event.type == recording::MouseMove && next && next->type == recording::MouseRelease && next->x == event.x &&
           next->y == event.y && next->globalX == event.globalX && next->globalY == event.globalY;
}

}  // namespace

bool IsFollowedByRecordedPopupEventThroughComboBridge(const GUIEvent& event, const Upcoming& upcoming) {
    if (upcoming.IsPopupNext()) return true;
    // A pause gives no popup event to look at, so the popup that is open at this moment decides.
    if (upcoming.IsPauseNext()) return QApplication::activePopupWidget();
    if (!IsComboBox(event)) return false;
    // Three moves over combo boxes and a popup event at ahead 4 give true; a fourth move instead
    // gives false.
    for (int ahead = 1; ahead <= 4; ++ahead) {
        const GUIEvent* const next = upcoming.At(ahead);
        if (!next) return false;
        if (next->IsPopupRelated()) return true;
        if (next->type != recording::MouseMove || !IsComboBox(*next)) return false;
    }
    return false;
}

bool ShouldSkipComboOpeningRelease(const GUIEvent& event, const ReplayTarget& target, const Upcoming& upcoming) {
    return event.type == recording::MouseRelease &&
           recording::MouseButtonFromDescription(event.desc) == Qt::LeftButton && !event.IsPopupRelated() &&
           (FindAncestorWidget<QComboBox>(target.widget) || FindAncestorWidget<QComboBox>(target.receiver)) &&
           IsFollowedByRecordedPopupEventThroughComboBridge(event, upcoming);
}

bool ShouldSkipDuplicateReplayMouseInput(const GUIEvent& event, const ReplayTarget& target, const Upcoming& upcoming,
                                         ReplayMouseInputState& last) {
    const bool drags = event.type == recording::MouseMove || event.type == recording::MouseRelease;
    if (!drags || !(event.hasVTKContext || ResolveVTKReplayWidget(target))) {
        // Other input, such as a press, breaks the sequence: a move to the same point after it is
        // delivered again.
        last = {};
        return false;
    }
    const ReplayMouseInputState input{event.type,      target.receiver, target.globalPos,
                                      target.localPos, event.desc,      event.desc1};
    if (input != last) {
        last = input;
        return false;
    }
    if (event.type == recording::MouseMove) return !IsStationaryMouseMoveBeforeRelease(event, upcoming);
    // A repeated release is logged but still delivered.
    Log(QString("QEventLogger replay duplicateVTKRelease idx=%1 dispatch=%2 global=%3,%4 local=%5,%6 desc=%7 desc1=%8 ")
            .arg(upcoming.Index())
            .arg(WidgetToString(target.receiver))
            .arg(target.globalPos.x())
            .arg(target.globalPos.y())
            .arg(target.localPos.x())
            .arg(target.localPos.y())
            .arg(event.desc, event.desc1) +
        RepaintCounters());
    return false;
}

}  // namespace replay
