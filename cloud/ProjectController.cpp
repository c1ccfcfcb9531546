#include "cloud/ProjectController.h"

#include <QPointer>

namespace {

QString Key(const QString& study, const QString& project) {
    return study + '/' + project;
}

}  // namespace

ProjectController::ProjectController(QObject* parent) : QObject(parent) {
    m_workers.setMaxThreadCount(2);
}

ProjectController::~ProjectController() {
    CancelAll();
    m_workers.waitForDone();
}

bool ProjectController::Start(const Transfer& transfer, std::function<Status(Job&)> work,
                              std::function<void(const Status&)> done) {
    const QString key = Key(transfer.study, transfer.project);
    if (m_running.contains(key)) return false;
    const auto report = [this, key](double progress) {
        const auto tell = [this, key, progress] {
            const auto running = m_running.find(key);
            if (running == m_running.end()) return;
            running->transfer.progress = progress;
            emit changed(running->transfer.study, running->transfer.project);
        };
        QMetaObject::invokeMethod(this, tell, Qt::QueuedConnection);
    };
    const auto job = std::make_shared<Job>(report);
    m_running.insert(key, {transfer, job});
    m_workers.start([this, key, transfer, job, work = std::move(work), done = std::move(done)] {
        const Status result = job->IsCancelled() ? Cancelled() : work(*job);
        const auto end = [=, this] {
            m_running.remove(key);
            emit changed(transfer.study, transfer.project);
            done(result);
        };
        QMetaObject::invokeMethod(this, end, Qt::QueuedConnection);
    });
    emit changed(transfer.study, transfer.project);
    return true;
}

void ProjectController::Cancel(const QString& study, const QString& project) {
    const auto running = m_running.find(Key(study, project));
    if (running != m_running.end()) running->job->Cancel();
}

void ProjectController::CancelAll() {
    for (const Running& running : qAsConst(m_running)) running.job->Cancel();
}

const ProjectController::Transfer* ProjectController::Find(const QString& study, const QString& project) const {
    const auto running = m_running.find(Key(study, project));
    return running == m_running.end() ? nullptr : &running->transfer;
}
