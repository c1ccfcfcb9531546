#pragma once

#include <QHash>
#include <QObject>
#include <QThreadPool>
#include <functional>
#include <memory>

#include "foundation/Job.h"
#include "foundation/Result.h"

/// Transfers of projects that go on while the user works. For the GUI thread; the work itself runs on others.
class ProjectController : public QObject {
    Q_OBJECT
public:
    explicit ProjectController(QObject* parent = nullptr);
    /// Cancels what is left and waits for it.
    ~ProjectController() override;

    struct Transfer {
        QString study, project;
        bool isUpload = false;
        double progress = 0;
    };
    /// `done` hears how it ended. False, and nothing happens, while the project has a transfer.
    bool Start(const Transfer& transfer, std::function<Status(Job&)> work, std::function<void(const Status&)> done);
    void Cancel(const QString& study, const QString& project);
    void CancelAll();

    /// Null when the project has none.
    const Transfer* Find(const QString& study, const QString& project) const;
    bool isBusy() const { return !m_running.isEmpty(); }

signals:
    /// One has begun, gone on or ended.
    void changed(const QString& study, const QString& project);

private:
    struct Running {
        Transfer transfer;
        std::shared_ptr<Job> job;
    };
    QHash<QString, Running> m_running;
    QThreadPool m_workers;
};
