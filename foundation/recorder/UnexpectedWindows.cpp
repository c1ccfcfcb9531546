/*
 * Clears away modal windows and popups that stand in the way of a recorded event.
 * HandleUnexpectedReplayPopup looks for one, has it clicked or closed, lets Qt deliver the
 * consequences and looks again. The main window, a modal window that the event itself describes
 * and a popup that coming events need are left alone. If a window can't be dealt with, the result
 * is false and `reason` names it.
 */
#include <QAbstractButton>
#include <QApplication>
#include <QMenu>

#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/Matching.h"
#include "foundation/recorder/ReplayGuards.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/Upcoming.h"

using recording::GUIEvent;

namespace replay {
namespace {

// Dismissing one window may bring up the next, so there are several rounds.
constexpr int kAttempts = 3;

/// It is never closed, clicked or reported.
bool IsMainApplicationWindow(const QWidget* window) {
    return qstrcmp(window->metaObject()->className(), "TMainForm") == 0 || window->objectName() == "TfrmMainFormClass";
}

bool CanBeUnexpected(const QWidget* window) {
    return window && window->isVisible() && !IsMainApplicationWindow(window);
}

// Lets an open popup stay during a mouse move or left release if recorded popup input follows;
// closing it would take away the target of that input.
bool ShouldAllowActiveReplayPopupBeforeEvent(const GUIEvent& event, const Upcoming& upcoming) {
    const bool passesOver =
        event.type == recording::MouseMove ||
        (event.type == recording::MouseRelease && recording::MouseButtonFromDescription(event.desc) == Qt::LeftButton);
    return passesOver && !event.IsPopupRelated() && IsFollowedByRecordedPopupEventThroughComboBridge(event, upcoming);
}

QWidget* FindUnexpectedReplayPopup(const GUIEvent& event, const Upcoming& upcoming) {
    // The event is itself meant for a popup, so an open one may be its own.
    if (event.IsRecordedPopup()) return nullptr;
    QWidget* const modal = QApplication::activeModalWidget();
    // A modal window is expected only if the event was recorded in a modal one and the description
    // fits. It is looked at before any popup.
    if (CanBeUnexpected(modal) && !(event.topLevelModal && WidgetMatchesDescriptor(event.topLevel, modal)))
        return modal;
    QWidget* const popup = QApplication::activePopupWidget();
    return CanBeUnexpected(popup) && !ShouldAllowActiveReplayPopupBeforeEvent(event, upcoming) ? popup : nullptr;
}

QString Described(const QWidget* window) {
    return QString("%1 title=%2").arg(WidgetToString(window), window->windowTitle());
}

bool AcceptUnexpectedReplayPopup(QWidget* window, QString& reason) {
    const auto log = [&](const QString& action, const QString& more = {}) {
        Log("QEventLogger replay unexpectedPopup action=" + action + " widget=" + Described(window) + more);
    };
    if (qobject_cast<QMenu*>(window)) {
        log("close-menu");
        window->close();
    } else if (QAbstractButton* const button = FindUnexpectedReplayAcceptButton(window)) {
        log("click", " button=" + ButtonText(button));
        button->setDown(false);
        // The click is only queued. It runs when HandleUnexpectedReplayPopup delivers posted
        // events, after this function has returned.
        QMetaObject::invokeMethod(button, "click", Qt::QueuedConnection);
    } else if (IsPopupWindow(window) || IsModal(window)) {
        log("close");
        window->close();
    } else {
        reason = "unexpected popup cannot be auto-accepted: " + Described(window);
        return false;
    }
    return true;
}

// "&Yes to All" becomes "yes to all", begins with the word "yes" and scores 650. A score of 0
// means that the button must not be pressed.
int AcceptScore(const QAbstractButton* button) {
    const QString text = button->text().remove('&').simplified().toLower();
    // Looked for anywhere in the text and before the good words: "Continue and Save" scores 0
    // although it begins with "continue".
    for (const char* risky : {"save", "apply", "open", "browse", "export", "delete", "remove", "overwrite", "replace"})
        if (text.contains(risky)) return 0;
    // The word must stand alone or be followed by a space, so "yesterday" doesn't pass for "yes".
    const auto begins = [&](const QString& word) { return text == word || text.startsWith(word + ' '); };
    return text == "ok"         ? 700
           : begins("yes")      ? 650
           : begins("continue") ? 600
           : text == "accept"   ? 450
           : text == "close"    ? 400
                                : 0;
}

}  // namespace

QAbstractButton* FindUnexpectedReplayAcceptButton(QWidget* popup) {
    QAbstractButton* best = nullptr;
    // Starting at 0 keeps out buttons that score 0; if there are no others, the result is null.
    // Among equals the first stays.
    int bestScore = 0;
    for (QWidget* const widget : WithDescendants(popup)) {
        auto* const button = qobject_cast<QAbstractButton*>(widget);
        if (!button || !button->isEnabled() || !button->isVisible()) continue;
        const int score = AcceptScore(button);
        if (score > bestScore) best = button, bestScore = score;
    }
    return best;
}

bool HandleUnexpectedReplayPopup(const GUIEvent& event, const Upcoming& upcoming, QString& reason) {
    for (int attempt = 0; attempt < kAttempts; ++attempt) {
        QWidget* const window = FindUnexpectedReplayPopup(event, upcoming);
        if (!window) return true;
        if (!AcceptUnexpectedReplayPopup(window, reason)) return false;
        // Runs the queued click or the results of closing now; without this the next look could
        // find the same window again.
        QCoreApplication::sendPostedEvents();
        QCoreApplication::processEvents(QEventLoop::AllEvents, 25);
    }
    // The last round may have worked, so look once more before giving up.
    const QWidget* const window = FindUnexpectedReplayPopup(event, upcoming);
    if (!window) return true;
    reason = "unexpected popup still active after auto-accept attempts: " + Described(window);
    return false;
}

}  // namespace replay
