#pragma once

#include <QString>

class QWidget;

namespace recording {
struct GUIEvent;
struct WidgetDescriptor;
}  // namespace recording

/// Finds the window of a recorded event, and the widget in it, among those that are there now.
namespace replay {

/// Null when no window is like the recorded one.
QWidget* ResolveTopLevelWidget(const recording::GUIEvent& event);
/// Null when the window has no such widget.
QWidget* ResolveTargetWidget(const recording::GUIEvent& event, QWidget* topLevel);

/// All that was recorded of the widget is the same.
bool WidgetMatchesDescriptor(const recording::WidgetDescriptor& descriptor, const QWidget* widget);

/// INT_MIN for a widget that can't be meant.
int ScoreTargetCandidate(const recording::GUIEvent& event, const QWidget* candidate, const QWidget* topLevel);

/// For the reader of a failure: what was wanted, and the widgets that come closest to it.
QString BuildTargetNearMissDiagnostics(const recording::GUIEvent& event, QWidget* topLevel);

}  // namespace replay
