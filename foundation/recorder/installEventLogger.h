#pragma once

#include <QStringList>

class QApplication;
class QEventLogger;
class QWidget;

/// True once the application has its recorder.
bool isEventLoggerInstalled(QApplication* app);
/// Takes the recorder. An application keeps its first one; a second is deleted.
void installEventLogger(QApplication* app, QEventLogger* logger);

/// What the command line says of programs that drive this one.
struct AutomationOptions {
    bool isOn = false;  ///< there is a "--port NUMBER"
    QString screen;     ///< "--automation-screen NAME"
};
/// For `main`, before the first window: installs the recorder, with a local port when one is asked for.
AutomationOptions startEventLogger(QApplication* app, const QStringList& arguments);
/// Shows the window on the screen that automation asked for, else on the primary one.
void applyAutomationScreen(QWidget* widget, const QString& screenName, bool automationMode);
