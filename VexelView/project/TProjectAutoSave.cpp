/*
 * Decides when the plan is saved aside and under which name. The idle timer, which user input
 * restarts, and calls from outside both lead to triggerAutoSave, which goes on only if the
 * interval has passed and the page allows it. The settings name the saved project only after
 * SaveAside has succeeded; withdraw empties them.
 */
#include "VexelView/project/TProjectAutoSave.h"

#include <QRegularExpression>

#include "VexelView/core/TRawData.h"
#include "VexelView/project/TPlannerProject.h"
#include "VexelView/window/TMainForm.h"
#include "VexelView/window/pagehost/PlannerPages.h"
#include "foundation/projects/xProjectFileUtil.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/MessageDialogs.h"

static void Announce(const QString& study, const QString& project) {
    WriteStringSetting("Autosave", "StudyID", study);
    WriteStringSetting("Autosave", "ProjectName", project);
    SyncSettings();  // the program may crash at once
}

TProjectAutoSave::TProjectAutoSave(TPlannerProject& project) : m_project(project) {
    connect(&IdleTimer, &QTimer::timeout, this, &TProjectAutoSave::idleTimeout);
    connect(&InputFilter, &UserInputEventFilter::userInputOccured, this, &TProjectAutoSave::idleTimerReset);
    // Sets the interval that later calls of start() without an argument use again.
    IdleTimer.start(int(IdleInterval));
    readIntervals();
    resetLastAutoSaveInterval();
}

// Waits before the members go, Janitor among them, so that no file is still being written then.
TProjectAutoSave::~TProjectAutoSave() {
    m_project.FinishWriting();
    withdraw();
}

void TProjectAutoSave::withdraw() {
    Announce({}, {});
}

void TProjectAutoSave::readIntervals() {
    SyncSettings();
    // Minutes to milliseconds: the default of 10 gives 600000.
    SaveInterval = qint64(ReadFloatSetting("MainSettings", "AutoSaveInterval", 10) * 60 * 1000);
}

void TProjectAutoSave::resetLastAutoSaveInterval() {
    SinceAutoSave.start();
}

void TProjectAutoSave::triggerAutoSave() {
    if (SinceAutoSave.elapsed() <= SaveInterval || !canSave()) return;
    // Restarted before saving, so a failed attempt also waits a whole interval.
    resetLastAutoSaveInterval();
    preformSave();
}

void TProjectAutoSave::idleTimeout() {
    triggerAutoSave();
    IdleTimer.start();
}

void TProjectAutoSave::idleTimerReset() {
    IdleTimer.start();
}

bool TProjectAutoSave::canSave() const {
    return m_project.Form().GetPage().autosave;
}

void TProjectAutoSave::preformSave() {
    TMainForm& form = m_project.Form();
    const auto blocked = getBackgroundBlockWidget(&form);
    const QString folder = form.ProjectFolder();
    // Work that goes on from a saved state belongs to the same project.
    static const QRegularExpression saved("(^|_)autosave(_\\d+)?$");
    // "plan_autosave_2" becomes "plan", and a bare "autosave" becomes empty, so suffixes don't
    // pile up.
    const QString project = QString(form.ProjectName()).remove(saved);
    const QString name = project.isEmpty() ? QString("autosave") : QString("%1_autosave").arg(project);
    // A name already found for this project is used again. Otherwise, if "plan_autosave" exists,
    // "plan_autosave_2" is tried next.
    if (m_name != name && !m_name.startsWith(name + '_')) {
        // What a crash left may be all that the user has; it stays until he deletes it.
        m_name = name;
        for (int i = 2; xProjectFileUtil::PrExists(folder, m_name); ++i) m_name = QString("%1_%2").arg(name).arg(i);
    }
    Janitor.watchFile(folder, m_name);
    m_project.SaveAside(m_name, [name = m_name, study = form.Volume()->StudyName] { Announce(study, name); });
}
