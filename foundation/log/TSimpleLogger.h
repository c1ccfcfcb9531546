#pragma once

#include <QString>
#include <atomic>
#include <memory>

namespace logging {
class xLogger;
}

/// A window's plain text log in the user's data folder. Any thread may write.
class TSimpleLogger {
public:
    /// Drops what is written.
    TSimpleLogger();
    explicit TSimpleLogger(const QString& fileName);
    ~TSimpleLogger();

    void setEnabled(int enabled);
    void writeStringToLog(const QString& text);
    /// One line: the label and the values.
    void writeVectorToLog(const QString& label, const double* values, int count);
    /// One line a point.
    void writeVectorArrawToLog(const QString& label, const double (*points)[3], int count);

private:
    std::atomic<int> m_enabled{0};
    std::unique_ptr<logging::xLogger> m_logger;
};
