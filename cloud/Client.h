#pragma once

#include <QCoreApplication>
#include <QObject>
#include <QPointer>
#include <QThreadPool>
#include <QUrl>
#include <functional>
#include <memory>

#include "cloud/Call.h"
#include "cloud/records.h"
#include "foundation/Job.h"

namespace ssc {

/// The program's one way to the cloud server. Calls go to the address of the session that is open, or being opened.
class Client : public QObject {
    Q_OBJECT
public:
    explicit Client(QObject* parent = nullptr);
    /// Ends what still runs, as cancelled.
    ~Client() override;

    /// Waits for the answer, so call it on a worker. Reports how much has gone over the line, and stops with the job.
    template <class T>
    Result<T> Run(const Call<T>& call, Job& job = Job::Silent()) {
        const Result<Answer> answer = Send(call.request, job);
        if (!answer) return tl::unexpected(answer.error());
        return call.read(*answer);
    }
    /// For the GUI thread, where `done` gets the result, unless `owner` is gone by then.
    template <class T>
    void Start(const Call<T>& call, QObject* owner, std::function<void(Result<T>)> done) {
        Tell(owner, done, [=, this] { return Run(call); });
    }

    // The session. Any thread may ask.
    struct SignIn {
        QUrl server;  ///< ends in "/api/"
        QString username, password;
        QString loginToken;  ///< in place of the two, from a link
    };
    /// Ends the session that is open. On a worker.
    Status Open(const SignIn& with, Job& job = Job::Silent());
    /// The same for the GUI thread.
    void StartOpening(const SignIn& with, QObject* owner, std::function<void(Status)> done);
    /// At once; the server is told when it can be reached.
    void Close();
    bool isSessionOpen() const;
    /// False while a session is open and the server can't be heard.
    bool isLineAlive() const;
    User getSessionUser() const;
    /// The server and who is signed in there; empty without a session. For what is kept for each account.
    QString account() const;

signals:
    /// A session was opened or closed, maybe by the server.
    void sessionChanged();
    /// Something has happened there. `message` has the record of a kind that carries one under "data":
    /// "PROJECT_ADDED", "PROJECT_UPDATED" and "PROJECT_FILE_ADDED", "..._UPDATED", "..._DELETED" an `ssc::Project`,
    /// "NEW_CHAT_MESSAGE" a chat message, "ZAZADAZ_ORDER_CREATED" and "..._UPDATED" an order.
    void told(const QString& type, const QJsonObject& message);
    /// Whether news arrive.
    void lineChanged(bool isAlive);
    /// The server doesn't accept the session any more.
    void signedOut();

private:
    struct Place {
        QUrl server;
        QString sessionId;
    };
    Result<Answer> Send(const Request& request, Job& job);
    Result<Answer> SendTo(const Place& place, const Request& request, Job& job);
    bool Forget(const QString& sessionId);
    template <class R, class F>
    void Tell(QObject* owner, const std::function<void(R)>& done, F work) {
        InBackground([=, owner = QPointer(owner)] {
            QMetaObject::invokeMethod(qApp, [=, result = work()] {
                if (owner) done(result);
            });
        });
    }
    void InBackground(std::function<void()> work);

    struct Private;
    std::unique_ptr<Private> m;
};

}  // namespace ssc
