/*
 * Chooses the live window for a recorded event. ResolveTopLevelWidget first takes the answers that
 * need no comparison: the preferred window if nothing was recorded about the window, or the active
 * popup or modal window if the event came from such a one. Otherwise windows are scored against
 * the recorded description and must reach a threshold. The preferred window wins once it reaches
 * that, even if another would score higher.
 */
#include <QApplication>
#include <QMenu>
#include <climits>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/Matching.h"
#include "foundation/recorder/RecordedEvent.h"

using recording::GUIEvent;

namespace replay {
namespace {

// Equal class, name and title give 40 + 60 + 30 = 130; with popup state, modality and window type
// also equal it is 150. A hidden window gets INT_MIN and can't reach a threshold.
int ScoreTopLevelCandidate(const GUIEvent& event, const QWidget* window) {
    if (!window || !window->isVisible()) return INT_MIN;
    const auto& wanted = event.topLevel;
    int score = 0;
    if (!wanted.className.isEmpty()) {
        if (wanted.className == window->metaObject()->className())
            score += 40;
        else if (!wanted.objectName.isEmpty() || !wanted.windowTitle.isEmpty())
            score -= 30;
    }
    if (!wanted.objectName.isEmpty()) score += wanted.objectName == window->objectName() ? 60 : -20;
    if (!wanted.windowTitle.isEmpty()) score += wanted.windowTitle == window->windowTitle() ? 30 : -15;

    // Agreement counts either way, but only a missing popup costs points; an unwanted one merely
    // goes without the 10.
    if (event.IsRecordedPopup() == IsPopupWindow(window))
        score += 10;
    else if (event.IsRecordedPopup())
        score -= 20;
    if (event.topLevelModal == IsModal(window))
        score += 5;
    else if (event.topLevelModal)
        score -= 10;
    if (event.topLevelWindowType == int(window->windowFlags() & Qt::WindowType_Mask))
        score += 5;
    else if (event.topLevelWindowType != 0)
        score -= 5;
    return score;
}

// Follows the order in which Qt gives out input: an open popup comes before a modal window, and
// that before the rest.
QWidget* PreferredWindow() {
    if (QWidget* const popup = QApplication::activePopupWidget()) return popup;
    if (QWidget* const modal = QApplication::activeModalWidget()) return modal;
    if (QWidget* const focus = QApplication::focusWidget()) return focus->window();
    return QApplication::activeWindow();
}

/// Without a window manager no window is active after a dialog has closed.
QWidget* AnyOpenWindow() {
    for (QWidget* const window : QApplication::topLevelWidgets())
        if (window->isVisible() && !IsPopupWindow(window)) return window;
    return nullptr;
}

// Popup state, modality and type together give at most 10 + 5 + 5 = 20. A threshold of 25
// therefore asks for a matching class, name or title too, while 10 can be reached by the kind of
// window alone.
int Threshold(const GUIEvent& event) {
    if (!event.topLevel.objectName.isEmpty() || !event.topLevel.windowTitle.isEmpty()) return 25;
    return event.IsRecordedPopup() || event.topLevelModal || event.topLevelWindowType != 0 ? 10 : 25;
}

}  // namespace

QWidget* ResolveTopLevelWidget(const GUIEvent& event) {
    const bool popup = event.IsRecordedPopup();
    QWidget* const preferred = PreferredWindow();
    if (!popup && event.topLevel.IsEmpty() && !event.topLevelModal && event.topLevelWindowType == 0)
        return preferred ? preferred : AnyOpenWindow();
    if (popup && QApplication::activePopupWidget()) return QApplication::activePopupWidget();
    if (event.topLevelModal && QApplication::activeModalWidget()) return QApplication::activeModalWidget();

    const int threshold = Threshold(event);
    if (preferred && ScoreTopLevelCandidate(event, preferred) >= threshold) return preferred;
    QWidget* best = nullptr;
    // One less than the threshold, so that a score equal to it still passes the strict comparison:
    // 24 for 25.
    int bestScore = threshold - 1;
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        const int score = ScoreTopLevelCandidate(event, window);
        if (score > bestScore) best = window, bestScore = score;
    }
    return best;
}

}  // namespace replay
