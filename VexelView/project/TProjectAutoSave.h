#pragma once

#include <QElapsedTimer>
#include <QTimer>

#include "VexelView/project/ProjectFilesJanitor.h"
#include "VexelView/project/UserInputEventFilter.h"

class TPlannerProject;

/// Saves the plan beside the project when the user has paused for a minute. What it saved goes when the session ends
/// well; after a crash it stays, and the settings tell the browser to offer it.
class TProjectAutoSave : public QObject {
    Q_OBJECT

public:
    explicit TProjectAutoSave(TPlannerProject& project);
    ~TProjectAutoSave() override;

    /// The user may have changed how often.
    void readIntervals();
    /// Saves when it is due, without waiting for a pause.
    void triggerAutoSave();
    void preformSave();
    /// The user has saved more than it holds, so the browser mustn't offer it.
    static void withdraw();
    void resetLastAutoSaveInterval();

private:
    void idleTimeout();
    void idleTimerReset();
    bool canSave() const;

    TPlannerProject& m_project;
    ProjectFilesJanitor Janitor;
    QTimer IdleTimer;
    UserInputEventFilter InputFilter;
    QElapsedTimer SinceAutoSave;                    ///< whatever happens to the computer's clock
    qint64 SaveInterval = 0, IdleInterval = 60000;  // ms
    QString m_name;
};
