#pragma once

#include <QObject>

/// Installed on the application or a window, it keeps the user's input away while the program is busy.
/// Releases and the wheel pass.
class xBusyAppFilter : public QObject {
public:
    bool eventFilter(QObject* watched, QEvent* event) override;
};

/// Keeps the wheel from changing the value of the widget it watches; what lies around it scrolls instead.
class IgnoreScrollEventsEventFilter : public QObject {
    Q_OBJECT
public:
    explicit IgnoreScrollEventsEventFilter(QObject* parent = nullptr) : QObject(parent) {}
    bool eventFilter(QObject* watched, QEvent* event) override;
};
