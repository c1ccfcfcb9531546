/*
 * Checks the commands that a script sends to the recorder, the options that go with a recording,
 * and the rule for installing recorders. The command tests compare the short text that comes back
 * and look at a widget or a file where the command should have an effect. The options test and the
 * installing test call the code directly, the latter without the fixture because it creates its
 * own recorders.
 */
#include <QDir>
#include <QLabel>
#include <QLineEdit>
#include <QNetworkInterface>

#include "foundation/paths/folders.h"
#include "foundation/recorder/ReplayOptions.h"
#include "foundation/recorder/installEventLogger.h"
#include "foundation/recorder/tests/RecorderTest.h"
#include "foundation/settings/xIni.h"

namespace {

class Automation : public RecorderTest {};

}  // namespace

TEST_F(Automation, ReportsAReplayFromLoadToEnd) {
    // The explicit length keeps the four null bytes, so this is a name of eight bytes that must
    // still be taken as ping.
    EXPECT_EQ(Ask(QByteArray("ping\0\0\0\0", 8)), "OK");
    EXPECT_EQ(Ask("finished"), "OK");
    EXPECT_EQ(Ask("play"), "OK");  // nothing
    EXPECT_EQ(Ask("load", "/nowhere.json"), "FAIL");
    EXPECT_EQ(Ask("load",
                  " " + Save(RecorderTest::Recording({QJsonObject{{"e", 4}}, QJsonObject{{"e", 4}}})).toUtf8() + "\n"),
              "OK");
    // Two entries are loaded and none is played yet, hence 0 and 2.
    EXPECT_EQ(Ask("finished"), "0 2");
    QWidget window;
    kit::Show(window, {100, 100});
    EXPECT_EQ(Ask("play"), "OK");
    QElapsedTimer clock;
    clock.start();
    while (recorder.IsReplaying() && clock.elapsed() < 5000) QApplication::processEvents(QEventLoop::AllEvents, 20);
    EXPECT_EQ(Ask("finished"), "OK");
    EXPECT_EQ(Ask("metrics_results"), "PROGRESS");
    EXPECT_EQ(Ask("compute_metrics"), "OK");
    // A finished result is handed out once; the next question gets PROGRESS again.
    EXPECT_EQ(Ask("metrics_results"), "OK");
    EXPECT_EQ(Ask("metrics_results"), "PROGRESS");
}

TEST_F(Automation, TakesWholeRequestsFromThisMachineOnly) {
    // Nine bytes are the two lengths and the p of ping, so the recorder has to wait for the rest.
    socket.write(Request("ping", "slow").left(9));
    socket.flush();
    kit::Settle();
    EXPECT_EQ(socket.bytesAvailable(), 0);
    socket.write(Request("ping", "slow").mid(9));
    EXPECT_EQ(Ask("ping"), "OKOK");

    for (const QHostAddress& address : QNetworkInterface::allAddresses()) {
        if (address.isLoopback() || address.protocol() != QAbstractSocket::IPv4Protocol) continue;
        QTcpSocket outside;
        outside.connectToHost(address, recorder.serverPort());
        EXPECT_FALSE(outside.waitForConnected(1000)) << address.toString().toStdString();
    }
    // Eight bytes are a full header, and each of these must cost the peer its connection: a name
    // of 2147483647 bytes, a body of that size, a body of -1, and "GET " read as the length
    // 1195725856.
    for (const char* const header :
         {"\x7f\xff\xff\xff\0\0\0\0", "\0\0\0\4\x7f\xff\xff\xff", "\0\0\0\4\xff\xff\xff\xff", "GET / HT"}) {
        QTcpSocket peer;
        peer.connectToHost("127.0.0.1", recorder.serverPort());
        ASSERT_TRUE(peer.waitForConnected(1000));
        peer.write(header, 8);
        peer.flush();
        kit::Settle();
        EXPECT_EQ(peer.state(), QAbstractSocket::UnconnectedState) << header;
    }
    EXPECT_EQ(Ask("ping"), "OK");
}

TEST_F(Automation, ShowsWhatIsOpenAndSavesIt) {
    QWidget window;
    window.setObjectName("TfrmTest");
    auto* const label = new QLabel("3 patients", &window);
    label->setObjectName("lblCount");
    auto* const password = new QLineEdit("secret", &window);
    password->setEchoMode(QLineEdit::Password);
    password->move(0, 40);
    kit::Show(window, {200, 100});
    const QByteArray widgets = Ask("widgets");
    EXPECT_TRUE(widgets.contains(R"("text":"3 patients")")) << widgets.constData();
    EXPECT_FALSE(widgets.contains("secret"));
    EXPECT_EQ(Ask("save_data", folder.filePath("out").toUtf8()), "OK");
    EXPECT_EQ(QImage(folder.filePath("out/TfrmTest.png")).size(), QSize(200, 100));
    EXPECT_EQ(Ask("close", "TfrmTest"), "OK");
    kit::Settle();
    EXPECT_FALSE(window.isVisible());
    EXPECT_EQ(Ask("save_data", folder.filePath("out").toUtf8()), "FAIL nothing was written");
}

TEST_F(Automation, ARecordingsOptionsHoldOnlyForItsReplay) {
    const QString home = folder.path() + "/home/";
    QDir().mkpath(home);
    const auto write = [](const QString& path, const char* text) {
        QFile file(path);
        ASSERT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(text);
    };
    write(home + "options.ini", "[Custom]\nLanguage=own\n");
    // These options belong to rec.json by name: _options.ini takes the place of .json in the same
    // folder.
    write(folder.filePath("rec_options.ini"), "[Custom]\nLanguage=recorded\n");
    SetLocalSettingsPath(home);
    InitSettingsEngine();
    const auto language = [] { return ReadStringSetting("Custom", "Language", "none"); };
    {
        ReplayOptions options(home);
        ASSERT_TRUE(options.Activate(folder.filePath("rec.json")));
        EXPECT_EQ(language().toStdString(), "recorded");
    }
    // Leaving the block destroyed the options object, which must bring back the user's own
    // settings.
    EXPECT_EQ(language().toStdString(), "own");
}

TEST(Installing, KeepsTheFirstRecorder) {
    auto* const first = new QEventLogger(qApp, qApp);
    installEventLogger(qApp, first);
    const QPointer<QEventLogger> second = new QEventLogger(qApp, nullptr);
    installEventLogger(qApp, second);
    EXPECT_TRUE(isEventLoggerInstalled(qApp));
    // The installer deletes the second recorder, which the QPointer shows by turning null.
    EXPECT_FALSE(second);
    delete first;
    // The mark sits on the application, which outlives this test, so it is taken back for tests
    // that follow.
    qApp->setProperty("eventLoggerInstalled", false);
}
