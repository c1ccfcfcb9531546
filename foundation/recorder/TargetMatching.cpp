/*
 * Finds the live widget that a recorded event was aimed at, inside a window that is already
 * chosen. ResolveTargetWidget goes from exact evidence to weak: popup, recorded path, the window
 * itself, recorded position, focus, and last a score over the window's widgets. A step that finds
 * nothing hands on to the next, so their order decides which widget wins. Nothing is kept between
 * calls; the answer depends on the event and on the widgets open at that moment.
 */
#include <QAbstractButton>
#include <QAbstractItemView>
#include <QApplication>
#include <QMenu>
#include <algorithm>
#include <climits>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/Matching.h"
#include "foundation/recorder/PopupTargets.h"
#include "foundation/recorder/RecordedEvent.h"

using recording::GUIEvent;
using recording::WidgetDescriptor;
using recording::WidgetPathStep;

namespace replay {
namespace {

// An empty recorded value makes no demand and agrees with whatever is live, so a widget recorded
// without a name can still match by the rest.
bool Says(const QString& recorded, const QString& live) {
    return recorded.isEmpty() || recorded == live;
}

/// Input on a part of a menu or item view belongs to the whole.
QWidget* Promoted(QWidget* widget) {
    if (auto* const menu = FindAncestorWidget<QMenu>(widget)) return menu;
    if (auto* const view = FindAncestorWidget<QAbstractItemView>(widget)) return view;
    return widget;
}

// The index counts all direct child widgets, not just the fitting ones. With index 2 and fitting
// children at 0, 2 and 4, the one at 2 is taken; with fitting children at 0 and 4 only, the loop
// runs on and the last, 4, is taken. Null if none fits.
QWidget* Child(const QWidget* parent, const WidgetPathStep& step) {
    const auto children = parent->findChildren<QWidget*>(QString(), Qt::FindDirectChildrenOnly);
    QWidget* last = nullptr;
    for (int i = 0; i < children.size(); ++i) {
        if (!Says(step.objectName, children[i]->objectName()) ||
            !Says(step.className, children[i]->metaObject()->className()))
            continue;
        last = children[i];
        if (i == step.siblingIndex) break;
    }
    return last;
}

QWidget* WalkPath(const WidgetDescriptor& target, QWidget* topLevel) {
    if (target.path.isEmpty()) return nullptr;
    QWidget* current = topLevel;
    for (const WidgetPathStep& step : target.path) {
        QWidget* const child = Child(current, step);
        // A missing step ends the walk without failing it: the widget reached so far still counts
        // if it matches the whole descriptor.
        if (!child) break;
        current = child;
    }
    return current != topLevel && WidgetMatchesDescriptor(target, current) ? current : nullptr;
}

QWidget* AtRecordedPosition(const GUIEvent& event, QWidget* topLevel) {
    const QPoint point = ExpectedPoint(event.normalizedTopLevel, topLevel);
    if (QWidget* const child = topLevel->childAt(point)) return Promoted(child);
    if (HasPopupTarget(event.popup)) {
        if (auto* const menu = topLevel->findChild<QMenu*>()) return menu;
        if (auto* const view = topLevel->findChild<QAbstractItemView*>()) return view;
    }
    // This looks at the whole screen, so a widget of another window lying on top may be found; the
    // test of window() turns it down.
    QWidget* const widget = QApplication::widgetAt(topLevel->mapToGlobal(point));
    return widget && widget->window() == topLevel ? Promoted(widget) : nullptr;
}

/// The best one, whatever its score.
QWidget* BestCandidate(const GUIEvent& event, QWidget* topLevel, int& bestScore) {
    QWidget* best = nullptr;
    for (QWidget* const candidate : WithDescendants(topLevel)) {
        const int score = ScoreTargetCandidate(event, candidate, topLevel);
        // The first candidate is taken even at INT_MIN, so `bestScore` is set as soon as there is
        // one. On a tie the earlier stays.
        if (!best || score > bestScore) best = candidate, bestScore = score;
    }
    return best;
}

}  // namespace

bool WidgetMatchesDescriptor(const WidgetDescriptor& descriptor, const QWidget* widget) {
    if (!widget || !Says(descriptor.objectName, widget->objectName()) ||
        !Says(descriptor.className, widget->metaObject()->className()) ||
        !Says(descriptor.windowTitle, widget->windowTitle()))
        return false;
    // The text counts only when no object name was recorded: a named button still matches after
    // its caption has changed.
    return !descriptor.objectName.isEmpty() || Says(descriptor.text, ButtonText(widget));
}

// Name and class both equal give 70 + 35 = 105. If the centre lies 80 pixels across and 40 down
// from the expected point, 10 + 5 go off and 90 remain. An invisible candidate gets INT_MIN, below
// any visible one.
int ScoreTargetCandidate(const GUIEvent& event, const QWidget* candidate, const QWidget* topLevel) {
    if (!candidate || !topLevel || !candidate->isVisible()) return INT_MIN;
    const WidgetDescriptor& wanted = event.target;
    int score = 0;
    if (!wanted.objectName.isEmpty()) score += wanted.objectName == candidate->objectName() ? 70 : -30;
    if (!wanted.className.isEmpty()) score += wanted.className == candidate->metaObject()->className() ? 35 : -15;
    if (!wanted.text.isEmpty() && wanted.objectName.isEmpty()) score += wanted.text == ButtonText(candidate) ? 40 : -20;
    if (event.targetHadFocus && candidate == QApplication::focusWidget()) score += 20;
    if (event.hasNormalizedTopLevel) {
        const QPoint distance = Centre(candidate, topLevel) - ExpectedPoint(event.normalizedTopLevel, topLevel);
        score -= qAbs(distance.x()) / 8 + qAbs(distance.y()) / 8;
    }
    return score;
}

QWidget* ResolveTargetWidget(const GUIEvent& event, QWidget* topLevel) {
    if (!topLevel) return nullptr;
    const bool aimsAtPopup = HasPopupTarget(event.popup);
    if (aimsAtPopup && (event.IsRecordedPopup() || IsPopupWindow(topLevel)))
        if (QWidget* const popup = ResolvePopupTargetWidget(event, topLevel)) return popup;
    if (event.target.IsEmpty()) return topLevel;
    if (QWidget* const widget = WalkPath(event.target, topLevel)) return widget;
    // Comes after the path, so that a child that was reached exactly wins over a window with the
    // same description.
    if (WidgetMatchesDescriptor(event.target, topLevel)) return topLevel;
    if (event.hasNormalizedTopLevel)
        if (QWidget* const widget = AtRecordedPosition(event, topLevel)) return widget;
    QWidget* const focus = QApplication::focusWidget();
    if (event.targetHadFocus && focus && focus->window() == topLevel &&
        Says(event.target.objectName, focus->objectName()))
        return Promoted(focus);

    int score = 0;
    QWidget* const best = BestCandidate(event, topLevel, score);
    if (score > 0) return best;
    if (aimsAtPopup)
        for (QWidget* const candidate : WithDescendants(topLevel))
            if (qobject_cast<QMenu*>(candidate) || qobject_cast<QAbstractItemView*>(candidate)) return candidate;
    // A score of 0 or less is weak evidence. It is accepted only when a recorded position had its
    // part in the score; otherwise the caller gets null.
    return event.hasNormalizedTopLevel ? best : nullptr;
}

}  // namespace replay
