#pragma once

#include <QFile>
#include <QNetworkAccessManager>
#include <QNetworkReply>
#include <QUrl>
#include <atomic>
#include <condition_variable>
#include <mutex>

#include "cloud/Call.h"
#include "foundation/Job.h"

namespace ssc {

/// One request and its answer. It lives on the network's thread, where it deletes itself; the caller waits on another.
class Exchange : public QObject {
public:
    /// What both threads see.
    struct Outcome {
        std::mutex mutex;
        std::condition_variable ended;
        std::optional<Result<Answer>> result;
        std::atomic<double> progress = 0;
        std::atomic<bool> isCancelled = false;
        std::atomic<bool> isSignedOut = false;  ///< the server doesn't know the session any more
    };

    Exchange(QNetworkAccessManager& network, const Request& request, const QUrl& server, const QString& sessionId,
             std::shared_ptr<Outcome> outcome);

private:
    void Begin(const QUrl& address);
    void Read();
    void End();
    void Give(Result<Answer> result);
    Result<Answer> Received();
    void timerEvent(QTimerEvent*) override;

    QNetworkAccessManager& m_network;
    const Request m_request;
    const QUrl m_server;
    const QString m_sessionId;
    const std::shared_ptr<Outcome> m_outcome;
    QNetworkReply* m_reply = nullptr;
    QByteArray m_body;
    QFile m_target;
    int m_redirects = 0;
};

}  // namespace ssc
