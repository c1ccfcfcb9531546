#pragma once

#include <QObject>
#include <QTimer>

/// Passes on at most one value an interval, always the newest.
class QSignalThrottler : public QObject {
    Q_OBJECT

public:
    QSignalThrottler(int intervalMs, QObject* parent);

public slots:
    void onEvent(float value);

signals:
    void throttledSignal(float value);

private:
    QTimer m_timer;
    float m_value = 0;
};
