/*
 * Lets a script drive the replay over TCP. ServeOne cuts a connection's bytes into requests, and
 * Answer maps a request's name to an action and a short reply. Append works differently: it adds
 * events to the timeline, resumes the replay and leaves a successful start unanswered until
 * TellScript writes to the socket kept in m_script. After "play", a script learns of the end by
 * asking "finished".
 */
#include <QApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTcpSocket>
#include <QWidget>
#include <QtEndian>

#include "foundation/recorder/QEventLogger.h"
#include "foundation/recorder/QEventLoggerFileDialog.h"
#include "foundation/recorder/RecordingFile.h"
#include "foundation/recorder/ReplayLog.h"
#include "foundation/recorder/WidgetList.h"

// Requests come as two big-endian lengths, a name and a body. Answers are bare text.

namespace {

// Two lengths of four bytes each.
constexpr int kHeader = 8;
constexpr int kLongestName = 64;
// 16 << 20 is 16,777,216 bytes.
constexpr int kLongestBody = 16 << 20;

// Ends at the first NUL or at the end of the bytes, so padding is dropped and a terminator isn't
// required.
QString UpToNul(const QByteArray& bytes) {
    return QString::fromUtf8(bytes.constData(), qstrnlen(bytes.constData(), bytes.size()));
}

}  // namespace

void QEventLogger::incomingConnection(qintptr socketDescriptor) {
    auto* const socket = new QTcpSocket(this);
    // Must hold the largest request whole. With a smaller buffer ServeOne would wait for bytes
    // that the socket no longer takes in.
    socket->setReadBufferSize(kHeader + kLongestName + kLongestBody);
    connect(socket, &QTcpSocket::readyRead, this, &QEventLogger::handleClientRequest);
    connect(socket, &QTcpSocket::disconnected, socket, &QObject::deleteLater);
    socket->setSocketDescriptor(socketDescriptor);
}

void QEventLogger::handleClientRequest() {
    const QPointer<QTcpSocket> socket = qobject_cast<QTcpSocket*>(sender());
    // One signal may stand for several requests, so the loop runs until none is complete. The
    // socket may be gone after a request, hence the guarded pointer.
    while (socket && ServeOne(*socket)) {
    }
}

/// False when no whole request has arrived.
bool QEventLogger::ServeOne(QTcpSocket& socket) {
    // Peeking leaves the header in place, so a request that is still incomplete is read again from
    // its start at the next signal.
    const QByteArray header = socket.peek(kHeader);
    if (header.size() < kHeader) return false;
    const qint32 nameLength = qFromBigEndian<qint32>(header.constData());
    const qint32 bodyLength = qFromBigEndian<qint32>(header.constData() + 4);
    // Checked before the lengths are added, which keeps the sum below from overflowing. After a
    // bad length the start of the next request is unknown, so the connection is dropped.
    if (nameLength <= 0 || nameLength > kLongestName || bodyLength < 0 || bodyLength > kLongestBody) {
        qWarning("QEventLogger refused a malformed request");
        socket.abort();
        return false;
    }
    // A name of 4 bytes and a body of 10 need 8 + 4 + 10 = 22 bytes.
    if (socket.bytesAvailable() < kHeader + nameLength + bodyLength) return false;
    socket.read(kHeader);
    const QByteArray name = UpToNul(socket.read(nameLength)).toUtf8();
    const QByteArray body = socket.read(bodyLength);

    const QPointer<QTcpSocket> alive = &socket;  // a request may handle events
    const QByteArray answer = name == "append" ? Append(body, socket) : Answer(name, UpToNul(body).trimmed());
    // An empty answer sends nothing: Append replies later, and an unknown request gets no reply.
    if (alive && !answer.isEmpty()) alive->write(answer);
    return alive;
}

QByteArray QEventLogger::Answer(const QByteArray& request, const QString& body) {
    if (request == "ping") return "OK";
    if (request == "load") return loadFromFile(body) ? "OK" : "FAIL";
    if (request == "play") return play(false) ? "OK" : "FAIL play did not start";
    if (request == "finished") return FinishedAnswer();
    if (request == "save_data") return SaveData(body);
    if (request == "compute_metrics") {
        m_metricsReady = true;
        return "OK";
    }
    // Reading the flag clears it, so one "compute_metrics" yields one "OK" and then "PROGRESS"
    // again.
    if (request == "metrics_results") return std::exchange(m_metricsReady, false) ? "OK" : "PROGRESS";
    if (request == "widgets") return replay::ListWidgets(m_runningJobs);
    if (request == "close") return CloseWindow(body);
    qDebug("Unsupported content type: %s", request.constData());
    return {};
}

QByteArray QEventLogger::FinishedAnswer() const {
    // A failure outranks progress. Without one, a replay at event 12 of 40 answers "12 40", also
    // while it is halted; "OK" needs the replay to have stopped at the end of the timeline.
    if (!m_failureReason.isEmpty()) return QString("FAIL %1 ").arg(m_failureIndex).toUtf8() + m_failureReason.toUtf8();
    if (m_isReplaying || m_index != m_timeline.size())
        return QString("%1 %2").arg(m_index).arg(m_timeline.size()).toUtf8();
    return "OK";
}

QByteArray QEventLogger::SaveData(const QString& folder) {
    if (folder.isEmpty()) return "FAIL no folder was named";
    const int pictures = saveScreenshot(folder);
    const int objects = saveTestingObjects(folder);
    replay::Log(QString("QEventLogger saved replay assets objects=%1 folder=").arg(objects) + folder);
    return pictures + objects > 0 ? "OK" : "FAIL nothing was written";
}

/// Windows have their frame from the desktop, so no recorded event can close them.
QByteArray QEventLogger::CloseWindow(const QString& name) {
    QStringList open;
    for (QWidget* const window : QApplication::topLevelWidgets()) {
        if (!window->isVisible()) continue;
        if (window->objectName() == name || window->metaObject()->className() == name) {
            if (QApplication::activeModalWidget() && !window->isModal())
                return "FAIL a dialog keeps " + name.toUtf8() + " open";
            // Closes from the event loop, after the answer has been written.
            QTimer::singleShot(0, window, &QWidget::close);
            return "OK";
        }
        open << (window->objectName().isEmpty() ? window->metaObject()->className() : window->objectName());
    }
    return "FAIL no window " + name.toUtf8() + "; open: " + open.join(", ").toUtf8();
}

/// A script goes on where the replay halts. It hears nothing until the replay halts again or ends.
QByteArray QEventLogger::Append(const QByteArray& json, QTcpSocket& socket) {
    if (!m_isReplaying) return "FAIL no replay is under way";
    if (m_script) return "FAIL another script is running";
    const QJsonDocument document = QJsonDocument::fromJson(json);
    const auto more = recording::ParseRecording(document);
    if (!more) return "FAIL " + QByteArray::fromStdString(more.error().text);
    // A pause at the end that hasn't been reached would halt the replay before the new events. If
    // the replay already stands at a marker, the timeline keeps it.
    if (!m_run.pausedAtMarker && !m_timeline.isEmpty() && m_timeline.last().event.type == recording::ReplayPause)
        m_timeline.removeLast();
    m_timeline += more->timeline;
    QEventLoggerFileDialog::AddReplayDialogs(document["fd"].toArray());
    // Set before resuming, because TellScript does nothing without it.
    m_script = &socket;
    ResumeReplayFromPauseMarker();
    return {};
}

void QEventLogger::TellScript() {
    if (!m_script) return;
    m_script->write(m_failureReason.isEmpty() ? "OK" : FinishedAnswer());
    // Frees the place, as Append refuses a second script while one is set.
    m_script.clear();
}
