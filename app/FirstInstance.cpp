/*
 * Lets a second start hand its arguments to the program that already runs for the same data
 * folder. Activate sends them as one line of JSON over a local socket. The running program answers
 * "1" when it has read them and "2" when the work is done, then closes the connection.
 */
#include "app/FirstInstance.h"

#include <QCryptographicHash>
#include <QFileInfo>
#include <QJsonArray>
#include <QJsonDocument>
#include <QLocalSocket>
#include <QPointer>
#include <QStandardPaths>

namespace {

/// One socket for each data folder, which only this user can open. Its path has to be short.
QString SocketPath(const QString& home) {
    // Both sides must pass the same text for home, or they get different sockets. The hash is cut
    // to 16 hex digits.
    const QByteArray hash = QCryptographicHash::hash(home.toUtf8(), QCryptographicHash::Sha256).toHex().left(16);
    return QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation) + "/quvero-" + hash;
}

/// As they are understood in any current folder.
QJsonArray Portable(const QStringList& arguments) {
    QJsonArray portable;
    for (const QString& argument : arguments) {
        // For -input_path=scans the value starts at 12 and only "scans" is made absolute. Without
        // an equals sign indexOf gives -1, so the whole argument is tried as a path. What doesn't
        // exist as a file, such as a link, stays as it is.
        const int value = argument.startsWith('-') ? argument.indexOf('=') + 1 : 0;
        const QFileInfo file(argument.mid(value));
        const bool isPath = !file.filePath().isEmpty() && file.exists();
        portable.append(isPath ? argument.left(value) + file.absoluteFilePath() : argument);
    }
    return portable;
}

}  // namespace

FirstInstance::FirstInstance(const QString& home, Called called) {
    m_server.setSocketOptions(QLocalServer::UserAccessOption);
    // Call Activate first and come here only if it fails: this would also take the path away from
    // a program that still runs.
    QLocalServer::removeServer(SocketPath(home));  // of a program that crashed
    m_server.listen(SocketPath(home));
    QObject::connect(&m_server, &QLocalServer::newConnection, &m_server, [this, called = std::move(called)] {
        while (QLocalSocket* const caller = m_server.nextPendingConnection()) {
            QObject::connect(caller, &QLocalSocket::disconnected, caller, &QObject::deleteLater);
            const auto read = [caller, called] {
                // The line may arrive in pieces; readyRead comes again until it is whole.
                if (!caller->canReadLine()) return;
                QStringList arguments;
                for (const QJsonValue& argument : QJsonDocument::fromJson(caller->readLine()).array())
                    arguments << argument.toString();
                caller->write("1");
                // The work can take long and the caller may be gone by then, deleted after it
                // disconnected. QPointer is null in that case.
                called(arguments, [caller = QPointer(caller)] {
                    if (!caller) return;
                    caller->write("2");
                    caller->disconnectFromServer();
                });
            };
            QObject::connect(caller, &QLocalSocket::readyRead, caller, read);
            // The arguments may have arrived before readyRead was connected, and no signal would
            // follow for them.
            read();
        }
    });
}

// Waits one second for a connection and three for the first answer, then without limit until the
// work is done.
bool FirstInstance::Activate(const QString& home, const QStringList& arguments) {
    QLocalSocket socket;
    socket.connectToServer(SocketPath(home));
    if (!socket.waitForConnected(1000)) return false;
    socket.write(QJsonDocument(Portable(arguments)).toJson(QJsonDocument::Compact) + '\n');
    if (!socket.waitForReadyRead(3000)) return false;
    // Without its last word the program has ended before it came to this.
    while (socket.state() != QLocalSocket::UnconnectedState && socket.waitForReadyRead(-1)) {
    }
    // Nothing was read while waiting, so a finished task leaves "12" here, and a program that
    // ended early just "1".
    return socket.readAll().endsWith('2');
}
