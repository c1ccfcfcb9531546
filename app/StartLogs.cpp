/*
 * Connects the program's logs for as long as a StartLogs object lives. The constructor first
 * passes log messages on to the crash handler, then opens the main log and, unless the settings
 * switch it off, the one for documents. The destructor takes both hooks out again. These hooks
 * belong to the whole process, so two such objects at once would disturb each other.
 */
#include "app/StartLogs.h"

#include <QCoreApplication>

#include "foundation/build/BuildInfo.h"
#include "foundation/log/openLogger.h"
#include "foundation/log/tLog.h"
#include "foundation/paths/edition.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/settings/xIni.h"
#include "foundation/xDom/xDomLogger.h"
#include "platform/deepLinks.h"

namespace {

constexpr char fileName[] = "logOpen.txt";

void LogDocuments(const QString& home) {
    const std::shared_ptr<logging::xLogger> log =
        logging::OpenLogger({"VexelSerialization_logOpen.txt", (home + fileName).toStdString(), false, true, true});
    // The handler holds its own share of the log, which keeps the log open after this function has
    // returned.
    const auto write = [log](const std::string& text, xDomLogger::LogLevel level) {
        switch (level) {
            case xDomLogger::Debug:
                return log->debug(text);
            case xDomLogger::Info:
                return log->info(text);
            case xDomLogger::Warning:
                return log->warn(text);
            case xDomLogger::Error:
                return log->error(text);
        }
    };
    xDomLogger::SetHandler(write, xDomLogger::Debug);
}

}  // namespace

StartLogs::StartLogs(const QString& home) {
    logging::xLogger::SetCrashHandlerSink([](std::string_view message, std::string_view level) {
        const auto text = [](std::string_view part) {
            return QString::fromUtf8(part.data(), static_cast<int>(part.size()));
        };
        // A string_view need not end with a null character, so its length goes along.
        CrashHandler::breadcrumb(text(message), text(level));
    });
    InitLog(fileName);
    if (ReadIntegerSetting("MainSettings", "Logging", 1) != 0) LogDocuments(home);
    const auto text = [](const std::string& part) { return QString::fromStdString(part); };
    // One call with all values fills the places in a single pass, so a percent sign in a branch
    // name is not taken for a place.
    tLog->writeStringToLog(QString("VexelOpen Commit: %1 Tag: %2 Branch: %3 Internal Version: %4 VendorID: %5")
                               .arg(text(BuildInfo::getCommitId()), text(BuildInfo::getTag()),
                                    text(BuildInfo::getBranch()), text(BuildInfo::getFullVersion()), getVendorId()));
    tLog->writeStringToLog("Command line: " + platform::WithoutSecrets(QCoreApplication::arguments()).join(' '));
}

StartLogs::~StartLogs() {
    xDomLogger::ClearHandler();
    logging::xLogger::SetCrashHandlerSink([](auto, auto) {});
}
