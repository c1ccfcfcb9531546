#pragma once

#include <QLocalServer>
#include <functional>

/// Lets later starts of the program bring the running one to the front.
class FirstInstance {
public:
    /// For the program that holds the lock of `home`. `activated` is called at each further start.
    FirstInstance(const QString& home, std::function<void()> activated);

    /// For a later start: true when the running program has taken the call.
    static bool Activate(const QString& home);

private:
    QLocalServer m_server;
};
