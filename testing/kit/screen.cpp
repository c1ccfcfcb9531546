#include "testing/kit/screen.h"

#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QElapsedTimer>
#include <QImage>
#include <QPixmap>
#include <QPointer>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <QWheelEvent>
#include <QWidget>
#include <QWindow>

namespace kit {

void Show(QWidget& widget, QSize size) {
    widget.resize(size);
    widget.show();
    widget.raise();
    widget.activateWindow();
    (void)QTest::qWaitForWindowExposed(&widget);
    Settle();
}

void Settle(int most) {
    QElapsedTimer clock;
    clock.start();
    for (int quiet = 0; quiet < 3 && clock.elapsed() < most;) {
        const qint64 before = clock.nsecsElapsed();
        QApplication::sendPostedEvents();
        QApplication::processEvents(QEventLoop::AllEvents, 50);
        QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
        quiet = clock.nsecsElapsed() - before < 2'000'000 ? quiet + 1 : 0;
        QTest::qSleep(5);
    }
}

QImage Grab(QWidget& widget) {
    Settle();
    QWidget* const window = widget.window();
    QScreen* const screen = window->windowHandle() ? window->windowHandle()->screen() : QApplication::primaryScreen();
    const QPoint corner = widget.mapToGlobal(QPoint(0, 0)) - screen->geometry().topLeft();
    return screen->grabWindow(0, corner.x(), corner.y(), widget.width(), widget.height()).toImage();
}

QString Save(QWidget& widget, const QString& name) {
    QDir().mkpath(QUVERO_SCREENS);
    const QString path = QDir(QUVERO_SCREENS).filePath(name + ".png");
    return Grab(widget).save(path) ? path : QString();
}

void Click(QWidget& widget, QPoint at, Qt::MouseButton button, Qt::KeyboardModifiers keys) {
    QTest::mouseClick(&widget, button, keys, at);
    Settle();
}

void Drag(QWidget& widget, QPoint from, QPoint to, Qt::MouseButton button, Qt::KeyboardModifiers keys, int steps) {
    const auto send = [&](QEvent::Type type, QPoint at, Qt::MouseButton changed, Qt::MouseButtons held) {
        QMouseEvent event(type, at, widget.mapToGlobal(at), changed, held, keys);
        QApplication::sendEvent(&widget, &event);
        QApplication::processEvents();
    };
    send(QEvent::MouseMove, from, Qt::NoButton, Qt::NoButton);
    send(QEvent::MouseButtonPress, from, button, button);
    for (int i = 1; i <= steps; ++i) send(QEvent::MouseMove, from + (to - from) * i / steps, Qt::NoButton, button);
    send(QEvent::MouseButtonRelease, to, button, Qt::NoButton);
    Settle();
}

void Wheel(QWidget& widget, QPoint at, int notches, Qt::KeyboardModifiers keys) {
    const int step = notches < 0 ? -1 : 1;
    for (int i = 0; i != notches; i += step) {
        QWheelEvent event(at, widget.mapToGlobal(at), QPoint(), QPoint(0, 120 * step), Qt::NoButton, keys,
                          Qt::NoScrollPhase, false);
        QApplication::sendEvent(&widget, &event);
    }
    Settle();
}

void WhenOpen(const char* dialog, const std::function<void(QDialog&)>& act) {
    auto* const timer = new QTimer(qApp);
    timer->setObjectName("WhenOpen");
    QObject::connect(timer, &QTimer::timeout, [=] {
        const QPointer<QDialog> open = qobject_cast<QDialog*>(QApplication::activeModalWidget());
        if (!open || (*dialog && open->objectName() != dialog && !open->inherits(dialog))) return;
        timer->stop();
        timer->deleteLater();
        Settle();
        if (open) act(*open);
    });
    timer->start(20);
}

void ForgetDialogs() {
    qDeleteAll(qApp->findChildren<QTimer*>("WhenOpen", Qt::FindDirectChildrenOnly));
}

}  // namespace kit
