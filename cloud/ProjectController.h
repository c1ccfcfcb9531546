#pragma once

#include <QHash>
#include <QObject>
#include <QThreadPool>
#include <functional>
#include <memory>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// Transfers that go on while the user works. For the GUI thread; the work itself runs on others.
class ProjectController : public QObject {
    Q_OBJECT
public:
    explicit ProjectController(QObject* parent = nullptr);
    /// Cancels what is left and waits for it.
    ~ProjectController() override;

    /// `name` is that of a project or file of the study. `done` hears how it ended. False, and nothing happens, while
    /// there is a transfer of that name.
    bool Start(const QString& study, const QString& name, std::function<Status(Job&)> work,
               std::function<void(const Status&)> done);
    Q_INVOKABLE void Cancel(const QString& study, const QString& name);
    void CancelAll();

    /// From 0 to 1; below 0 while there is none.
    Q_INVOKABLE double progressOf(const QString& study, const QString& name) const;
    bool isBusy() const { return !m_running.isEmpty(); }

signals:
    /// One has begun, gone on or ended.
    void changed(const QString& study, const QString& name);

private:
    struct Running {
        std::shared_ptr<Job> job;
        double progress = 0;
    };
    QHash<QString, Running> m_running;
    QThreadPool m_workers;
};
