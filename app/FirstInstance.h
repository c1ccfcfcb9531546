#pragma once

#include <QLocalServer>
#include <functional>

/// Lets later starts of the program bring the running one to the front and hand over what they were started for.
class FirstInstance {
public:
    /// Called at each further start with its arguments. `done` ends that start; until then its caller waits.
    using Called = std::function<void(const QStringList& arguments, std::function<void()> done)>;

    /// For the program that holds the lock of `home`.
    FirstInstance(const QString& home, Called called);

    /// For a later start: true when the running program has taken the call and done what it asks for.
    static bool Activate(const QString& home, const QStringList& arguments);

private:
    QLocalServer m_server;
};
