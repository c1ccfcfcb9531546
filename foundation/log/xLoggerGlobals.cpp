/*
 * Builds the outputs of loggers from shared sinks and rewires existing loggers when a sink arrives
 * or goes. One set of outputs holds up to three spdlog loggers: one for file, console and crash
 * handler, one for Loki and one for the server. MakeOutputs gives a new logger the sinks known so
 * far, and ChangeAll reaches the loggers that were listed before. The static xLogger functions
 * here take the global mutex themselves, while FileSink, MakeOutputs and ChangeAll take no lock
 * and rely on their caller to hold it.
 */
#include "foundation/log/xLoggerGlobals.h"

#include <spdlog/logger.h>

#include <algorithm>

#include "foundation/log/xLoggerServerSink.h"
#include "foundation/log/xLoggerSinks.h"
#include "foundation/log/xLokiSink.h"

namespace logging {

xLoggerGlobals& xLoggerGlobals::GetInstance() {
    static auto* instance = new xLoggerGlobals;
    return *instance;
}

std::mutex& xLoggerGlobals::GetMutex() {
    // Left undeleted like the instance, so that code that locks during static destruction still
    // finds a live mutex.
    static auto* mutex = new std::mutex;
    return *mutex;
}

std::shared_ptr<xLoggerFileSink> xLoggerGlobals::FileSink(const std::string& path) {
    // Loggers that name the same file share one sink, so the file is truncated once and not again
    // for the second logger. Paths match only when they are spelled alike.
    const auto known = std::find_if(fileSinks.begin(), fileSinks.end(), [&](auto& sink) { return sink.first == path; });
    if (known != fileSinks.end()) return known->second;
    auto sink = std::make_shared<xLoggerFileSink>(path, true);
    sink->set_pattern("[%Y-%m-%d %H:%M:%S.%e] [%l] %v");
    // Remembered only after the constructor has opened the file. If that throws, the list stays as
    // it was and the next call tries again.
    fileSinks.emplace_back(path, sink);
    return sink;
}

xLogger::Outputs xLoggerGlobals::MakeOutputs(const xLoggerParams& params) {
    std::vector<spdlog::sink_ptr> sinks;
    if (params.file) sinks.push_back(FileSink(*params.file));
    if (params.console) {
        if (!consoleSink) consoleSink = std::make_shared<spdlog::sinks::ansicolor_stdout_sink_mt>();
        sinks.push_back(consoleSink);
    }
    // Before SetCrashHandlerSink has run there is no such sink. The logger then starts without it
    // and receives it later through ChangeAll.
    if (params.crashHandler && crashHandlerSink) sinks.push_back(crashHandlerSink);

    xLogger::Outputs outputs;
    outputs.logger = std::make_shared<spdlog::logger>(params.name, sinks.begin(), sinks.end());
    // An spdlog logger starts at level info, which would hold back trace and debug messages.
    outputs.logger->set_level(spdlog::level::trace);
    // Flushing after each message means that the last lines before a crash have already left the
    // stdio buffer.
    outputs.logger->flush_on(spdlog::level::trace);
    // A missing sink leaves the pointer null. InitializeLokiSink and InitializeServerSink look for
    // that null to fill the gap.
    if (params.server && lokiSink) outputs.lokiLogger = std::make_shared<spdlog::logger>(params.name, lokiSink);
    if (params.server && serverSink) outputs.serverLogger = std::make_shared<spdlog::logger>(params.name, serverSink);
    return outputs;
}

void xLoggerGlobals::ChangeAll(const std::function<void(const std::string&, xLogger::Outputs&)>& change) {
    for (xLogger* logger : loggers)
        logger->Change([&](xLogger::Outputs& outputs) { change(logger->m_params.name, outputs); });
}

void xLogger::SetCrashHandlerSink(std::function<void(std::string_view, std::string_view)> callback) {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    auto& globals = xLoggerGlobals::GetInstance();
    auto sink = std::make_shared<xLoggerCustomSink>(
        [callback = std::move(callback)](std::string_view message, spdlog::level::level_enum level) {
            callback(message, util::GetLevelString(level));
        });
    globals.crashHandlerSink = sink;
    globals.ChangeAll([&](const std::string& name, Outputs& outputs) {
        // The sinks of an spdlog logger are a plain vector without a lock. Adding to a clone
        // leaves the vector alone that another thread may be walking, and the clone keeps the
        // level, the flush level and the earlier sinks.
        outputs.logger = outputs.logger->clone(name);
        outputs.logger->sinks().push_back(sink);
    });
}

void xLogger::InitializeServerSink(std::function<void(const std::string&)> uploader, std::function<bool()> mayUpload) {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    auto& globals = xLoggerGlobals::GetInstance();
    // A repeated call keeps the sink with its pending lines and exchanges only the two functions.
    if (!globals.serverSink) globals.serverSink = std::make_shared<xLoggerServerSink>();
    globals.serverSink->SetUploader(std::move(uploader), std::move(mayUpload));
    globals.ChangeAll([&](const std::string& name, Outputs& outputs) {
        if (!outputs.serverLogger) outputs.serverLogger = std::make_shared<spdlog::logger>(name, globals.serverSink);
    });
}

void xLogger::CleanupServerSink() {
    std::shared_ptr<xLoggerServerSink> last;
    {
        const std::lock_guard lock(xLoggerGlobals::GetMutex());
        auto& globals = xLoggerGlobals::GetInstance();
        globals.ChangeAll([](const std::string&, Outputs& outputs) { outputs.serverLogger.reset(); });
        // The swap leaves the shared pointer null, so MakeOutputs gives later loggers no server
        // output, and another InitializeServerSink starts with a fresh sink.
        last.swap(globals.serverSink);
    }
    // Outside the lock, since the last upload may log or make loggers itself.
    if (last) last->Stop();
}

void xLogger::InitializeLokiSink(std::function<void(std::string_view)> uploader, const xLoggerGlobalLabels& labels) {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    auto& globals = xLoggerGlobals::GetInstance();
    // Starts without labels, as they are set below. Uploader and labels are both in place before
    // ChangeAll attaches a new sink, so its first document already carries them.
    if (!globals.lokiSink) globals.lokiSink = std::make_shared<xLokiSink>(xLokiSink::Labels{});
    globals.lokiSink->SetUploader(std::move(uploader));
    globals.lokiSink->UpdateLabels({{"app", labels.app},
                                    {"qv_vendorId", labels.vendorId},
                                    {"qv_git_commit", labels.gitCommit},
                                    {"qv_git_branch", labels.gitBranch},
                                    {"qv_build_info_version", labels.buildInfoVersion},
                                    {"qv_build_info_fullVersion", labels.buildInfoFullVersion},
                                    {"qv_build_id", labels.buildId},
                                    {"user", labels.user},
                                    {"session", labels.session}});
    globals.ChangeAll([&](const std::string& name, Outputs& outputs) {
        if (!outputs.lokiLogger) outputs.lokiLogger = std::make_shared<spdlog::logger>(name, globals.lokiSink);
    });
}

void xLogger::InitializeQtLogger() {
    // GetQtLogger locks the mutex, which is not recursive, so this check has to come before the
    // lock below.
    if (GetQtLogger()) return;
    // Two threads can both get this far. The second then finds a logger in place and drops its
    // own, which is destroyed after the mutex is released because it was declared before the lock.
    auto created = std::make_unique<xLogger>(xLoggerParams{"Qt", {}, true, true, true});
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    auto& known = xLoggerGlobals::GetInstance().qtLogger;
    if (!known) known.swap(created);
}

// Gives null until InitializeQtLogger has run. The globals keep the ownership.
xLogger* xLogger::GetQtLogger() {
    const std::lock_guard lock(xLoggerGlobals::GetMutex());
    return xLoggerGlobals::GetInstance().qtLogger.get();
}

}  // namespace logging
