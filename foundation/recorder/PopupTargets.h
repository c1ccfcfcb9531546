#pragma once

#include <QModelIndex>

class QAbstractItemView;
class QAction;
class QMenu;
class QWidget;

namespace recording {
struct GUIEvent;
}

/// Menu actions and item-view cells, found by name, text and place.
namespace replay {

/// The menu or view under the open popups that holds what the event aims at; failing that the first one
/// there is, or null.
QWidget* ResolvePopupTargetWidget(const recording::GUIEvent& event, QWidget* topLevel);
/// Null when nothing fits.
QAction* ResolveMenuAction(const recording::GUIEvent& event, const QMenu* menu);
/// Invalid when nothing fits.
QModelIndex ResolveViewIndex(const recording::GUIEvent& event, const QAbstractItemView* view);

}  // namespace replay
