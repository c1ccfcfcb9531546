#pragma once

#include <QPoint>
#include <QString>

#include "foundation/recorder/RecordedEvent.h"

class QAbstractButton;
class QWidget;
class Upcoming;
struct ReplayTarget;

/// The program may react otherwise than it did when its user was recorded. These rules look at an event
/// before it is replayed: they clear what is in its way, or drop it.
namespace replay {

/// The last mouse input that went to a 3-D view.
struct ReplayMouseInputState {
    recording::inputType type = recording::None;
    const QWidget* receiver = nullptr;  ///< only compared
    QPoint globalPos, localPos;
    QString desc, desc1;

    bool operator==(const ReplayMouseInputState&) const = default;
};

/// Closes or accepts windows that the recording doesn't know. False with a reason when one stays.
bool HandleUnexpectedReplayPopup(const recording::GUIEvent& event, const Upcoming& upcoming, QString& reason);

/// The button that agrees without changing or writing anything, or null.
QAbstractButton* FindUnexpectedReplayAcceptButton(QWidget* popup);

/// The recording goes on in a popup, at most a few moves over a combo box later.
bool IsFollowedByRecordedPopupEventThroughComboBridge(const recording::GUIEvent& event, const Upcoming& upcoming);

/// True for the release after the press that opened a combo box's list: it would choose from it.
bool ShouldSkipComboOpeningRelease(const recording::GUIEvent& event, const ReplayTarget& target,
                                   const Upcoming& upcoming);

/// True for a mouse move that a 3-D view has had already. Remembers the others in `last`.
bool ShouldSkipDuplicateReplayMouseInput(const recording::GUIEvent& event, const ReplayTarget& target,
                                         const Upcoming& upcoming, ReplayMouseInputState& last);

}  // namespace replay
