#pragma once

#include <QString>
#include <memory>
#include <mutex>
#include <vector>

class TSimpleLogger;

/// The text logs of the open windows, each under its file name. The newest is the current one;
/// when it ends, the one before takes over again.
class ModuleLogs {
public:
    /// Ends the log of that name first, if there is one.
    void Open(const QString& name);
    void Close(const QString& name);
    /// The current log's name, or nothing.
    QString CurrentName() const;
    /// Null when there is none.
    std::shared_ptr<TSimpleLogger> Current() const;
    std::shared_ptr<TSimpleLogger> Find(const QString& name) const;

private:
    std::shared_ptr<TSimpleLogger> Take(const QString& name);

    struct Log {
        QString name;
        std::shared_ptr<TSimpleLogger> log;
    };
    mutable std::mutex m_mutex;
    std::vector<Log> m_logs;
};
