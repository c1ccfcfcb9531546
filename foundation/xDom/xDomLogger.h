#pragma once

#include <functional>
#include <string>

/// Where documents report what they do, for the whole process. The handler is installed before
/// documents are used and may be called from any thread that loads or saves one.
class xDomLogger {
public:
    enum LogLevel : int { Debug, Info, Warning, Error };

    static void SetHandler(std::function<void(const std::string&, LogLevel)> handler, LogLevel level);
    static void ClearHandler();

    static void LogDebug(const std::string& message) { Log(message, " [debug] ", Debug); }
    static void LogInfo(const std::string& message) { Log(message, " [info] ", Info); }
    static void LogWarning(const std::string& message) { Log(message, " [warn] ", Warning); }
    static void LogError(const std::string& message) { Log(message, " [error] ", Error); }

private:
    static void Log(const std::string& message, const char* tag, LogLevel line);

    static std::function<void(const std::string&, LogLevel)> logHandler;
    static int level;
    static bool enabled;
};
