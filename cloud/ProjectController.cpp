/*
 * Runs named transfers on two worker threads and keeps a table of those queued or running. The
 * table belongs to the GUI thread: workers never touch it, but queue their progress and their end
 * to this object's thread. An entry lasts from Start until the queued end is handled.
 */
#include "cloud/ProjectController.h"

namespace {

QString Key(const QString& study, const QString& name) {
    return study + '/' + name;
}

}  // namespace

ProjectController::ProjectController(QObject* parent) : QObject(parent) {
    m_workers.setMaxThreadCount(2);
}

ProjectController::~ProjectController() {
    CancelAll();
    // The workers use this object, so it can't go before they have finished.
    m_workers.waitForDone();
}

bool ProjectController::Start(const QString& study, const QString& name, std::function<Status(Job&)> work,
                              std::function<void(const Status&)> done) {
    const QString key = Key(study, name);
    if (m_running.contains(key)) return false;
    const auto report = [=, this](double progress) {
        const auto tell = [=, this] {
            const auto running = m_running.find(key);
            // A report can't bring back a transfer that has ended.
            if (running == m_running.end()) return;
            running->progress = progress;
            emit changed(study, name);
        };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    };
    const auto job = std::make_shared<Job>(report);
    m_running.insert(key, {job});
    m_workers.start([=, this] {
        // A transfer cancelled while it waited for a free worker never begins its work.
        const Status result = job->IsCancelled() ? Cancelled() : work(*job);
        const auto end = [=, this] {
            // Removed before `done` is called, so that `done` may start a transfer of the same
            // name.
            m_running.remove(key);
            emit changed(study, name);
            done(result);
        };
        QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
    });
    emit changed(study, name);
    return true;
}

void ProjectController::Cancel(const QString& study, const QString& name) {
    const auto running = m_running.find(Key(study, name));
    if (running != m_running.end()) running->job->Cancel();
}

void ProjectController::CancelAll() {
    for (const Running& running : qAsConst(m_running)) running.job->Cancel();
}

double ProjectController::progressOf(const QString& study, const QString& name) const {
    const auto running = m_running.find(Key(study, name));
    return running == m_running.end() ? -1 : running->progress;
}
