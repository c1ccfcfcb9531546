/*
 * Queues what later starts ask for and runs it one at a time while the browser is idle. Add parses
 * the arguments just to see whether there is work, and calls done at once if there is none.
 * Otherwise a timer looks every 200 ms, and timerEvent parses the arguments again, runs them and
 * calls done.
 */
#include "app/Errands.h"

#include <QApplication>

#include "VexelOpen/browser/window/VexelOpen.h"
#include "app/CommandLine.h"
#include "foundation/widgets/xError.h"

void Errands::Add(const QStringList& arguments, std::function<void()> done) {
    m_browser.showToUser();
    const CommandLine asked(arguments);
    const bool isDisc = !asked.disc.isEmpty();
    if (!isDisc && !asked.IsOpening() && asked.imports.isEmpty() && asked.scans.isEmpty() && asked.link.isEmpty())
        return done();
    m_waiting.push_back({arguments, std::move(done)});
    // Zero means that no timer runs; one timer serves the whole queue.
    if (!m_timer) m_timer = startTimer(200);
}

void Errands::timerEvent(QTimerEvent*) {
    // A task may open a dialog that keeps handling events, so the timer can fire in the middle of
    // it. m_isRunning keeps a second task from starting then.
    if (m_isRunning || m_browser.loader().isBusy() || QApplication::activeModalWidget()) return;
    if (m_waiting.empty()) {
        killTimer(m_timer);
        m_timer = 0;
        return;
    }
    const Errand errand = std::move(m_waiting.front());
    m_waiting.pop_front();
    m_isRunning = true;
    const CommandLine asked(errand.arguments);
    if (!asked.disc.isEmpty()) {
        xError::ShowError(tr("Close the program first. Then open the disc again."), tr("Patient's disc"), false,
                          &m_browser);
    } else {
        asked.StoreSettings();
        if (asked.IsOpening())
            asked.Open(m_browser);
        else
            Import(asked, m_browser);
    }
    m_isRunning = false;
    errand.done();
}

void Errands::Import(const CommandLine& commandLine, VexelOpen& browser) {
    if (!commandLine.imports.isEmpty()) browser.importSources(commandLine.imports);
    if (!commandLine.link.isEmpty()) browser.openLink(commandLine.link);
    for (const auto& [scanner, folder] : commandLine.scans) browser.importScannerFolder(scanner, folder);
}
