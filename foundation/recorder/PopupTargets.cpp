/*
 * Finds what a recorded event aimed at in menus and item views, by adding up points for the
 * recorded traits and taking the highest total above zero. ResolvePopupTargetWidget walks the open
 * popups and the window, and asks ResolveMenuAction or ResolveViewIndex whether a menu or view
 * holds the target. Nothing is kept between calls, so the answer depends on what is open at that
 * moment.
 */
#include "foundation/recorder/PopupTargets.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/RecordedEvent.h"

using recording::GUIEvent;

namespace replay {
namespace {

// The order decides which match wins: the active popup, then the window itself, then other visible
// popups. The check in add keeps a popup that qualifies twice from being searched twice. The
// window must not be null.
QList<QWidget*> PopupRoots(QWidget* topLevel) {
    QList<QWidget*> roots;
    const auto add = [&](QWidget* widget) {
        if (widget && !roots.contains(widget)) roots.append(widget);
    };
    add(QApplication::activePopupWidget());
    if (topLevel->isVisible()) add(topLevel);
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && IsPopupWindow(window)) add(window);
    return roots;
}

template <class T>
QList<T*> Below(QWidget* root) {
    // findChildren leaves out the root itself, but an open menu is often its own top-level window,
    // so it is put in front.
    QList<T*> found = root->findChildren<T*>();
    if (auto* const self = qobject_cast<T*>(root)) found.prepend(self);
    return found;
}

/// The part that a trait has in a score; none when it wasn't recorded.
int Points(bool recorded, bool same, int alike, int different) {
    return !recorded ? 0 : same ? alike : different;
}

void CollectItemViewIndexes(const QAbstractItemView* view, const QModelIndex& parent, QList<QModelIndex>& out) {
    const QAbstractItemModel* const model = view->model();
    for (int row = 0; row < model->rowCount(parent); ++row) {
        // A model that reports no columns is still asked for column 0; an invalid index is then
        // skipped. Children are looked for under column 0 only, where Qt's tree models keep them.
        for (int column = 0; column < qMax(model->columnCount(parent), 1); ++column) {
            const QModelIndex index = model->index(row, column, parent);
            if (!index.isValid()) continue;
            out.append(index);
            if (column == 0 && model->hasChildren(index)) CollectItemViewIndexes(view, index, out);
        }
    }
}

int Score(const GUIEvent& event, const QAbstractItemView* view, const QModelIndex& index) {
    const auto& popup = event.popup;
    // With column, row and text all right this gives 30 + 20 + 100 = 150, and a centre 40 pixels
    // off takes away 5. The right cell with another text gives 30 + 20 - 80 = -30, which can't
    // win.
    int score = Points(popup.column >= 0, popup.column == index.column(), 30, -20) +
                Points(popup.row >= 0, popup.row == index.row(), 20, -10) +
                Points(!popup.modelText.isEmpty(), popup.modelText == index.data().toString(), 100, -80);
    if (event.hasNormalizedTarget) {
        const QRect place = view->visualRect(index);
        // An item without a place on screen can't be clicked; 200 is more than the 150 it can have
        // earned, so it ends below zero.
        if (!place.isValid()) return score - 200;
        // visualRect counts from the viewport, while the expected point counts from the view with
        // its frame and headers.
        const QPoint centre = view->viewport()->mapTo(const_cast<QAbstractItemView*>(view), place.center());
        score -= (centre - ExpectedPoint(event.normalizedTarget, view)).manhattanLength() / 8;
    }
    return score;
}

}  // namespace

QWidget* ResolvePopupTargetWidget(const GUIEvent& event, QWidget* topLevel) {
    QWidget *fallback = nullptr, *above = nullptr;
    for (QWidget* const root : PopupRoots(topLevel)) {
        for (QMenu* const menu : Below<QMenu>(root)) {
            if (!fallback) fallback = menu;
            // ResolveMenuAction also looks at actions owned by objects below the menu, so it can
            // return one that this menu doesn't list. Such a menu is only remembered, and the
            // search goes on for the one that lists the action.
            QAction* const action = event.popup.WantsAction() ? ResolveMenuAction(event, menu) : nullptr;
            if (action && menu->actions().contains(action)) return menu;
            if (action && !above) above = menu;  // the action's own menu may be open beside it
        }
        for (QAbstractItemView* const view : Below<QAbstractItemView>(root)) {
            if (!fallback) fallback = view;
            if (event.popup.WantsCell() && ResolveViewIndex(event, view).isValid()) return view;
        }
    }
    return above ? above : fallback;
}

QAction* ResolveMenuAction(const GUIEvent& event, const QMenu* menu) {
    if (!menu || !HasPopupTarget(event.popup)) return nullptr;
    // The menu's own actions come first, so that position i agrees with the recorded index; the
    // others follow behind them.
    QList<QAction*> candidates = menu->actions();
    for (QAction* const action : menu->findChildren<QAction*>())
        if (!candidates.contains(action)) candidates.append(action);

    const auto& popup = event.popup;
    QAction* best = nullptr;
    int bestScore = 0;
    for (int i = 0; i < candidates.size(); ++i) {
        const QAction* const action = candidates[i];
        const int score =
            Points(!popup.menuActionObjectName.isEmpty(), popup.menuActionObjectName == action->objectName(), 80, -20) +
            Points(!popup.menuActionText.isEmpty(), popup.menuActionText == ActionText(action), 40, -10) +
            Points(popup.menuActionIndex >= 0, popup.menuActionIndex == i, 20, 0);
        // Zero isn't enough, and on a tie the earlier action stays. A changed name with the right
        // text passes with -20 + 40 = 20, but name and text both wrong fail even at the right
        // index: -20 - 10 + 20 = -10.
        if (score > bestScore) best = candidates[i], bestScore = score;
    }
    return best;
}

QModelIndex ResolveViewIndex(const GUIEvent& event, const QAbstractItemView* view) {
    if (!view || !view->model()) return {};
    const auto& popup = event.popup;
    // The recorded cell is taken at once if its text agrees or none was recorded. Otherwise the
    // whole tree is scored, which finds an item that has moved to another row.
    if (popup.row >= 0 && popup.column >= 0) {
        const QModelIndex exact = view->model()->index(popup.row, popup.column, view->rootIndex());
        if (exact.isValid() && (popup.modelText.isEmpty() || exact.data().toString() == popup.modelText)) return exact;
    }
    QList<QModelIndex> indexes;
    CollectItemViewIndexes(view, view->rootIndex(), indexes);
    QModelIndex best;
    int bestScore = 0;
    for (const QModelIndex& index : indexes) {
        const int score = Score(event, view, index);
        if (score > bestScore) best = index, bestScore = score;
    }
    return best;
}

}  // namespace replay
