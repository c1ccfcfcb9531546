/*
 * Keeps on disk what a report about a crash or an error needs, in crash-db below the user's
 * folder. initializeCrashHandler() moves the files of an earlier crash aside, starts fresh ones
 * and installs the signal handling; breadcrumbs and events are ignored before that. Tags, project
 * and structures are collected in one shared context, from which GatherEvidence() adds exports and
 * pictures after a crash. The next run finds the result through lastCrash(), while sendEvent()
 * writes reports without a crash.
 */
#include "foundation/reports/CrashHandler.h"

#include <fcntl.h>
#include <signal.h>
#include <unistd.h>

#include <QSettings>
#include <QUuid>
#include <map>
#include <mutex>

#include "foundation/files/WriteFile.h"
#include "foundation/reports/crashSignals.h"
#include "foundation/reports/privacy.h"
#include "foundation/reports/projectFiles.h"
#include "platform/folders.h"

namespace {

constexpr int kMostReports = 20;

struct IntermediateStructure {
    StructureType type;
    std::string name;
};

struct CrashContext {
    std::mutex mutex;  ///< for the structures and what stands in the head of reports
    bool isSetUp = false;
    QString userDir;
    QString server;
    std::map<QString, QString> head;
    std::map<void*, IntermediateStructure> intermediates;
    QString currentProjectLocation;
    ViewerCADState currentProjectState = NoProject;
    std::function<QString(QString, void*, StructureType)> exportIntermediateHandler;
    QWidget* screenshotTarget = nullptr;
    CrashHandler::Pictures pictures;
};

CrashContext& context() {
    static CrashContext context;
    return context;
}

QString CrashDb(const QString& name = {}) {
    return context().userDir + "/crash-db/" + name;
}

bool WriteText(const QString& path, const QString& text) {
    return WriteFile(path, text.toUtf8()).has_value();
}

QString NewId() {
    return QUuid::createUuid().toString(QUuid::WithoutBraces);
}

void WriteProjectFiles(const QStringList& files) {
    WriteText(CrashDb("__xvexel_files"), files.join(';'));
}

// Reads the shared map, so the caller must already hold the mutex.
QString Head() {
    QString text;
    for (const auto& [name, value] : context().head) text += name + ": " + value + '\n';
    return text;
}

void SetHead(const QString& name, const QString& value) {
    const std::lock_guard lock(context().mutex);
    context().head[name] = value;
    // The finished text is handed over at each change, so that the head need not be put together
    // during a crash.
    crashSignals::SetHead(Head().toStdString());
}

/// Runs in a copy of the crashed process.
void GatherEvidence() {
    CrashContext& state = context();
    // A mutex held at the moment of the crash may have nobody left in the copy to release it, so
    // waiting could last forever. Without the lock the structures count as none.
    std::unique_lock lock(state.mutex, std::try_to_lock);
    const auto structures = lock ? state.intermediates : std::map<void*, IntermediateStructure>();
    // Exporting works on the copied map, so a handler that registers or removes structures can't
    // block on the mutex.
    if (lock) lock.unlock();
    // With no structures the list written by setCurrentProjectState() stays as it is.
    if (!structures.empty()) {
        const QString folder = state.userDir + "/tmp/intermediate";
        QDir().mkpath(folder);
        QStringList files;
        std::map<std::string, int> numbers;
        for (const auto& [address, structure] : structures) {
            if (!state.exportIntermediateHandler) break;
            const QString name = QString::fromStdString(structure.name).replace('/', '_');
            // Two structures named part become part_0 and part_1; a slash was replaced above so
            // that it does not act as a folder.
            const QString path = QString("%1/%2_%3").arg(folder, name).arg(numbers[structure.name]++);
            const QString written = state.exportIntermediateHandler(path, address, structure.type);
            if (!written.isEmpty()) files << written;
        }
        files << CrashHandler::getProjectFiles();
        if (state.pictures.all) files << state.pictures.all(state.userDir + "/tmp");
        WriteProjectFiles(files);
    }
    CrashHandler::saveMainWindowScreenshot();
}

/// A new run clears these files, so those of a crash move aside first.
void KeepLastCrash() {
    if (!QFile::exists(CrashDb("crash.txt"))) return;
    // QFile::rename() does not overwrite, so the files of the older crash have to go first.
    CrashHandler::forgetLastCrash();
    QDir().mkpath(CrashDb("last"));
    for (const char* name : {"crash.txt", "run_uuid", "active.png", "__xvexel_files"})
        QFile::rename(CrashDb(name), CrashDb("last/") + name);
}

QString ReadText(const QString& path) {
    QFile file(path);
    return file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
}

}  // namespace

namespace CrashHandler {

QScopeGuard<std::function<void()>> initializeCrashHandler(const QString& application, const QString& server,
                                                          const QString& environment, const QString& version,
                                                          const QString& userDir,
                                                          const std::vector<QString>& attachments, HandlerScope scope) {
    CrashContext& state = context();
    // Set before the folders are made because CrashDb() builds its paths from it.
    state.userDir = userDir;
    state.server = scope == HandlerScope::Application ? server : QString();
    platform::MakePrivateFolder(CrashDb());
    platform::MakePrivateFolder(CrashDb("reports"));
    // Has to come before the next steps, which delete or overwrite the project list, the
    // screenshot and the run's id.
    KeepLastCrash();
    clearCurrentProject();
    clearMainWindowScreenshot();

    const QString run = NewId();
    WriteText(CrashDb("run_uuid"), run);
    QStringList names;
    for (const QString& path : attachments) names << QFileInfo(path).fileName();
    SetHead("Release", application + '@' + version);
    SetHead("Environment", environment);
    SetHead("Files to ask for", names.join(", "));
    setTag("qv.run_uuid", run);
    crashSignals::Install(QFile::encodeName(CrashDb("crash.txt")).toStdString(), &GatherEvidence);
    state.isSetUp = true;
    // The caller keeps the guard for as long as crashes are to be caught; its end uninstalls the
    // handling.
    return QScopeGuard<std::function<void()>>(&crashSignals::Uninstall);
}

void setTag(const QString& key, const QString& value) {
    SetHead(key, value);
}

void setUser(const QString& userName) {
    SetHead("username", userName);
}

void breadcrumb(const QString& message, const QString& type) {
    if (!context().isSetUp) return;
    const QString time = QDateTime::currentDateTimeUtc().toString("hh:mm:ss ");
    crashSignals::AddLine((time + type + ": " + WithoutPrivateParts(message)).toStdString());
}

void catchException(const QString& text) {
    sendEvent("default", text);
}

// Writes the report to a file named after the returned id; nothing goes over the network here.
std::optional<QString> sendEvent(const QString& logger, const QString& message) {
    if (!context().isSetUp) return std::nullopt;
    const QString id = NewId();
    QString text = "Event: " + logger + "\nMessage: " + WithoutPrivateParts(message) + '\n' +
                   "user_issue_tracking_id: " + id + '\n';
    {
        const std::lock_guard lock(context().mutex);
        text += Head();
    }
    text += "\nBefore it:\n";
    crashSignals::WriteLines(
        [&](std::string_view line) { text += QString::fromUtf8(line.data(), static_cast<int>(line.size())) + '\n'; });
    WriteText(reportPath(id), text);
    const QFileInfoList reports = QDir(CrashDb("reports")).entryInfoList(QDir::Files, QDir::Time);
    // The list has the newest first, so of 23 reports the last three are removed, and with 20 or
    // fewer mid() is empty.
    for (const QFileInfo& old : reports.mid(kMostReports)) QFile::remove(old.filePath());
    return id;
}

void addIntermediateStructure(void* address, StructureType type, std::string name) {
    if (name.empty()) name = QUuid::createUuid().toString().toStdString();
    const std::lock_guard lock(context().mutex);
    // An address that is already registered keeps its first type and name. The structure is not
    // owned, so it has to be unregistered before it goes away.
    context().intermediates.try_emplace(address, IntermediateStructure{type, std::move(name)});
}

void removeIntermediateStructure(void* address) {
    const std::lock_guard lock(context().mutex);
    context().intermediates.erase(address);
}

// The handler gets a path without an extension and returns the path that it wrote, or an empty
// string to leave the structure out.
void setExportIntermediateHandler(std::function<QString(QString, void*, StructureType)> handler) {
    context().exportIntermediateHandler = std::move(handler);
}

void setCurrentProject(const QString& location, ViewerCADState state) {
    context().currentProjectLocation = location;
    setCurrentProjectState(state);
}

void setCurrentProjectState(ViewerCADState state) {
    // Clearing also drops the location, so the list below is made from an empty one.
    if (state == NoProject) clearCurrentProject();
    context().currentProjectState = state;
    WriteProjectFiles(getProjectFiles());
}

void setCurrentProjectLocation(const QString& location) {
    // While the state is NoProject the location is cleared again, so another state has to be set
    // before.
    setCurrentProject(location, context().currentProjectState);
}

void clearCurrentProject() {
    context().currentProjectLocation.clear();
    context().currentProjectState = NoProject;
    QFile::remove(CrashDb("__xvexel_files"));
}

QStringList getProjectFiles() {
    return getProjectFileList(context().currentProjectLocation, context().currentProjectState);
}

void setPictures(Pictures pictures) {
    context().pictures = std::move(pictures);
}

void saveMainWindowScreenshot() {
    if (context().pictures.one) context().pictures.one(context().screenshotTarget, screenshotPath());
}

void clearMainWindowScreenshot() {
    QFile::remove(screenshotPath());
}

void setScreenshotTarget(QWidget* widget) {
    context().screenshotTarget = widget;
}

void setUserDir(const QString& folder) {
    // Affects paths built from now on; the crash file named at installation stays where it was.
    context().userDir = folder;
}

void dumpStacktraceToFile(const QString& path) {
    // Mode 0600 gives access to the owner alone, and O_CLOEXEC keeps the descriptor out of
    // programs started meanwhile.
    const int file = open(QFile::encodeName(path).constData(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600);
    if (file < 0) return;
    crashSignals::WriteStack(file);
    close(file);
}

void crashIfDebug() {
    const QSettings settings(context().userDir + "/options.ini", QSettings::IniFormat);
    // Depends on an option in the user's file, not on the kind of build; a missing option reads as
    // 0 and does nothing.
    if (settings.value("MainSettings/CrazyDebug", 0).toInt() != 0) raise(SIGSEGV);
}

QString serverAddress() {
    return context().server;
}

void setServerAddress(const QString& server) {
    context().server = server;
}

QString screenshotPath() {
    return CrashDb("active.png");
}

QString reportPath(const QString& id) {
    return CrashDb("reports/" + id + ".txt");
}

std::optional<LastCrash> lastCrash() {
    const QString folder = CrashDb("last/");
    // The presence of crash.txt decides whether there was a crash; of the other files, text that
    // can't be read comes back empty.
    if (!QFile::exists(folder + "crash.txt")) return std::nullopt;
    return LastCrash{ReadText(folder + "run_uuid"), folder + "crash.txt", folder + "active.png",
                     ReadText(folder + "__xvexel_files").split(';', Qt::SkipEmptyParts)};
}

void forgetLastCrash() {
    QDir(CrashDb("last")).removeRecursively();
}

void forgetEvidence() {
    // With an empty folder name the next line would delete /tmp of the system.
    if (context().userDir.isEmpty()) return;
    QDir(context().userDir + "/tmp").removeRecursively();
    // The text of the crash stays, so lastCrash() still reports it.
    QFile::remove(CrashDb("last/active.png"));
}

}  // namespace CrashHandler
