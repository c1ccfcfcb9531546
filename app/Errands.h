#pragma once

#include <QObject>
#include <QStringList>
#include <deque>
#include <functional>

class CommandLine;
class VexelOpen;

/// What further starts of the program were asked to do. It waits until the user isn't busy in a dialog or the planner.
class Errands : public QObject {
public:
    explicit Errands(VexelOpen& browser) : m_browser(browser) {}

    void Add(const QStringList& arguments, std::function<void()> done);
    /// Imports what a start was asked to import, and opens its link.
    static void Import(const CommandLine& commandLine, VexelOpen& browser);

protected:
    void timerEvent(QTimerEvent* event) override;

private:
    struct Errand {
        QStringList arguments;
        std::function<void()> done;
    };
    VexelOpen& m_browser;
    std::deque<Errand> m_waiting;
    int m_timer = 0;
    bool m_isRunning = false;
};
