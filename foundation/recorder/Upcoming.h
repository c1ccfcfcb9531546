#pragma once

#include "foundation/recorder/RecordedEvent.h"

/// What a recording holds from the event on that is being replayed. Some input only makes sense with a
/// look at what follows.
class Upcoming {
public:
    Upcoming(const QList<recording::TimelineEntry>& timeline, int index) : m_timeline(timeline), m_index(index) {}

    /// Null behind the end.
    const recording::GUIEvent* At(int ahead) const {
        return m_index + ahead < m_timeline.size() ? &m_timeline[m_index + ahead].event : nullptr;
    }
    const recording::GUIEvent* Next() const { return At(1); }
    int Index() const { return m_index; }

    /// The next event is in a menu or another popup.
    bool IsPopupNext() const { return Next() && Next()->IsPopupRelated(); }
    /// The next event is in a modal window or popup, and not in that of `event`.
    bool IsOtherModalNext(const recording::GUIEvent& event) const {
        return Next() && (Next()->topLevelModal || Next()->topLevelPopup) && Next()->topLevel != event.topLevel;
    }
    /// After a pause anything may follow.
    bool IsPauseNext() const { return Next() && Next()->type == recording::ReplayPause; }

private:
    const QList<recording::TimelineEntry>& m_timeline;
    int m_index;
};
