/*
 * Tests the client against the fixture's server: signing in, the texts of failures, redirects, the
 * line that brings news, and cancelling. Where a failure is needed, Expect prepares it just before
 * the call that shall meet it. The tests then look at the error and, where it matters, at what
 * became of the session.
 */
#include <QElapsedTimer>
#include <thread>

#include "cloud/calls.h"
#include "cloud/tests/Server.h"

using namespace ssc;

namespace {
QElapsedTimer Started() {
    QElapsedTimer time;
    time.start();
    return time;
}
}  // namespace

TEST_F(CloudTest, SignsInAndForgetsTheSessionThatTheServerEnded) {
    Client client;
    const auto wrong = client.Open({m_address, "a@clinic.test", "wrong", {}});
    ASSERT_FALSE(wrong);
    EXPECT_EQ(wrong.error().text, "Not authenticated. Check username/password");
    EXPECT_FALSE(client.Run(calls::KnownUsers()));

    SignIn(client);
    EXPECT_EQ(client.getSessionUser().name, "Dr. A");
    EXPECT_EQ(client.Run(calls::KnownUsers())->at(0).username, "b@clinic.test");
    // The 401 meets a call that would otherwise succeed. The client must then close its session by
    // itself.
    Expect({{"path", "project"}, {"status", 401}});
    EXPECT_FALSE(client.Run(calls::Projects(1, 10)));
    EXPECT_FALSE(client.isSessionOpen());
}

TEST_F(CloudTest, TellsWhatWentWrong) {
    Client client;
    SignIn(client);
    const std::pair<QJsonObject, const char*> faults[] = {
        {{{"body", "<html>"}}, "The server's answer can't be read."},
        {{{"status", 500}}, "The server has refused this (500)."},
        {{{"cut", 0.5}}, "The connection to the server was lost."},
        {{{"status", 302}, {"redirect", "http://pages.test/"}}, "There is no safe connection to the server."}};
    // Binding by value copies the pair, so the path can be added to a fault although the table is
    // const.
    for (auto [fault, text] : faults) {
        fault["path"] = "project";
        Expect(fault);
        const auto page = client.Run(calls::Projects(1, 10));
        ASSERT_FALSE(page) << text;
        EXPECT_EQ(page.error().text, text);
    }
    const auto read = client.Open({QUrl("http://clinic.test/api/"), "a", "secret", {}});
    ASSERT_FALSE(read);
    EXPECT_EQ(read.error().text, "There is no safe connection to the server.");
}

TEST_F(CloudTest, ShowsTheSessionToNobodyElse) {
    Client client;
    SignIn(client);
    QProcess other;
    other.start("python3", {"-B", QUVERO_CLOUD_SERVER});
    ASSERT_TRUE(other.waitForReadyRead(20000));
    const QString elsewhere = QString("http://127.0.0.1:%1/api/").arg(QString(other.readLine()).trimmed());
    // The first server sends the client on to the second one, where nobody has signed in.
    Expect({{"path", "project"}, {"status", 302}, {"redirect", elsewhere + "project/slim"}});
    EXPECT_FALSE(client.Run(calls::Projects(1, 10)));  // that one knows no session
    const Call<QString> seen{{elsewhere + "seen", false, {}, {}, {}, {}},
                             [](const Answer& answer) -> Result<QString> { return QString(answer.body); }};
    SignIn(client);
    const QString requests = *client.Run(seen);
    // Shows that the redirect was followed at all; otherwise the missing "Bearer" below would
    // prove nothing.
    EXPECT_TRUE(requests.contains("project/slim")) << requests.toStdString();
    EXPECT_FALSE(requests.contains("Bearer")) << requests.toStdString();
    other.closeWriteChannel();
    other.waitForFinished();
}

TEST_F(CloudTest, HearsOfChangesAlsoAfterTheLineWasLost) {
    Client client, other;
    QStringList heard;
    int lines = 0;
    QObject::connect(&client, &Client::told, [&](const QString& type, const QJsonObject& message) {
        heard << type + ' ' + message["data"].toObject()["name"].toString();
    });
    // Adding the bool counts only the times the line came up: alive, lost and alive again gives 2.
    QObject::connect(&client, &Client::lineChanged, [&](bool isAlive) { lines += isAlive; });
    const auto wait = [](const auto& until) {
        // No event loop runs in the test, so events are handled here until the condition holds or
        // 10 seconds have passed.
        for (QElapsedTimer time = Started(); !until() && time.elapsed() < 10000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        return until();
    };
    SignIn(client);
    SignIn(other);
    // The line must be up before the other client changes something, or the message could be
    // missed.
    ASSERT_TRUE(wait([&] { return lines == 1; }));
    ASSERT_TRUE(other.Run(calls::CreateProject("study", {})));
    ASSERT_TRUE(other.Run(calls::RemoveFile("study", "none")));
    // The whole list is compared, so another message ahead of this one would let the wait run out.
    EXPECT_TRUE(wait([&] { return heard == QStringList("PROJECT_FILE_DELETED study"); })) << heard.size();

    const Call<void> hangUp{{"hangup", true, {}, QJsonValue(QJsonObject()), {}, {}}, &ReadNothing};
    ASSERT_TRUE(other.Run(hangUp));
    EXPECT_TRUE(wait([&] { return lines == 2; }));
}

TEST_F(CloudTest, StopsASlowCallAtOnce) {
    Client client;
    SignIn(client);
    Expect({{"path", "project"}, {"delay", 5}});
    Job job;
    std::thread user([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        job.Cancel();
    });
    const QElapsedTimer time = Started();
    const auto page = client.Run(calls::Projects(1, 10), job);
    // Joined before the first ASSERT, which may leave the function: destroying a thread that is
    // still joinable ends the program.
    user.join();
    ASSERT_FALSE(page);
    EXPECT_EQ(page.error().kind, Failure::Kind::Cancelled);
    // Cancel comes after about 200 ms, so the limit leaves room for a busy machine but not for
    // waiting until the delayed answer arrives.
    EXPECT_LT(time.elapsed(), 1000);
}
