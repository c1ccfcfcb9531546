#pragma once

#include <QJsonObject>
#include <QTimer>
#include <QUrl>
#include <QWebSocket>

namespace ssc {

/// The line on which the server tells what happens. While a session is open it is opened again and again.
class Notifier : public QObject {
    Q_OBJECT
public:
    explicit Notifier(QObject* parent);
    ~Notifier() override;

    void Open(const QUrl& server, const QString& sessionId);
    void Close();

signals:
    void told(const QString& type, const QJsonObject& message);
    void connected();
    void disconnected();

private:
    void Connect();
    void Lost();
    void Read(const QString& text);

    QWebSocket m_socket;
    QTimer m_ping, m_retry;
    QUrl m_address;
    QString m_sessionId;
    int m_attempts = 0;
};

}  // namespace ssc
