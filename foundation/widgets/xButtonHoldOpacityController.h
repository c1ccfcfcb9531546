#pragma once

#include <QElapsedTimer>
#include <QObject>
#include <QTimer>
#include <functional>

class QAbstractButton;

/// Gives a button two meanings: a click does one thing, and while it is held a value rises from 0 to 1 within two
/// seconds, such as the opacity of what the button shows. The mouse pointer tells it in per cent.
class xButtonHoldOpacityController : public QObject {
public:
    struct TCallbacks {
        std::function<void()> onClick, onControlClick;
        std::function<bool()> onHoldBegin;  ///< false: nothing to fade, and the press stays a click
        std::function<void(double)> onHoldUpdate;
        std::function<void()> onHoldEnd;
    };
    /// It belongs to the button.
    xButtonHoldOpacityController(QAbstractButton* button, TCallbacks callbacks);

    /// For the end of the button's tool tip.
    static QString Hint();

private:
    void Pressed();
    void UpdateHold();
    void Released();
    void Clicked();

    const TCallbacks m_callbacks;
    QTimer m_timer;
    QElapsedTimer m_elapsed;
    bool m_holding = false, m_held = false;
};
