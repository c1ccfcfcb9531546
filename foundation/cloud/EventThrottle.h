#pragma once

#include <QHash>
#include <QMutex>

/// Keeps the newest event of each transfer until the receiver takes it, so that a fast transfer
/// doesn't flood the event queue. Any thread may call.
template <class Event>
class EventThrottle {
public:
    /// True when the receiver has to be told; false when it still has an earlier event to take.
    bool push(qint64 id, const Event& event) {
        const QMutexLocker lock(&m_mutex);
        const bool isNew = !m_pending.contains(id);
        m_pending.insert(id, event);
        return isNew;
    }
    /// An empty event when none is pending.
    Event pop(qint64 id) {
        const QMutexLocker lock(&m_mutex);
        return m_pending.take(id);
    }

private:
    QMutex m_mutex;
    QHash<qint64, Event> m_pending;
};
