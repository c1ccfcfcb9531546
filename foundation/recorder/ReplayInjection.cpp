/*
 * Turns one recorded event into Qt input for the running program. ReplayQtEvent deals with
 * unexpected windows, resolves the target, activates its window and gives focus; Deliver then
 * sends or posts the event. m_run carries state between calls, such as the widget that took a
 * press until its release and the last input to a 3-D view. Some steps run the event loop, so
 * m_step is compared with its value at the start before going on. For a 3-D view the recorded
 * camera follows later, through the event loop.
 */
#include <QAbstractButton>
#include <QApplication>
#include <QCursor>
#include <QDateTime>
#include <QElapsedTimer>
#include <QKeyEvent>
#include <QVariant>
#include <QWindow>

#include "foundation/recorder/Hover.h"
#include "foundation/recorder/LiveWidgets.h"
#include "foundation/recorder/QEventLogger.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/recorder/RenderFence.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayParticipant.h"
#include "foundation/recorder/ReplayScreen.h"
#include "foundation/recorder/ReplayTarget.h"
#include "foundation/recorder/Upcoming.h"
#include "foundation/widgets/TSwitcher.h"

using namespace recording;

// Qt exports it for tests, which declare it like this: keys that windows get reach the shortcuts first.
QT_BEGIN_NAMESPACE
Q_GUI_EXPORT bool qt_sendShortcutOverrideEvent(QObject* receiver, ulong timestamp, int key,
                                               Qt::KeyboardModifiers modifiers, const QString& text, bool autorepeat,
                                               ushort count = 1);
QT_END_NAMESPACE

// One recorded event becomes input again.

namespace {

// Longest wait for a window to become active, in milliseconds; after it replay goes on even
// without focus.
constexpr int kActivationMs = 200;

// Some fields change their meaning with the type: desc1 holds the pressed buttons for a mouse
// event but the text for a key, where x above 0 marks auto-repeat. Types without a case,
// KeyRelease among them, give null, and Deliver then sends nothing.
std::unique_ptr<QEvent> MakeEvent(const GUIEvent& event, const ReplayTarget& target) {
    const Qt::KeyboardModifiers modifiers = ModifiersFromDescription(event.desc);
    const auto mouse = [&](QEvent::Type type) {
        return std::make_unique<QMouseEvent>(type, target.localPos, target.globalPos,
                                             MouseButtonFromDescription(event.desc),
                                             MouseButtonsFromDescription(event.desc1), modifiers);
    };
    switch (event.type) {
        case MouseMove:
            return mouse(QEvent::MouseMove);
        case MousePress:
            return mouse(IsDoubleClick(event.desc) ? QEvent::MouseButtonDblClick : QEvent::MouseButtonPress);
        case MouseRelease:
            return mouse(QEvent::MouseButtonRelease);
        case KeyPress:
            return std::make_unique<QKeyEvent>(QEvent::KeyPress, event.keyOrDelta, modifiers, event.desc1, event.x > 0);
        case Wheel: {
            // The recorded delta goes in as the vertical angle delta; the pixel delta stays null.
            auto wheel = std::make_unique<QWheelEvent>(
                target.localPos, target.globalPos, QPoint(), QPoint(0, event.keyOrDelta), Qt::NoButton, modifiers,
                Qt::NoScrollPhase, false, Qt::MouseEventSynthesizedByApplication);
            // Lists in QML move by how quickly these follow each other, and ignore those without a time.
            wheel->setTimestamp(static_cast<ulong>(QDateTime::currentMSecsSinceEpoch()));
            return wheel;
        }
        default:
            return nullptr;
    }
}

/// A click or key makes its window active; without a window manager nobody else sees to that. True when
/// events were handled meanwhile.
bool Activate(const GUIEvent& event, QWidget* window) {
    if ((event.type != MousePress && event.type != KeyPress) || replay::IsPopupWindow(window)) return false;
    // The window can be destroyed while events are processed below; the pointer then turns null
    // and ends the wait.
    const QPointer<QWindow> native = window->windowHandle();
    if (!native || QGuiApplication::focusWindow() == native) return false;
    window->activateWindow();
    QElapsedTimer clock;
    clock.start();
    while (native && QGuiApplication::focusWindow() != native && clock.elapsed() < kActivationMs)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 5);
    return true;
}

// Runs before delivery, so that the focus is in place when the input arrives. A widget with
// Qt::NoFocus is left alone.
void GiveFocus(const GUIEvent& event, const ReplayTarget& target) {
    const bool wantsFocus = event.type == KeyPress || event.type == KeyRelease || event.targetHadFocus;
    if (wantsFocus && target.widget->focusPolicy() != Qt::NoFocus) target.widget->setFocus(Qt::OtherFocusReason);
}

// A widget that is not an IxReplayView publishes 0, and so does null.
void PublishRenderWindow(const QWidget* view) {
    const auto* const shown = dynamic_cast<const IxReplayView*>(view);
    qApp->setProperty("eventLoggerReplayActiveRenderWindow",
                      shown ? quint64(reinterpret_cast<quintptr>(shown->ReplayRenderWindow())) : 0);
}

}  // namespace

// The cursor stays still only in automation mode with eventLoggerWarpReplayCursor set to false. If
// that property is missing, the cursor moves.
bool replay::ShouldWarpReplayCursor() {
    const QVariant wanted = qApp->property("eventLoggerWarpReplayCursor");
    return !qApp->property("eventLoggerAutomationMode").toBool() || !wanted.isValid() || wanted.toBool();
}

void QEventLogger::WarpReplayCursor(const QPoint& global) {
    if (!replay::ShouldWarpReplayCursor()) return;
    QCursor::setPos(global);
    m_run.cursorPos = m_run.cursorWarpSuppressed ? std::nullopt : std::optional(global);
}

bool QEventLogger::ReplayQtEvent(const GUIEvent& event, QString& reason) {
    if (event.type == ReplayPause) {
        m_replayTimer.stop();
        m_run.pausedAtMarker = true;
        m_run.searchWaitMs = 0;
        m_run.searchWaitIndex = -1;
        // Forgetting the press keeps a release after the pause from going to a widget that was
        // pressed before it.
        m_run.pressTarget.clear();
        replay::Log(QString("QEventLogger replay paused at marker idx=%1").arg(m_index));
        TellScript();
        return true;
    }
    if (QEventLoggerFileDialog::ShouldSkipReplayEvent(event.topLevel.className, event.topLevel.windowTitle))
        return true;
    if (event.type == MouseRelease && HasPressOpenedDialog()) {
        m_run.pressTarget.clear();
        return true;
    }
    const int step = m_step;
    // A changed m_step means that replay has moved on during the popup handling, so this call must
    // not deliver its event any more.
    if (!replay::HandleUnexpectedReplayPopup(event, Here(), reason) || step != m_step) return false;
    ReplayTarget target;
    if (!replay::ResolveReplayTarget(event, m_run.pressTarget, target, reason)) return false;
    // Waiting for activation ran the event loop, so widgets found before it may be gone or have
    // moved. The target is resolved afresh.
    if (Activate(event, target.topLevel) &&
        (step != m_step || !replay::ResolveReplayTarget(event, m_run.pressTarget, target, reason)))
        return false;
    const bool drags = event.type == MouseMove || event.type == MouseRelease;
    // As with Qt's own mouse grab, moves and the release go to the widget that took the press,
    // even when the pointer has left it. The local position is mapped again because it has to fit
    // the new receiver.
    if (m_run.pressTarget && drags && !event.IsRecordedPopup()) {
        target.receiver = m_run.pressTarget;
        target.localPos = target.receiver->mapFromGlobal(target.globalPos);
    }

    const QPointer<QWidget> view = replay::ResolveVTKReplayWidget(target);
    // For pointer input to a 3-D view no cursor position is remembered, though WarpReplayCursor
    // still moves the cursor.
    m_run.cursorWarpSuppressed = (event.hasVTKContext || view) && event.IsPointerInput();
    if (m_run.cursorWarpSuppressed) m_run.cursorPos.reset();
    if (replay::ShouldSkipDuplicateReplayMouseInput(event, target, Here(), m_run.mouseInput)) return true;
    std::optional<RecorderCameraSetting> camera;
    if (view) {
        PublishRenderWindow(view);
        if (event.IsPointerInput()) camera = ResolvePostEventReplayCamera(event);
    }

    const bool now = ShouldSendReplayQtEventSynchronously(event, target);
    const bool waits = replay::ShouldWaitForReplayRenderFence(event, target, Here());
    // Taken before delivery, so that the wait further down starts from the state before this
    // input.
    const replay::ReplayRenderFenceState fence = replay::CaptureReplayRenderFenceState();
    GiveFocus(event, target);
    if (event.type == MouseRelease && EndWithoutRelease(event, target)) return true;
    Deliver(event, target, now);
    // The event is out already, so this counts as success, but the wait and the camera belong to a
    // step that is over.
    if (step != m_step) return true;
    if (waits) replay::WaitForReplayRenderFence(event, Here(), fence);
    if (camera && view) QueuePostEventReplayCamera(*camera, view);
    return true;
}

/// A dialog that stands since the press keeps the release from its widget, as it does from a user's.
bool QEventLogger::HasPressOpenedDialog() const {
    const QWidget* const modal = QApplication::activeModalWidget();
    // With dialog A modal at the press, A still being modal gives false, while a dialog B that the
    // press opened gives true.
    return m_run.pressTarget && modal && modal != m_run.modalAtPress && modal != m_run.pressTarget->window();
}

/// These widgets have already done on the press what a release would do again.
bool QEventLogger::EndWithoutRelease(const GUIEvent& event, const ReplayTarget& target) {
    const bool left = MouseButtonFromDescription(event.desc) == Qt::LeftButton;
    const bool isSwitch = dynamic_cast<TSwitcher*>(target.widget) || dynamic_cast<TSwitcher*>(target.receiver);
    if (!(left && isSwitch) && !replay::ShouldSkipComboOpeningRelease(event, target, Here())) return false;
    // The widget gets no release, but the cursor goes to its place and the press ends, so that
    // later moves are no longer tied to the pressed widget.
    WarpReplayCursor(target.globalPos);
    m_run.pressTarget.clear();
    return true;
}

void QEventLogger::Deliver(const GUIEvent& event, const ReplayTarget& target, bool now) {
    if (event.IsPointerInput()) WarpReplayCursor(target.globalPos);
    if (event.IsPointerInput() && !m_run.pressTarget) {
        const QPointer<QWidget> receiver = target.receiver;
        replay::MoveHover(target.receiver, target.globalPos);
        // Hover handling may destroy the receiver, and then there is nothing left to deliver to.
        if (!receiver) return;
    }
    if (event.type == MousePress) {
        // Stored before sending, since a handler may run a dialog's own event loop and sendEvent
        // then returns only when that dialog has closed. HasPressOpenedDialog needs both values
        // while it is open.
        m_run.pressTarget = target.receiver;
        m_run.modalAtPress = QApplication::activeModalWidget();
    }
    if (event.type == MouseRelease) m_run.pressTarget.clear();
    m_application->setProperty("eventLoggerReplayEventIndex", qint64(m_index));
    m_delivered = true;

    auto* const button = qobject_cast<QAbstractButton*>(target.widget);
    if (event.type == MouseRelease && button && replay::IsModal(target.topLevel) &&
        MouseButtonFromDescription(event.desc) == Qt::LeftButton) {
        // The click may close the window, so it waits for the event loop.
        button->setDown(false);
        QMetaObject::invokeMethod(button, "click", Qt::QueuedConnection);
        return;
    }
    if (event.type == KeyPress &&
        qt_sendShortcutOverrideEvent(target.receiver, 0, event.keyOrDelta, ModifiersFromDescription(event.desc),
                                     event.desc1, event.x > 0))
        return;  // it was a shortcut
    std::unique_ptr<QEvent> made = MakeEvent(event, target);
    if (!made) return;
    // sendEvent leaves the event with its caller, so `made` deletes it; postEvent takes ownership,
    // hence release().
    if (now)
        QCoreApplication::sendEvent(target.receiver, made.get());
    else
        QCoreApplication::postEvent(target.receiver, made.release());
}

// Outside 3-D views, presses, releases, keys and wheel turns are normally sent directly. When the
// recording goes on in another modal window or a popup, the event is posted: a handler that runs a
// dialog would hold sendEvent until the dialog closes, and the events meant for it come after this
// one.
bool QEventLogger::ShouldSendReplayQtEventSynchronously(const GUIEvent& event, const ReplayTarget& target) const {
    if (event.hasVTKContext || replay::ResolveVTKReplayWidget(target)) return false;
    if (Here().IsOtherModalNext(event) || Here().IsPopupNext()) return false;
    return event.type != MouseMove;
}

/// The camera before the next input to the same view is also the one after this.
std::optional<RecorderCameraSetting> QEventLogger::ResolvePostEventReplayCamera(const GUIEvent& event) const {
    if (event.camera && event.postEventCamera) return event.camera;
    const GUIEvent* const next = Here().Next();
    const bool sameView = next && next->hasVTKContext && next->IsPointerInput() && next->topLevel == event.topLevel &&
                          next->target == event.target;
    // A camera marked postEventCamera was taken after the next event and already contains its
    // effect, so it can't stand for the pose before it.
    return sameView && !next->postEventCamera ? next->camera : std::nullopt;
}

void QEventLogger::QueuePostEventReplayCamera(const RecorderCameraSetting& camera, QWidget* view) {
    // Input to a 3-D view is posted, so the camera has to go through the event loop as well; set
    // at once, it would come before the view had handled the event. The view may be destroyed
    // meanwhile, which leaves the pointer null.
    QTimer::singleShot(0, this, [this, camera, view = QPointer<QWidget>(view)] {
        auto* const shown = dynamic_cast<IxReplayView*>(view.data());
        if (!shown) return;
        if (!view->isVisible()) {
            replay::Log(QString("QEventLogger replay camera skip hidden widget idx=%1 widget=").arg(m_index) +
                        replay::WidgetToString(view));
            return;
        }
        PublishRenderWindow(view);
        shown->SetReplayCamera(camera);
        view->update();
    });
}
