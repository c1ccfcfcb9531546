/*
 * Keeps one session with the server and sends requests for it. Network traffic runs on a thread of
 * its own; a caller of Send or SendTo waits until the answer is there, while InBackground moves
 * such waiting to a small pool. Server and session are guarded by one mutex, held to copy or
 * change them and not while a request runs. A change of session is announced by sessionChanged,
 * after which the notifier is closed and opened anew for the session of that moment.
 */
#include "cloud/Client.h"

#include <QCryptographicHash>
#include <QDebug>
#include <QSysInfo>
#include <QThread>

#include "cloud/Exchange.h"
#include "cloud/Notifier.h"
#include "cloud/calls.h"
#include "foundation/build/BuildInfo.h"
#include "foundation/paths/edition.h"
#include "foundation/settings/xIni.h"

namespace ssc {

struct Client::Private {
    QThread thread;
    // Has no parent, as an object with one can't be moved to another thread. It is deleted when
    // that thread finishes.
    QNetworkAccessManager* network = new QNetworkAccessManager;
    QThreadPool workers;
    std::atomic<bool> isClosing = false, isLineAlive = true;
    Notifier* notifier = nullptr;
    mutable std::mutex mutex;
    QUrl server;
    Session session;
};

Client::Client(QObject* parent) : QObject(parent), m(std::make_unique<Private>()) {
    m->workers.setMaxThreadCount(4);
    m->thread.setObjectName("cloud");
    m->network->moveToThread(&m->thread);
    connect(&m->thread, &QThread::finished, m->network, &QObject::deleteLater);
    m->thread.start();
    m->notifier = new Notifier(this);
    connect(m->notifier, &Notifier::told, this, &Client::told);
    const auto tellLine = [this](bool isAlive) {
        m->isLineAlive = isAlive;
        emit lineChanged(isAlive);
    };
    connect(m->notifier, &Notifier::connected, this, [=] { tellLine(true); });
    connect(m->notifier, &Notifier::disconnected, this, [=] { tellLine(false); });
    const auto follow = [this] {
        m->notifier->Close();
        const std::lock_guard lock(m->mutex);
        if (!m->session.sessionId.isEmpty()) m->notifier->Open(m->server, m->session.sessionId);
    };
    // Queued, because a session can end on a worker thread, while the notifier belongs to the
    // thread of this object.
    connect(this, &Client::sessionChanged, this, follow, Qt::QueuedConnection);
}

Client::~Client() {
    // The flag comes first: it makes running requests cancel, so that the wait for the workers is
    // short. The network thread has to stop last, since those requests still need it to deliver
    // their outcome.
    m->isClosing = true;
    m->workers.clear();
    m->workers.waitForDone();
    m->thread.quit();
    m->thread.wait();
}

void Client::InBackground(std::function<void()> work) {
    m->workers.start(std::move(work));
}

Result<Answer> Client::Send(const Request& request, Job& job) {
    Place place;
    {
        const std::lock_guard lock(m->mutex);
        place = {m->server, m->session.sessionId};
    }
    if (place.sessionId.isEmpty()) return Fail(Failure::Kind::BadInput, "Not authenticated. Check username/password");
    return SendTo(place, request, job);
}

Result<Answer> Client::SendTo(const Place& place, const Request& request, Job& job) {
    const auto outcome = std::make_shared<Exchange::Outcome>();
    // The exchange is made on the network thread. SendTo must not be called from that thread, as
    // it would wait for itself.
    QMetaObject::invokeMethod(
        m->network,
        [=, network = m->network] { new Exchange(*network, request, place.server, place.sessionId, outcome); },
        Qt::QueuedConnection);
    std::unique_lock lock(outcome->mutex);
    // Wakes every 50 ms to pass on a cancellation and the progress. Cancelling doesn't leave the
    // loop; the exchange still has to set a result.
    while (!outcome->ended.wait_for(lock, std::chrono::milliseconds(50), [&] { return outcome->result.has_value(); })) {
        if (job.IsCancelled() || m->isClosing) outcome->isCancelled = true;
        job.Report(outcome->progress);
    }
    const Result<Answer> result = *outcome->result;
    if (!result && result.error().kind != Failure::Kind::Cancelled)
        qWarning() << "Cloud:" << request.path << QString::fromStdString(result.error().text);
    // When several requests learn of the same sign-out, Forget is true for the first alone, so
    // signedOut is emitted once.
    if (outcome->isSignedOut && Forget(place.sessionId)) emit signedOut();
    return result;
}

bool Client::Forget(const QString& sessionId) {
    {
        const std::lock_guard lock(m->mutex);
        // An answer that belongs to an earlier session must not end the one opened since.
        if (sessionId.isEmpty() || m->session.sessionId != sessionId) return false;
        m->session = {};
    }
    // Emitted after the lock is released: a slot that asks isSessionOpen would otherwise block on
    // the same mutex.
    emit sessionChanged();
    return true;
}

namespace {

/// The program introduces itself.
QList<QPair<QString, QString>> ClientInfo() {
    // Only a hash of the machine's id is sent, not the id itself.
    const QByteArray device = QSysInfo::machineUniqueId() + "quvero";
    return {{"client_module", "desktop"},
            {"client_vendor", getVendorId()},
            {"client_device_id", QCryptographicHash::hash(device, QCryptographicHash::Sha256).toHex()},
            {"client_version", ReadStringSetting("CompanyInfo", "Title", "Quvero") + ' ' +
                                   QString::fromStdString(BuildInfo::getVersion())},
            {"client_build_date", BuildInfo::getQVBuildDateTime()}};
}

}  // namespace

Status Client::Open(const SignIn& with, Job& job) {
    Close();
    Call<Session> call = with.loginToken.isEmpty() ? calls::OpenSession(with.username, with.password)
                                                   : calls::OpenSessionWithToken(with.loginToken);
    call.request.values += ClientInfo();
    // There is no session yet, so the id is empty, and Forget ignores an empty one.
    const Result<Answer> answer = SendTo({with.server, {}}, call.request, job);
    const Result<Session> session = answer ? call.read(*answer) : tl::unexpected(answer.error());
    if (!session) return tl::unexpected(session.error());
    // An empty id means signed out everywhere else, so it can't be stored as an open session.
    if (session->sessionId.isEmpty()) return Fail(Failure::Kind::BadFile, "The server's answer can't be read.");
    {
        const std::lock_guard lock(m->mutex);
        m->server = with.server;
        m->session = *session;
    }
    emit sessionChanged();
    return {};
}

void Client::StartOpening(const SignIn& with, QObject* owner, std::function<void(Status)> done) {
    Tell(owner, done, [=, this] { return Open(with); });
}

void Client::Close() {
    Place place;
    {
        const std::lock_guard lock(m->mutex);
        place = {m->server, m->session.sessionId};
    }
    if (place.sessionId.isEmpty()) return;
    Forget(place.sessionId);
    // The session is already forgotten here, so the request works with the copy taken above and
    // the caller doesn't wait for the server.
    InBackground([=, this] { (void)SendTo(place, calls::CloseSession().request, Job::Silent()); });
}

bool Client::isSessionOpen() const {
    const std::lock_guard lock(m->mutex);
    return !m->session.sessionId.isEmpty();
}

bool Client::isLineAlive() const {
    // Without a session the notifier is closed on purpose, which is no broken line.
    return m->isLineAlive || !isSessionOpen();
}

User Client::getSessionUser() const {
    const std::lock_guard lock(m->mutex);
    return m->session.user;
}

QString Client::account() const {
    const std::lock_guard lock(m->mutex);
    return m->session.sessionId.isEmpty() ? QString() : m->server.toString() + ' ' + m->session.user.username;
}

}  // namespace ssc
