/*
 * Gives the application its event logger and prepares it for being driven from outside.
 * startEventLogger reads the command line and installs the logger, with a port only if one was
 * given; applyAutomationScreen can then use the returned options to place a window. The mark of
 * being installed is a property of the application object, so it lasts just as long.
 */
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

// Don't use the pointer afterwards without checking isEventLoggerInstalled beforehand: a logger
// that isn't installed is deleted here, also when `app` is null.
void installEventLogger(QApplication* app, QEventLogger* logger) {
    if (!app || !logger || isEventLoggerInstalled(app)) {
        delete logger;
        return;
    }
    app->installEventFilter(logger);
    app->setProperty(kInstalled, true);
}

AutomationOptions startEventLogger(QApplication* app, const QStringList& arguments) {
    QCommandLineParser parser;
    // Makes "-port 5000" mean the same as "--port 5000"; by default Qt would read single letters.
    parser.setSingleDashWordOptionMode(QCommandLineParser::ParseAsLongOptions);
    parser.addOptions({{"port", "Port to listen", "serverport"},
                       {"automation-screen", "Target screen name for automation mode", "screen"}});
    // Unlike process(), parse() doesn't end the program at an unknown option.
    parser.parse(arguments);  // the other options are the program's own
    const QString port = parser.value("port");
    if (port.isEmpty()) {
        installEventLogger(app, new QEventLogger(app, app));
        return {};
    }
    app->setProperty("eventLoggerAutomationMode", true);
    QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);  // nobody could answer them
    app->setCursorFlashTime(0);                                   // pictures of the same state are the same
    bool isNumber = false;
    const int number = port.toInt(&isNumber);
    // Text that isn't a number is passed on as -1, and automation mode stays on.
    installEventLogger(app, new QEventLogger(app, isNumber ? number : -1, app));
    return {true, parser.value("automation-screen")};
}

void applyAutomationScreen(QWidget* widget, const QString& screenName, bool automationMode) {
    if (!widget || !automationMode) return;
    QScreen* screen = replay::FindScreenByName(screenName);
    if (!screen) screen = QGuiApplication::primaryScreen();
    if (!screen) return;
    qApp->setProperty("automationScreenRequested", screenName);
    // Differs from the requested name when the primary screen had to stand in.
    qApp->setProperty("automationScreenResolved", screen->name());
    replay::PlaceOnScreen(widget->window(), screen);
}
