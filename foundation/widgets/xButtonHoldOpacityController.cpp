/*
 * Tells a click from a hold by a timer that starts with the press. If it fires before the release,
 * UpdateHold asks onHoldBegin and then reports a rising value at every tick; Released sends the
 * last value and ends the hold. The click signal that Qt emits after the release runs a click
 * callback only if no hold took place.
 */
#include "foundation/widgets/xButtonHoldOpacityController.h"

#include <QAbstractButton>
#include <QApplication>
#include <QToolTip>
#include <cmath>

// The two seconds count from the start of the hold, so the full value comes about 2250 ms after
// the press.
static constexpr int HoldAfter = 250, FullAfter = 2000, Step = 50;  // ms

xButtonHoldOpacityController::xButtonHoldOpacityController(QAbstractButton* button, TCallbacks callbacks)
    : QObject(button), m_callbacks(std::move(callbacks)) {
    connect(&m_timer, &QTimer::timeout, this, &xButtonHoldOpacityController::UpdateHold);
    connect(button, &QAbstractButton::pressed, this, &xButtonHoldOpacityController::Pressed);
    connect(button, &QAbstractButton::released, this, &xButtonHoldOpacityController::Released);
    connect(button, &QAbstractButton::clicked, this, &xButtonHoldOpacityController::Clicked);
}

QString xButtonHoldOpacityController::Hint() {
    return "\n(" + QObject::tr("Hold to change opacity") + ")\n(" + QObject::tr("CTRL + Click to reset opacity") + ')';
}

void xButtonHoldOpacityController::Pressed() {
    // Reset here and not at the release, because Clicked still needs it afterwards.
    m_held = false;
    m_timer.start(HoldAfter);
}

/// Faster and faster, so that faint values are easy to hit.
void xButtonHoldOpacityController::UpdateHold() {
    if (!m_holding) {
        // m_holding ends with the release, m_held lasts until the next press. If the callback
        // refuses, both stay false and the click counts as usual.
        m_holding = m_held = m_callbacks.onHoldBegin();
        if (!m_holding) return m_timer.stop();
        m_elapsed.start();
        m_timer.start(Step);
    }
    // Squared below: after 1000 ms part is 0.5 and the value 0.25, shown as 25%. The cap keeps it
    // at 1 however long the button is held.
    const double part = double(std::min<qint64>(m_elapsed.elapsed(), FullAfter)) / FullAfter;
    QToolTip::showText(QCursor::pos() + QPoint(0, 8), QString("%1%").arg(std::lround(100 * part * part)));
    m_callbacks.onHoldUpdate(part * part);
}

void xButtonHoldOpacityController::Released() {
    m_timer.stop();
    if (!m_holding) return;
    // Brings the value up to the moment of release, as the last tick may be up to a step old.
    UpdateHold();
    m_holding = false;
    m_callbacks.onHoldEnd();
}

/// It follows the release, also that of a hold.
void xButtonHoldOpacityController::Clicked() {
    // The end of a hold also arrives as a click, which would otherwise undo or change what was
    // just set.
    if (m_held) return;
    QApplication::keyboardModifiers() & Qt::ControlModifier ? m_callbacks.onControlClick() : m_callbacks.onClick();
}
