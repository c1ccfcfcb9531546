/*
 * Chooses the screen for the main window and fills it. A screen named by automation comes first,
 * and without one the recorded screen's name and geometry are compared with the present screens.
 * The window comes from the participants, so nothing happens before one of them has it open.
 */
#include "foundation/recorder/ReplayScreen.h"

#include <QApplication>
#include <QScreen>
#include <QVariant>
#include <QWidget>
#include <QWindow>

#include "foundation/recorder/Participants.h"
#include "foundation/recorder/RecordedEvent.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayParticipant.h"

namespace replay {
namespace {

// The name wins, then an equal geometry, then the largest overlap; null when nothing overlaps. For
// a recorded 1920x1080 at 0,0, a 1280x1024 screen at 0,0 shares 1310720 pixels and a 1920x1080
// screen at 1280,0 shares 691200, so the first is chosen.
QScreen* LikeRecorded(const recording::RecordingMetrics& recorded) {
    if (QScreen* const screen = FindScreenByName(recorded.screenName)) return screen;
    QScreen* best = nullptr;
    int bestArea = 0;
    for (QScreen* const screen : QGuiApplication::screens()) {
        if (screen->geometry() == recorded.screenGeometry) return screen;
        const QSize common = screen->geometry().intersected(recorded.screenGeometry).size();
        const int area = common.isEmpty() ? 0 : common.width() * common.height();
        if (area > bestArea) best = screen, bestArea = area;
    }
    return best;
}

QWidget* MainWindow() {
    for (ReplayParticipant* const participant : Participants())
        if (QWidget* const window = participant->MainWindow()) return window;
    return nullptr;
}

}  // namespace

QScreen* FindScreenByName(const QString& name) {
    if (name.isEmpty()) return nullptr;
    for (QScreen* const screen : QGuiApplication::screens())
        if (screen->name() == name) return screen;
    return nullptr;
}

void PlaceOnScreen(QWidget* window, QScreen* screen) {
    window->winId();  // makes the native window that can be moved
    // The old state is cleared before the move, so that the window isn't still minimized,
    // maximized or full screen on its former screen.
    window->setWindowState(window->windowState() & ~(Qt::WindowMinimized | Qt::WindowMaximized | Qt::WindowFullScreen));
    window->windowHandle()->setScreen(screen);
    window->setWindowState(window->windowState() | Qt::WindowMaximized);
    // Half of what the frame adds in each direction. A frame of 816x639 around 800x600 gives 8 and
    // 19, so a free area of 1920x1040 at 0,0 becomes a geometry of 1904x1002 at 8,19.
    const int sideways = (window->frameGeometry().width() - window->width()) / 2;
    const int upright = (window->frameGeometry().height() - window->height()) / 2;
    window->setGeometry(screen->availableGeometry().adjusted(sideways, upright, -sideways, -upright));
}

void ApplyReplayScreenPlacement(const recording::RecordingMetrics& recorded) {
    QWidget* const window = MainWindow();
    if (!window || !recorded.valid) return;
    const QString requested = qApp->property("automationScreenRequested").toString().trimmed();
    const QString resolved = qApp->property("automationScreenResolved").toString().trimmed();
    const QString wanted = resolved.isEmpty() ? requested : resolved;
    QScreen* screen = nullptr;
    if (wanted.isEmpty())
        screen = LikeRecorded(recorded);
    else if (!(screen = FindScreenByName(wanted)))
        screen = QGuiApplication::primaryScreen();

    const QString text = QString(
                             "QEventLogger replay screenPlacement recordedScreen=%1 automationRequested=%2 "
                             "automationResolved=%3 ")
                             .arg(recorded.screenName, requested, resolved);
    if (!screen) {
        Log(text + "result=not-found");
        return;
    }
    PlaceOnScreen(window, screen);
    window->show();
    // Lets pending window events be handled before the geometry is logged.
    QCoreApplication::processEvents(QEventLoop::AllEvents, 1);
    Log(text + "targetScreen=" + ScreenToString(screen) + " mainClient=" + RectToString(window->geometry()));
}

}  // namespace replay
