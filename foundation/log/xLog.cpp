/*
 * Holds one xLogger that can be exchanged while other threads write. SetFile builds the new one,
 * Replace swaps it in under the lock, and WriteString works on its own shared pointer. The global
 * logger is one such xLog.
 */
#include "foundation/log/xLog.h"

#include "foundation/log/openLogger.h"

namespace logging {

xLog::xLog() = default;
xLog::xLog(const QString& prefix) {
    SetFile(prefix + "logCAD.txt");
}
xLog::~xLog() = default;

void xLog::Replace(std::shared_ptr<xLogger> logger) {
    const std::lock_guard lock(m_mutex);
    // The old logger goes with the parameter, after the lock is released, so its flush holds up no
    // writer.
    m_logger.swap(logger);
}

void xLog::SetFile(const QString& path) {
    const int slash = path.lastIndexOf('/');
    // "/tmp/a/logCAD.txt" gives "logCAD.txt"; without any slash, -1 + 1 takes the whole text.
    const QString name = path.mid((slash >= 0 ? slash : path.lastIndexOf('\\')) + 1);
    xLoggerParams params{name.toStdString(), {}, path.isEmpty(), true, true};
    if (!path.isEmpty()) params.file = path.toStdString();
    Replace(OpenLogger(std::move(params)));
}

void xLog::Reset() {
    Replace(nullptr);
}

void xLog::WriteString(const QString& text, bool) const {
    std::shared_ptr<xLogger> logger;
    {
        const std::lock_guard lock(m_mutex);
        // The copy keeps a logger that is replaced meanwhile alive until the line is written.
        logger = m_logger;
    }
    if (logger) logger->info(text.toStdString());
}

xLog* xGlobalLogger::GetLogger() {
    static auto* log = new xLog;  // outlives every static object that may still log
    return log;
}

void xGlobalLogger::InitializeLogger(const std::string& prefix) {
    GetLogger()->SetFile(prefix.empty() ? QString() : QString::fromStdString(prefix) + "logCAD.txt");
}

void xGlobalLogger::ResetLogger() {
    GetLogger()->Reset();
}

}  // namespace logging
