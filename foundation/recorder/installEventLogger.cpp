#include "foundation/recorder/installEventLogger.h"

#include <QApplication>
#include <QCommandLineParser>
#include <QScreen>
#include <QVariant>
#include <QWidget>

#include "foundation/recorder/QEventLogger.h"
#include "foundation/recorder/ReplayScreen.h"

namespace {

constexpr char kInstalled[] = "eventLoggerInstalled";

}  // namespace

bool isEventLoggerInstalled(QApplication* app) {
    return app && app->property(kInstalled).toBool();
}

void installEventLogger(QApplication* app, QEventLogger* logger) {
    if (!app || !logger || isEventLoggerInstalled(app)) {
        delete logger;
        return;
    }
    app->installEventFilter(logger);
    app->setProperty(kInstalled, true);
}

bool startAutomation(QApplication* app, const QStringList& arguments) {
    QCommandLineParser parser;
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    parser.addOptions({{"port", "Port to listen", "serverport", "1234"},
                       {"automation-screen", "Target screen name for automation mode", "screen"}});
    parser.parse(arguments);  // the other options are the program's own
    if (!parser.isSet("port") || parser.value("port").isEmpty()) return false;

    app->setProperty("eventLoggerAutomationMode", true);
    app->setProperty("automationScreenRequested", parser.value("automation-screen"));
    app->setCursorFlashTime(0);  // pictures of the same state are the same
    bool isNumber = false;
    const int port = parser.value("port").toInt(&isNumber);
    installEventLogger(app, new QEventLogger(app, isNumber ? port : -1, app));
    return true;
}

void applyAutomationScreen(QWidget* widget, const QString& screenName, bool automationMode) {
    if (!widget || !automationMode) return;
    QScreen* screen = replay::FindScreenByName(screenName);
    if (!screen) screen = QGuiApplication::primaryScreen();
    if (!screen) return;
    qApp->setProperty("automationScreenRequested", screenName);
    qApp->setProperty("automationScreenResolved", screen->name());
    replay::PlaceOnScreen(widget->window(), screen);
}
