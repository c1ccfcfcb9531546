#pragma once

#include <QString>
#include <memory>
#include <mutex>

namespace logging {

class xLogger;

/// A log that can be pointed at another file while others write to it.
class xLog {
public:
    /// Ignores what is written until it has a file.
    xLog();
    /// Writes to `prefix` followed by "logCAD.txt"; no separator is added.
    explicit xLog(const QString& prefix);
    ~xLog();

    /// An empty path writes to the console. When the file can't be made, the log goes there too.
    void SetFile(const QString& path);
    void Reset();
    void WriteString(const QString& text, bool = false) const;

private:
    void Replace(std::shared_ptr<xLogger> logger);

    mutable std::mutex m_mutex;
    std::shared_ptr<xLogger> m_logger;
};

/// The log of the CAD module.
struct xGlobalLogger {
    /// Never null, and valid as long as the process.
    static xLog* GetLogger();
    /// Writes to `prefix` followed by "logCAD.txt", or to the console when it is empty.
    static void InitializeLogger(const std::string& prefix);
    static void ResetLogger();
};

}  // namespace logging
