#pragma once

#include <QScopeGuard>
#include <QString>
#include <QStringList>
#include <functional>
#include <optional>
#include <string>
#include <vector>

class QWidget;

/// What is open: -1 no project, 0 a plan, else the number of the CAD mode.
enum ViewerCADState : int { NoProject = -1, PlanOnly = 0 };

enum class StructureType : int { Points, Mesh, Lines, Image };

/// Keeps what makes a report useful and writes one when the program crashes or something goes wrong.
/// Reports stay in the folder "crash-db" of the user's data; only the dialogs of this folder send one,
/// and only when the user has agreed to that very report.
///
/// All functions are for the GUI thread, except those for breadcrumbs, events and structures.
namespace CrashHandler {

enum class HandlerScope : int { Local, Application };

/// Reports go to `server` when the scope is the application. The files in `attachments` are only named
/// in a report. The guard ends the handling of crashes.
QScopeGuard<std::function<void()>> initializeCrashHandler(const QString& application, const QString& server,
                                                          const QString& environment, const QString& version,
                                                          const QString& userDir,
                                                          const std::vector<QString>& attachments, HandlerScope scope);
inline bool isDebuggerPresent() {
    return false;
}

void setTag(const QString& key, const QString& value);
void setUser(const QString& userName);
void breadcrumb(const QString& message, const QString& type);
void catchException(const QString& text);
/// Writes a report and returns its id; nothing before the set-up.
std::optional<QString> sendEvent(const QString& logger, const QString& message);

/// Geometry that the CAD tools are working on. The first entry of an address stays.
void addIntermediateStructure(void* address, StructureType type, std::string name);
void removeIntermediateStructure(void* address);
/// Writes one structure to a file beginning with the given path and returns the file's path.
void setExportIntermediateHandler(std::function<QString(QString, void*, StructureType)> handler);

/// `location` is the project's path without a suffix.
void setCurrentProject(const QString& location, ViewerCADState state);
void setCurrentProjectState(ViewerCADState state);
void setCurrentProjectLocation(const QString& location);
void clearCurrentProject();
/// Every file that a project of this kind can have, whether or not it exists.
QStringList getProjectFiles();

/// How windows are pictured; installed by the layer that knows widgets.
struct Pictures {
    std::function<void(QWidget* target, const QString& path)> one;
    /// Pictures all windows into a folder and returns the paths.
    std::function<QStringList(const QString& folder)> all;
};
void setPictures(Pictures pictures);
void saveMainWindowScreenshot();
void clearMainWindowScreenshot();
/// Null shows the active window. The owner clears it before the widget ends.
void setScreenshotTarget(QWidget* widget);

void setUserDir(const QString& folder);
void dumpStacktraceToFile(const QString& path);
/// Crashes when the setting "MainSettings" / "CrazyDebug" asks for it.
void crashIfDebug();

/// Where reports go; empty when there is no such place.
QString serverAddress();
void setServerAddress(const QString& server);
QString screenshotPath();
QString reportPath(const QString& id);

/// What the previous run left when it crashed.
struct LastCrash {
    QString id;
    QString report;
    QString screenshot;
    QStringList projectFiles;
};
std::optional<LastCrash> lastCrash();
void forgetLastCrash();
/// Deletes the designs and pictures of patients that a crash has left. The report itself stays.
void forgetEvidence();

}  // namespace CrashHandler
