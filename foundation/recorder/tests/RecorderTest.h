/*
 * Talks to a recorder through its TCP port, as a script outside the program would. Ask() and
 * Play() build a request and hand it to Send(), which lets the application handle events until the
 * recorder, living on the same thread, has answered. Replay tests call Begin() first and then add
 * steps with Play(), which go out as one more recording. Files that a test needs are written by
 * Save() into a temporary folder that goes away with the fixture.
 */
#pragma once

#include <gtest/gtest.h>

#include <QApplication>
#include <QElapsedTimer>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <QtEndian>

#include "foundation/Context.h"
#include "foundation/recorder/QEventLogger.h"
#include "testing/kit/screen.h"

/// A recorder with its port, and a script that talks to it.
class RecorderTest : public testing::Test {
protected:
    RecorderTest() {
        qApp->installEventFilter(&recorder);
        socket.connectToHost("127.0.0.1", recorder.serverPort());
        EXPECT_TRUE(socket.waitForConnected(2000));
    }

    static QJsonObject Recording(const QJsonArray& timeline, const QJsonArray& dialogs = {}) {
        return {{"v", 6}, {"tl", timeline}, {"fd", dialogs}};
    }
    static QJsonObject Parse(const QByteArray& json) {
        const QJsonDocument document = QJsonDocument::fromJson(json);
        EXPECT_FALSE(document.isNull()) << json.constData();
        return document.object();
    }

    QString Save(const QJsonObject& recording, const QString& name = "recording.json") {
        QFile file(folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(QJsonDocument(recording).toJson());
        return file.fileName();
    }

    // Two big-endian 32-bit lengths come before the name and the body: "ping" with "slow" gives 0
    // 0 0 4, 0 0 0 4 and then pingslow, 16 bytes in all.
    static QByteArray Request(const QByteArray& name, const QByteArray& body) {
        const qint32 lengths[] = {qToBigEndian<qint32>(name.size()), qToBigEndian<qint32>(body.size())};
        return QByteArray(reinterpret_cast<const char*>(lengths), sizeof lengths) + name + body;
    }

    /// Handles events until there is an answer.
    QByteArray Ask(const QByteArray& name, const QByteArray& body = {}) { return Send(Request(name, body)); }
    // Takes whatever has arrived by then, so two answers can come back joined; after ten seconds
    // without one the result is empty.
    QByteArray Send(const QByteArray& request) {
        socket.write(request);
        QElapsedTimer clock;
        clock.start();
        while (!socket.bytesAvailable() && clock.elapsed() < 10'000)
            QApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents, 20);
        return socket.readAll();
    }

    /// Begins a replay that waits for steps.
    void Begin() {
        ASSERT_EQ(Ask("load", Save(Recording({QJsonObject{{"e", 7}}})).toUtf8()), "OK");
        ASSERT_EQ(Ask("play"), "OK");
    }
    /// The request that replays these entries, each an object in JSON.
    static QByteArray Steps(const std::vector<const char*>& entries, const QJsonArray& dialogs = {}) {
        QJsonArray timeline;
        for (const char* entry : entries) timeline.append(Parse(entry));
        // Ends on the waiting entry again, so that the replay stays open for more steps.
        timeline.append(QJsonObject{{"e", 7}});
        return Request("append", QJsonDocument(Recording(timeline, dialogs)).toJson());
    }
    QByteArray Play(const std::vector<const char*>& entries, const QJsonArray& dialogs = {}) {
        return Send(Steps(entries, dialogs));
    }

    Context context;
    QTemporaryDir folder;
    QEventLogger recorder{qApp, 0, nullptr};
    QTcpSocket socket;
};
