#pragma once

#include <functional>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>

namespace spdlog {
class logger;
namespace level {
enum level_enum : int;
}
}  // namespace spdlog

namespace logging {

struct xLoggerParams {
    std::string name;
    std::optional<std::string> file;  ///< loggers that name the same path share one open file
    bool console = false;
    bool server = false;        ///< also feeds the outputs that leave this machine, once installed
    bool crashHandler = false;  ///< also feeds the crash reporter, once installed
};

/// What travels with every line to a Loki server.
struct xLoggerGlobalLabels {
    std::string app, vendorId, gitCommit, gitBranch, buildInfoVersion, buildInfoFullVersion, buildId, user, session;
};

/// A named log. Any thread may write. Never write passwords, tokens or patients' names.
class xLogger {
public:
    /// Throws spdlog's exception when the file can't be created.
    explicit xLogger(const xLoggerParams& params);
    ~xLogger();
    xLogger(const xLogger&) = delete;
    xLogger& operator=(const xLogger&) = delete;

    void log(spdlog::level::level_enum level, const std::string& text, bool = false);
    void trace(const std::string& text, bool = false);
    void debug(const std::string& text, bool = false);
    void info(const std::string& text, bool = false);
    void warn(const std::string& text, bool = false);
    void error(const std::string& text, bool = false);
    void critical(const std::string& text, bool = false);

    // These reach the loggers that exist as well as later ones.

    /// `callback` hears each message with the name of its level, on the thread that logs.
    static void SetCrashHandlerSink(std::function<void(std::string_view message, std::string_view level)> callback);
    /// Once a minute, while `mayUpload` agrees, `uploader` gets the new lines as a JSON array. Install
    /// it only with the user's consent.
    static void InitializeServerSink(std::function<void(const std::string&)> uploader, std::function<bool()> mayUpload);
    /// Offers the last lines once more; no callback runs after it has returned.
    static void CleanupServerSink();
    static void InitializeLokiSink(std::function<void(std::string_view)> uploader, const xLoggerGlobalLabels& labels);

    /// The log of Qt's own messages; null until it is initialised.
    static void InitializeQtLogger();
    static xLogger* GetQtLogger();

private:
    friend struct xLoggerGlobals;
    struct Outputs {
        std::shared_ptr<spdlog::logger> logger, lokiLogger, serverLogger;
    };
    std::shared_ptr<const Outputs> Current() const;
    void Change(const std::function<void(Outputs&)>& change);

    const xLoggerParams m_params;
    mutable std::mutex m_mutex;
    std::shared_ptr<const Outputs> m_outputs;  ///< replaced as a whole, so that logging never waits for a change
};

namespace util {
/// "trace", "debug", "info", "warn", "error" or "critical"; "info" for anything else.
std::string_view GetLevelString(spdlog::level::level_enum level);
}  // namespace util

}  // namespace logging
