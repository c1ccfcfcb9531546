/*
 * Keeps the latest value and emits it when a single-shot timer fires.
 */
#include "foundation/cloud/QSignalThrottler.h"

QSignalThrottler::QSignalThrottler(int intervalMs, QObject* parent) : QObject(parent) {
    m_timer.setSingleShot(true);
    m_timer.setInterval(intervalMs);
    connect(&m_timer, &QTimer::timeout, this, [this] { emit throttledSignal(m_value); });
}

void QSignalThrottler::onEvent(float value) {
    m_value = value;
    // Restarting a running timer would postpone the signal with each value.
    if (!m_timer.isActive()) m_timer.start();
}
