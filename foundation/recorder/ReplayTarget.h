#pragma once

#include <QPoint>
#include <QString>

class QWidget;

namespace recording {
struct GUIEvent;
}

/// Where a recorded event goes now. Valid for one step: windows may close after it.
struct ReplayTarget {
    QWidget* topLevel = nullptr;
    QWidget* widget = nullptr;
    QWidget* receiver = nullptr;  ///< gets the event: the widget, or a viewport or editor inside it
    QPoint globalPos;
    QPoint localPos;  ///< in the receiver
};

namespace replay {

/// `pressed` is the widget that holds the mouse since the last replayed press, or null. On failure
/// `error` says why.
bool ResolveReplayTarget(const recording::GUIEvent& event, QWidget* pressed, ReplayTarget& out, QString& error);

/// The 3-D view that the target belongs to, or null.
QWidget* ResolveVTKReplayWidget(const ReplayTarget& target);

}  // namespace replay
