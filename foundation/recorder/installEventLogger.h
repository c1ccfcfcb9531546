#pragma once

#include <QStringList>

class QApplication;
class QEventLogger;
class QWidget;

/// True once the application has its recorder.
bool isEventLoggerInstalled(QApplication* app);
/// Takes the recorder. An application keeps its first one; a second is deleted.
void installEventLogger(QApplication* app, QEventLogger* logger);

/// For `main`, before the first window: installs a recorder with its local port when the arguments have
/// "--port NUMBER", and remembers "--automation-screen NAME". True when another program drives this one.
bool startAutomation(QApplication* app, const QStringList& arguments);
/// Shows the window on the screen that automation asked for, else on the primary one.
void applyAutomationScreen(QWidget* widget, const QString& screenName, bool automationMode);
