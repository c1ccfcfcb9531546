/*
 * Saves what a replay leaves behind: pictures of the open windows, and the scene's objects through
 * the participants. Both methods create the folder if needed and return how many files or objects
 * were saved, with 0 also standing for a failure that was logged.
 */
#include <QApplication>
#include <QDir>
#include <QFileDialog>
#include <QPixmap>
#include <QWidget>

#include "foundation/recorder/Participants.h"
#include "foundation/recorder/QEventLogger.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/ReplayParticipant.h"

int QEventLogger::saveScreenshot(const QString& folder) {
    if (folder.isEmpty()) return 0;
    if (!QDir().mkpath(folder)) {
        replay::Log("QEventLogger failed to create screenshot folder: " + folder);
        return 0;
    }
    int position = 0, saved = 0;
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        if (!window->isVisible()) continue;
        QString name = window->objectName().replace('/', '_');
        // The position counts the visible windows, named ones included: a nameless QDialog after
        // one named window becomes QDialog_1.
        if (name.isEmpty()) name = QString("%1_%2").arg(window->metaObject()->className()).arg(position);
        ++position;
        const QString file = QDir(folder).filePath(name + ".png");
        if (window->grab().save(file))
            ++saved;
        else
            replay::Log("QEventLogger failed to save screenshot: " + file);
    }
    return saved;
}

int QEventLogger::saveTestingObjects(QString folder) {
    if (folder.isEmpty()) {
        folder = QFileDialog::getExistingDirectory(nullptr, tr("Save Recording"));
        // The user cancelled the folder dialog.
        if (folder.isEmpty()) return 0;
    }
    if (!QDir().mkpath(folder)) {
        replay::Log("QEventLogger failed to create assets output folder: " + folder);
        return 0;
    }
    const auto& participants = replay::Participants();
    // The newest participant is asked first. A count of 0 is an answer too and ends the search;
    // only an empty optional passes the question on.
    for (auto participant = participants.rbegin(); participant != participants.rend(); ++participant)
        if (const std::optional<int> count = (*participant)->SaveObjects(folder)) return *count;
    replay::Log("QEventLogger skipped planner asset export: main form is not available");
    return 0;
}
