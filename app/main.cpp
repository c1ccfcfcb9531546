/*
 * Runs the browser from the first lock to the exit code. It makes sure that it is alone with the
 * user's folder, or else hands its arguments to the running program and ends. Then come settings,
 * crash handling, logs and the patient lists, in this order, and last the window with its event
 * loop. Failures of the settings and lists are kept and shown once the loop runs. The locals of
 * main refer to each other and are destroyed in reverse, so the order of their declarations
 * matters.
 */
#include <QApplication>
#include <QMessageBox>
#include <QProcess>

#include "VexelOpen/browser/migration/UserDataMigration.h"
#include "VexelOpen/browser/settings/DatabaseTasks.h"
#include "VexelOpen/browser/settings/Languages.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "VexelOpen/study/TDatabase.h"
#include "app/CommandLine.h"
#include "app/Errands.h"
#include "app/FirstInstance.h"
#include "app/PlannerLibrary.h"
#include "app/StartFolders.h"
#include "app/StartLogs.h"
#include "cloud/Client.h"
#include "foundation/build/BuildInfo.h"
#include "foundation/log/xLogger.h"
#include "foundation/paths/Paths.h"
#include "foundation/paths/edition.h"
#include "foundation/paths/folders.h"
#include "foundation/paths/server.h"
#include "foundation/recorder/installEventLogger.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/dialogs/reportIssue.h"
#include "foundation/settings/Settings.h"
#include "foundation/settings/adjustment.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Look.h"
#include "foundation/widgets/xError.h"
#include "foundation/widgets/xProgressBarImpl.h"
#include "platform/FolderLock.h"
#include "platform/deepLinks.h"
#include "platform/folders.h"
#include "platform/graphics.h"

namespace {

/// Crashes are kept on this computer; a report leaves it only when the user agrees to that one.
auto HandleCrashes(const QString& home) {
    std::vector<QString> attachments;
    for (const char* file : {"options.ini", "VexelOpen.ini", "log.txt", "logOpen.txt", "logCAD.txt"})
        attachments.push_back(home + file);
    // A build without a tag calls itself "undefined" and reports as development.
    const QString version = QString::fromStdString(BuildInfo::getTag());
    auto guard = CrashHandler::initializeCrashHandler("Quvero", ReadStringSetting("Reports", "Server", {}),
                                                      version == "undefined" ? "development" : "production", version,
                                                      home, attachments, CrashHandler::HandlerScope::Application);
    InstallCrashPictures();
    const std::pair<const char*, std::string> tags[] = {{"qv.git.commit", BuildInfo::getCommitId()},
                                                        {"qv.git.branch", BuildInfo::getBranch()},
                                                        {"qv.build_info.version", BuildInfo::getVersion()},
                                                        {"qv.build_info.fullVersion", BuildInfo::getFullVersion()},
                                                        {"qv.build_id", BuildInfo::getBuildId()}};
    CrashHandler::setTag("qv.vendorId", getVendorId());
    for (const auto& [key, value] : tags) CrashHandler::setTag(key, QString::fromStdString(value));
    // The caller has to keep the guard for as long as crashes are to be handled.
    return guard;
}

/// The last import ended with the program: the lists from before it are still there.
void OfferRestore(TDatabase& database) {
    if (ReadIntegerSetting("Custom", "ImportFinished", 1) != 0) return;
    // Reset before asking, so the question comes once for each broken import, whatever the answer
    // and even if restoring fails.
    WriteIntegerSetting("Custom", "ImportFinished", 1);
    const QString question = QObject::tr("Crash detected after import, do you want to restore previous database?");
    // Zero is the answer that agrees to the restore.
    if (xError::ShowError(question, QObject::tr("Crash detected"), true, true) != 0) return;
    const Status restored = database.restoreDBFiles(HOMEDIR_DB);
    xError::ShowError(
        restored ? QObject::tr("Previous database restored") : QString::fromStdString(restored.error().text),
        QObject::tr("DB Restore"));
}

/// Starts the program again once this one has let go of everything.
struct Restart {
    ~Restart() {
        if (!isWanted) return;
        // The first argument is the program itself, which startDetached gets separately.
        QStringList arguments = QCoreApplication::arguments().mid(1);
        // A link's token signs in once.
        arguments.erase(std::remove_if(arguments.begin(), arguments.end(), platform::IsDeepLink), arguments.end());
        if (!QProcess::startDetached(QCoreApplication::applicationFilePath(), arguments,
                                     QCoreApplication::applicationDirPath()))
            QMessageBox::critical(nullptr, QObject::tr("Restart failed"),
                                  QObject::tr("Could not restart the program. Please restart manually."));
    }
    bool isWanted = false;
};

/// Whether no other program works with these settings. They may lie on a disk that several computers share.
bool IsOnly(platform::FolderLock& lock) {
    using State = platform::FolderLock::State;
    // Only a lock left behind needs the question. One that is taken means no at once, and the
    // remaining states mean yes.
    if (lock.state() != State::Left) return lock.state() != State::Taken;
    const QString question = QObject::tr(
        "The program was started on the computer \"%1\" and not closed there.\nIs it still running on that "
        "computer?");
    // The user's No is not enough: the lock must also be won, and Seize is not tried after any
    // other answer.
    return QMessageBox::question(nullptr, QObject::tr("Multiple instances"), question.arg(lock.Holder())) ==
               QMessageBox::No &&
           lock.Seize();
}

void ShowFailure(const Status& status, QWidget* parent) {
    if (!status) xError::ShowError(QString::fromStdString(status.error().text), {}, false, parent);
}

}  // namespace

int main(int argc, char** argv) {
    // Qt reads this attribute when the application object is made, so it has to be set before.
    QCoreApplication::setAttribute(Qt::AA_EnableHighDpiScaling);
    platform::PrepareGraphics();
    QApplication application(argc, argv);
    // Otherwise closing a message box while no other window is open could end the program. The
    // loop now runs until something calls quit or exit.
    application.setQuitOnLastWindowClosed(false);

    // Declared after the application and before the lock. So its destructor runs when the lock is
    // already released, which lets the new process take it, while the application still exists for
    // the arguments and the message box.
    Restart restart;
    const QString home = getUserTempDir();
    platform::MakePrivateFolder(home);
    platform::FolderLock instance(home + "quvero.lock");
    if (!IsOnly(instance)) {
        const QStringList arguments = QCoreApplication::arguments();
        // Handing over arguments counts as success. A bare second start returns -1, which a Unix
        // caller sees as 255.
        if (FirstInstance::Activate(home, arguments)) return arguments.size() > 1 ? 0 : -1;
        QMessageBox::critical(nullptr, QObject::tr("Multiple instances"),
                              QObject::tr("Another instance of this program is running. Exiting."));
        return -1;
    }
    // Comes after the check above, as a running program may still need its temporary files.
    platform::RemoveLeftTemporaryFiles();

    Context context;
    logging::xLogger::InitializeQtLogger();
    const Status settings = OpenUserData(context, home);
    const CommandLine commandLine(QCoreApplication::arguments());
    Languages::Install(commandLine.language);
    const auto crashes = HandleCrashes(home);
    // After a crash the evidence stays, because OfferCrashReport is called further down.
    if (!CrashHandler::lastCrash()) CrashHandler::forgetEvidence();
    const StartLogs logs(home);
    setAdjustment(ReadIntegerSetting("MainSettings", "AdjustForResolution", 1));
    InstallLook(application);
    xProgressBar::InstallWindow();
    const AutomationOptions automation = startEventLogger(&application, QCoreApplication::arguments());

    UserDataMigration::runIfNeeded();
    TDatabase database;
    const bool isDisc = !commandLine.disc.isEmpty();
    // Has to come before the lists are opened, so that the paths already point to the disc.
    if (isDisc) context.paths().setDatabase(commandLine.disc);
    const std::optional<Status> lists =
        isDisc ? database.initDom(HOMEDIR_DB, TDatabase::Access::ReadOnly) : DatabaseTasks::open(database);
    // No value at all ends the program quietly. A failed status goes on, and is shown when the
    // window is there.
    if (!lists) return 0;
    if (!isDisc) OfferRestore(database);
    commandLine.StoreSettings();

    // A disc is only looked at.
    const auto cloud = HasServer() && !isDisc ? std::make_unique<ssc::Client>() : nullptr;
    if (cloud) platform::RegisterDeepLinks(QCoreApplication::applicationFilePath());
    // Outlives the browser, whose callback refers to it.
    PlannerLibrary planner;
    VexelOpen browser(
        database, [&planner] { return planner.Entry(); }, cloud.get());
    Errands errands(browser);
    // Declared after `errands`, which its callback refers to, so it stops taking calls before they
    // are gone.
    const FirstInstance first(home,
                              [&](const QStringList& arguments, const auto& done) { errands.Add(arguments, done); });
    // A code ends the program here, before any event loop of its own has run. Without one, the
    // start goes on to the window as usual.
    if (commandLine.IsOpening())
        if (const std::optional<int> code = commandLine.Open(browser)) return *code;
    planner.LoadBehind(browser);
    browser.show();
    applyAutomationScreen(&browser, automation.screen, automation.isOn);
    // These may ask or tell something, which needs the window's event loop.
    QMetaObject::invokeMethod(
        &browser,
        [&] {
            ShowFailure(settings, &browser);
            ShowFailure(*lists, &browser);
            VexelOpen::checkFreeDiskSpaceInGB();
            browser.askForAdjustment();
            OfferCrashReport(&browser);
            browser.checkProjectAutoSave();
            browser.checkAndPerformDBBackup();
            Errands::Import(commandLine, browser);
        },
        Qt::QueuedConnection);
    const int result = QApplication::exec();
    // The restart code is a message to this function only, so the caller sees 0 in its place.
    restart.isWanted = result == VexelOpen::restartCode;
    return restart.isWanted ? 0 : result;
}
