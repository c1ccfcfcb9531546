#include "app/FirstInstance.h"

#include <QCryptographicHash>
#include <QLocalSocket>
#include <QStandardPaths>

namespace {

/// One socket for each data folder, which only this user can open. Its path has to be short.
QString SocketPath(const QString& home) {
    const QByteArray hash = QCryptographicHash::hash(home.toUtf8(), QCryptographicHash::Sha256).toHex().left(16);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/quvero-" + hash;
}

}  // namespace

FirstInstance::FirstInstance(const QString& home, std::function<void()> activated) {
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    QLocalServer::removeServer(SocketPath(home));  // of a program that crashed
    m_server.listen(SocketPath(home));
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this, activated = std::move(activated)] {
        while (QLocalSocket* const caller = m_server.nextPendingConnection()) {
            caller->write("1");
            QObject::connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
            activated();
        }
    });
}

bool FirstInstance::Activate(const QString& home) {
    QLocalSocket socket;
    socket.connectToServer(SocketPath(home));
    return socket.waitForConnected(1000) && socket.waitForReadyRead(3000);
}
