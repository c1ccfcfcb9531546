/*
 * Finds the live widget and the point that a recorded event is meant for. ResolveReplayTarget
 * looks for the window, then for the widget in it, and falls back to items in QML. It then aims:
 * at a menu action or list cell when the event names one, otherwise at the recorded position.
 * Last, it makes the place reachable and lets pointer input fall on the topmost widget there. The
 * helpers fill the same ReplayTarget step by step, so each relies on what the earlier ones have
 * set.
 */
#include "foundation/recorder/ReplayTarget.h"

#include <QAbstractItemView>
#include <QAbstractScrollArea>
#include <QApplication>
#include <QMenu>

#include "foundation/recorder/AddReconstruction.h"
#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/Matching.h"
#include "foundation/recorder/PopupTargets.h"
#include "foundation/recorder/QuickItems.h"
#include "foundation/recorder/Reachable.h"
#include "foundation/recorder/RecordedEvent.h"
#include "foundation/recorder/ReplayParticipant.h"

using recording::GUIEvent;

namespace replay {
namespace {

// This and AimAtLocal set the receiver and both positions together; localPos is relative to the
// receiver, which may differ from target.widget.
void AimAtGlobal(ReplayTarget& target, QWidget* receiver, const QPoint& global) {
    target.receiver = receiver;
    target.globalPos = global;
    target.localPos = receiver->mapFromGlobal(global);
}

void AimAtLocal(ReplayTarget& target, QWidget* receiver, const QPoint& local) {
    target.receiver = receiver;
    target.localPos = local;
    target.globalPos = receiver->mapToGlobal(local);
}

// QRect's right and bottom are the last pixels inside: in a rectangle of width 100 at 0, an x of
// 150 becomes 99. An invalid rectangle leaves the point as it is.
QPoint Clamped(const QPoint& point, const QRect& rect) {
    if (!rect.isValid()) return point;
    return {qBound(rect.left(), point.x(), rect.right()), qBound(rect.top(), point.y(), rect.bottom())};
}

/// What takes the input of a widget that shows its content in a viewport.
QWidget* Receiver(const GUIEvent& event, QWidget* widget) {
    auto* const area = qobject_cast<QAbstractScrollArea*>(widget);
    // Item views get their input through the viewport; other scroll areas do so here for the wheel
    // alone.
    const bool throughViewport = qobject_cast<QAbstractItemView*>(widget) || event.type == recording::Wheel;
    return area && area->viewport() && throughViewport ? area->viewport() : widget;
}

// The popup, the modal and the active window come first, so a search that stops at its first match
// prefers them. Each window appears once.
QList<QWidget*> VisibleWindows() {
    QList<QWidget*> windows{QApplication::activePopupWidget(), QApplication::activeModalWidget(),
                            QApplication::activeWindow()};
    windows += QApplication::topLevelWidgets();
    QList<QWidget*> visible;
    for (QWidget* const window : windows)
        if (window && window->isVisible() && !visible.contains(window)) visible.append(window);
    return visible;
}

QWidget* FindByName(const QString& name) {
    if (name.isEmpty()) return nullptr;
    for (QWidget* const window : VisibleWindows())
        for (QWidget* const widget : WithDescendants(window))
            if (widget->objectName() == name && widget->isVisible() && widget->isEnabled()) return widget;
    return nullptr;
}

/// An item inside a QML part of any window.
bool AimAtQuickItem(const GUIEvent& event, QWidget* pressed, ReplayTarget& out) {
    // During a drag only the window of the pressed widget is searched, so that an item like it
    // elsewhere isn't taken.
    const QuickItem item = FindQuickItem(event.target, pressed ? QList{pressed->window()} : VisibleWindows());
    if (!item.widget) return false;
    // The recorded place is a fraction of the item, its centre if none was recorded. For an item
    // of 100x40 at 20,10, the fractions 0.25 and 0.5 give 45,30.
    const QPointF part = event.hasNormalizedTarget ? event.normalizedTarget : QPointF(0.5, 0.5);
    out.topLevel = item.widget->window();
    out.widget = item.widget;
    AimAtLocal(out, item.widget,
               item.place.topLeft() + QPointF(part.x() * item.place.width(), part.y() * item.place.height()).toPoint());
    return true;
}

bool AimAtMenuAction(const GUIEvent& event, QMenu* menu, ReplayTarget& out, QString& error) {
    if (QAction* const action = ResolveMenuAction(event, menu)) {
        AimAtLocal(out, menu, menu->actionGeometry(action).center());
        return true;
    }
    QStringList available;
    // Five entries at most keep the message short.
    for (const QAction* const action : menu->actions().mid(0, 5))
        available << QString("%1/%2").arg(action->objectName(), ActionText(action));
    error = QString("menu action not found; wanted=%1/%2 available=[%3]")
                .arg(event.popup.menuActionObjectName, event.popup.menuActionText, available.join("; "));
    return false;
}

/// The lists of objects work out by themselves which of their parts was hit.
bool KeepsRecordedPosition(const GUIEvent& event, const QAbstractItemView* view) {
    const QString type = view->metaObject()->className();
    return event.type != recording::Wheel && event.IsPointerInput() &&
           (type == "TTreeListWidgetViewer" || type == "TTreeListWidget" || view->objectName() == "lstObjectsTreeList");
}

void AimAtCell(const GUIEvent& event, QAbstractItemView* view, const QModelIndex& index, ReplayTarget& out) {
    // visualRect is in the viewport's coordinates, so the point expected in the view is mapped
    // there before it is clamped to the cell.
    const QRect place = view->visualRect(index);
    QPoint local = place.center();
    if (event.hasNormalizedTarget)
        local = Clamped(view->viewport()->mapFrom(view, ExpectedPoint(event.normalizedTarget, view)), place);
    QWidget* const editor = view->indexWidget(index);
    // A widget placed in the cell lies over the viewport and has to get the input itself, in its
    // own coordinates.
    if (editor && editor->isVisible())
        AimAtLocal(out, editor, Clamped(editor->mapFrom(view->viewport(), local), editor->rect()));
    else
        AimAtLocal(out, out.receiver, local);
}

// ByPosition is no failure: the caller goes on with the recorded position.
enum class Aim { Done, Failed, ByPosition };

Aim AimInView(const GUIEvent& event, QAbstractItemView* view, ReplayTarget& out, QString& error) {
    if (KeepsRecordedPosition(event, view)) {
        AimAtLocal(out, out.receiver, {event.x, event.y});
        return Aim::Done;
    }
    // Both global coordinates being 0 counts as no position recorded.
    const bool hasPosition =
        event.hasNormalizedTarget || event.hasNormalizedTopLevel || event.globalX != 0 || event.globalY != 0;
    // Moves and wheel turns don't need the item. A press or release looks for it first, because it
    // may now stand at another place.
    if (hasPosition && event.type != recording::MousePress && event.type != recording::MouseRelease)
        return Aim::ByPosition;
    const QModelIndex index = ResolveViewIndex(event, view);
    if (index.isValid()) {
        AimAtCell(event, view, index, out);
        return Aim::Done;
    }
    if (hasPosition) return Aim::ByPosition;
    error = "popup item not found";
    return Aim::Failed;
}

// The fractions of the widget or window come first, since they still fit after the window has
// moved. The recorded screen coordinates are the last resort.
QPoint RecordedPosition(const GUIEvent& event, const ReplayTarget& target) {
    if (event.hasNormalizedTarget)
        return target.widget->mapToGlobal(ExpectedPoint(event.normalizedTarget, target.widget));
    if (event.hasNormalizedTopLevel)
        return target.topLevel->mapToGlobal(ExpectedPoint(event.normalizedTopLevel, target.topLevel));
    return {event.globalX, event.globalY};
}

/// The pointer hits what lies on top, whatever was recorded there.
void AimAtTopmost(ReplayTarget& target) {
    QWidget* const hit = QApplication::widgetAt(target.globalPos);
    // A hit in another window leaves the target as resolved.
    if (!hit || hit->window() != target.topLevel) return;
    target.widget = hit;
    auto* const view = qobject_cast<QAbstractItemView*>(hit);
    AimAtGlobal(target, view && view->viewport() ? view->viewport() : hit, target.globalPos);
}

void PassWheelToScrollArea(ReplayTarget& target) {
    // A control that changes its value with the wheel keeps the event; otherwise the scroll area
    // around the widget takes it.
    if (HasWheelValueControlAncestor(target.widget)) return;
    auto* const area = FindAncestorWidget<QAbstractScrollArea>(target.widget);
    if (area && ScrollAreaContainsGlobalPoint(area, target.globalPos))
        AimAtGlobal(target, area->viewport(), target.globalPos);
}

bool FindWidget(const GUIEvent& event, QWidget* pressed, ReplayTarget& out, QString& error) {
    if (IsAddReconstructionTarget(event.target)) {
        out.widget = ResolveAddReconstructionSemanticTarget(event, out.topLevel, error);
        return out.widget;
    }
    out.widget = pressed ? pressed : ResolveTargetWidget(event, out.topLevel);
    if (!out.widget) {
        // The widget may be in another window than the one resolved, so a match by name also
        // replaces topLevel.
        out.widget = FindByName(event.target.objectName);
        if (out.widget) out.topLevel = out.widget->window();
    }
    if (out.widget) return true;
    const QString diagnostics = BuildTargetNearMissDiagnostics(event, out.topLevel);
    error = diagnostics.isEmpty() ? "target widget not found" : "target widget not found; " + diagnostics;
    return false;
}

}  // namespace

bool ResolveReplayTarget(const GUIEvent& event, QWidget* pressed, ReplayTarget& out, QString& error) {
    out = {};
    out.topLevel = ResolveTopLevelWidget(event);
    if (!out.topLevel) {
        error = "top-level window not found";
        return false;
    }
    const bool semantic = IsAddReconstructionTarget(event.target);
    const bool drags = event.type == recording::MouseMove || event.type == recording::MouseRelease;
    // The pressed widget counts only for an ordinary move or release. A popup event or a new press
    // has to find its own target.
    if (semantic || event.IsPopupRelated() || !drags) pressed = nullptr;
    QString reason;
    const bool found = FindWidget(event, pressed, out, reason);
    // A pressed widget may merely host QML, so the item inside is tried even though the widget is
    // known.
    if ((!found || pressed) && AimAtQuickItem(event, pressed, out)) return true;
    if (!found) {
        error = reason;
        return false;
    }

    out.receiver = Receiver(event, out.widget);
    auto* const menu = qobject_cast<QMenu*>(out.widget);
    auto* const view = qobject_cast<QAbstractItemView*>(out.widget);
    if (HasPopupTarget(event.popup)) {
        const bool hasPosition =
            event.hasNormalizedTarget || event.hasNormalizedTopLevel || event.globalX != 0 || event.globalY != 0;
        // Without a position the action's name or text is all there is, so a miss here is final.
        if (menu && !hasPosition) return AimAtMenuAction(event, menu, out, error);
        const Aim aim = view ? AimInView(event, view, out, error) : Aim::ByPosition;
        if (aim != Aim::ByPosition) return aim == Aim::Done;
    }
    AimAtGlobal(out, out.receiver, RecordedPosition(event, out));
    // A drag may leave its widget, so the point is neither made reachable nor given to whatever
    // lies on top there.
    if (pressed) return true;
    if (!MakeReachable(event, out, error)) return false;
    if (!semantic && event.IsPointerInput() && !menu && !view) AimAtTopmost(out);
    // Comes last because it starts from the widget and point that the steps above may have
    // changed.
    if (event.type == recording::Wheel) PassWheelToScrollArea(out);
    return true;
}

// Climbs the parents, first from the receiver and then from the widget, since input may land on a
// child of the view. Null means that neither lies in a 3-D view.
QWidget* ResolveVTKReplayWidget(const ReplayTarget& target) {
    for (QWidget* start : {target.receiver, target.widget})
        for (QWidget* widget = start; widget; widget = widget->parentWidget())
            if (dynamic_cast<IxReplayView*>(widget)) return widget;
    return nullptr;
}

}  // namespace replay
