/*
 * Keeps a web socket to the server open and passes its JSON messages on as signals. Open starts
 * Connect, and after a loss Lost sets a timer that calls Connect again, until Close clears the
 * session id. That id is also the switch: while it is empty, nothing reconnects.
 */
#include "cloud/Notifier.h"

#include <QDebug>
#include <QJsonDocument>
#include <QNetworkRequest>

namespace ssc {

namespace {

constexpr int betweenPings = 20000;

// Milliseconds before the next try: losses 1 to 4 wait 1 s, 5 to 29 wait 5 s, later ones 10 s.
int DelayOf(int attempt) {
    return attempt < 5 ? 1000 : attempt < 30 ? 5000 : 10000;
}

}  // namespace

Notifier::Notifier(QObject* parent) : QObject(parent) {
    m_retry.setSingleShot(true);
    connect(&m_retry, &QTimer::timeout, this, &Notifier::Connect);
    connect(&m_ping, &QTimer::timeout, &m_socket, [this] { m_socket.ping(); });
    connect(&m_socket, &QWebSocket::connected, this, [this] {
        m_attempts = 0;
        m_ping.start(betweenPings);
        emit connected();
    });
    connect(&m_socket, &QWebSocket::disconnected, this, &Notifier::Lost);
    connect(&m_socket, &QWebSocket::textMessageReceived, this, &Notifier::Read);
}

Notifier::~Notifier() {
    // The socket says goodbye when it is destroyed.
    m_socket.disconnect(this);
}

void Notifier::Open(const QUrl& server, const QString& sessionId) {
    m_address = server;
    m_address.setScheme(server.scheme() == "http" ? "ws" : "wss");
    m_address.setPath("/notifierws");
    m_sessionId = sessionId;
    m_attempts = 0;
    Connect();
}

void Notifier::Close() {
    // Cleared before the socket closes, since closing leads to Lost, which would otherwise start
    // the retry timer.
    m_sessionId.clear();
    m_retry.stop();
    m_ping.stop();
    m_socket.close();
}

void Notifier::Connect() {
    if (m_sessionId.isEmpty()) return;
    QNetworkRequest request(m_address);
    request.setRawHeader("Cookie", "sessionId=" + m_sessionId.toUtf8());
    m_socket.open(request);
}

void Notifier::Lost() {
    m_ping.stop();
    if (m_sessionId.isEmpty()) return;
    // Told once per outage: the count returns to 0 only on a connection or a new Open.
    if (m_attempts == 0) emit disconnected();
    m_retry.start(DelayOf(++m_attempts));
}

void Notifier::Read(const QString& text) {
    const QJsonObject message = QJsonDocument::fromJson(text.toUtf8()).object();
    const QString type = message["type"].toString();
    // Only the kind: messages hold patients' names.
    qDebug() << "Cloud tells" << type.left(40);
    if (!type.isEmpty()) emit told(type, message);
}

}  // namespace ssc
