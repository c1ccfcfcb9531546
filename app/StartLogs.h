#pragma once

#include <QString>

/// The browser's log while the program runs. Documents write into it too, and a crash report carries its last lines.
class StartLogs {
public:
    explicit StartLogs(const QString& home);
    ~StartLogs();
};
