// What VexelOpen does for the computer it runs on.

#include <QScreen>
#include <filesystem>

#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/settings/BrowserSettings.h"
#include "VexelOpen/browser/settings/DatabaseTasks.h"
#include "VexelOpen/browser/window/VexelOpen.h"
#include "foundation/log/tLog.h"
#include "foundation/paths/Paths.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"
#include "foundation/widgets/xError.h"

// Watches the free disk space, offers to fit the appearance to the screen, restarts the program,
// and opens the settings and the backup. Space is counted in units of 2^30 bytes, so 53687091200
// bytes give 50, and -1 stands for a folder that can't be read. Wishes to restart, from the
// resolution question or the settings, go through AskToRestart to RestartApplication, which closes
// the window with m_restarts set.
double VexelOpen::getFreeDiskSpaceInGB(const QString& dir) {
    std::error_code error;
    const auto space = std::filesystem::space(dir.toStdString(), error);
    if (!error) return static_cast<double>(space.available) / (1 << 30);
    tLog->writeStringToLog("Error accessing storage: " + dir);
    return -1;
}

void VexelOpen::checkFreeDiskSpaceInGB(double warnThreshold) {
    // Scripts that drive the program aren't there to answer, and their computers are often small.
    if (qEnvironmentVariableIsSet("QUVERO_IGNORE_DISK_SPACE")) return;
    const double system = getFreeDiskSpaceInGB(HOMEDIR), database = getFreeDiskSpaceInGB(HOMEDIR_DB);
    // warnThreshold applies to the system folder alone. With a threshold of 50, 60 GB there and 8
    // GB for the database, only the database warning appears.
    constexpr double leastForDatabase = 10;
    const auto warn = [](const QString& text, const QString& title) {
        tLog->writeStringToLog(text);
        xError::ShowError(text, title);
    };
    const auto low = [](const QString& folder, double space) {
        return QString("Low disk space warning for folder %1, available space: %2 GB")
            .arg(folder)
            .arg(space, 0, 'f', 1);
    };
    // One warning at most is shown, the first that fits. Errors come first because -1 would also
    // pass for little space.
    if (system < 0)
        warn("Error accessing folder " + HOMEDIR, tr("System folder access"));
    else if (database < 0)
        warn("Error accessing folder " + HOMEDIR_DB, tr("Database folder access"));
    else if (system < warnThreshold)
        warn(low(HOMEDIR, system), tr("Low disk space for System"));
    else if (database < leastForDatabase)
        warn(low(HOMEDIR_DB, database), tr("Low disk space for Database"));
}

bool VexelOpen::RestartApplication() {
    // Set before close(), so that what runs during closing can already see it. If the window
    // refuses to close, it falls back to false and a later ordinary exit isn't taken for a
    // restart.
    m_restarts = true;
    return m_restarts = close();
}

void VexelOpen::askForAdjustment() {
    // A missing setting counts as already asked, so the question comes only where 0 has been
    // stored.
    if (ReadIntegerSetting("MainSettings", "AskedForResolutionAdjust", 1) != 0) return;
    // Leaves the setting at 0, so the question can still come on another screen.
    if (screen()->geometry().size() == QSize(1920, 1080)) return;
    const bool adjusts =
        xError::ShowError(tr("Screen resolution is not HD. Do you want the program to adjust its appearance to fit "
                             "your resolution? This can be changed later in settings."),
                          tr("Warning"), true, this, true) == 0;
    WriteIntegerSetting("MainSettings", "AdjustForResolution", adjusts);
    WriteIntegerSetting("MainSettings", "AskedForResolutionAdjust", 1);
    // Written out before the restart is offered, as the next start has to find both values.
    SyncSettings();
    if (adjusts)
        AskToRestart(tr("Restart is required for this to take effect! Exit the program?"), tr("Changed appearance!"));
}

void VexelOpen::AskToRestart(const QString& question, const QString& title) {
    if (xError::ShowError(question, title, true, this, true) == 0 && !RestartApplication())
        xError::ShowError(tr("Could not restart the program. Please restart manually."), tr("Restart failed"), false,
                          this);
}

void VexelOpen::showSettings() {
    BrowserSettings dialog(m_database, this);
    connect(&dialog, &BrowserSettings::databaseChanged, m_list, &PatientList::reloadStudies);
    connect(&dialog, &BrowserSettings::restartWanted, this, &VexelOpen::AskToRestart, Qt::QueuedConnection);
    // Capturing the dialog by reference is sound because it is also the sender: no signal can come
    // after it is gone.
    connect(&dialog, &BrowserSettings::libraryWanted, this,
            [&] { Succeeded(m_loader.showLibrary(), tr("STL Library"), &dialog); });
    // Needs a name to live until the method returns; an unnamed result would be destroyed before
    // exec().
    const auto dimmed = xBackgroundOverlay::ShowScoped(this, 0.5);
    dialog.exec();
    m_list->updateStudiesGui();
}

void VexelOpen::checkAndPerformDBBackup() {
    DatabaseTasks::backupWhenDue(m_database, this);
}
