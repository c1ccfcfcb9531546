/*
 * Gives each test a fresh home folder and a cloud server process of its own. SetUp starts the
 * Python server and reads the port from the first line that it prints; m_address is built from
 * that, so SignIn and Expect work only afterwards. TearDown closes the server's input and waits
 * for its end.
 */
#pragma once

#include <gtest/gtest.h>

#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

#include "cloud/Client.h"
#include "foundation/Context.h"
#include "foundation/paths/Paths.h"

/// A home of its own and a server that does what the test wants.
class CloudTest : public testing::Test {
protected:
    void SetUp() override {
        if (!QCoreApplication::instance()) {
            // QCoreApplication keeps a reference to the count and uses the arguments for as long
            // as it lives, so they are static like the application itself.
            static int count = 1;
            static char name[] = "cloud_tests", *arguments[] = {name};
            static QCoreApplication application(count, arguments);
        }
        m_context.paths().setHome(m_home.path() + '/');
        m_server.start("python3", {"-B", QUVERO_CLOUD_SERVER});
        ASSERT_TRUE(m_server.waitForReadyRead(20000)) << m_server.errorString().toStdString();
        m_address = QString("http://127.0.0.1:%1/api/").arg(QString(m_server.readLine()).trimmed());
    }
    void TearDown() override {
        m_server.closeWriteChannel();
        m_server.waitForFinished();
    }

    QString At(const QString& path) const { return m_home.filePath(path); }
    void SignIn(ssc::Client& client, const QString& user = "a@clinic.test") {
        const Status open = client.Open({m_address, user, "secret", {}});
        ASSERT_TRUE(open) << open.error().text;
    }
    /// What goes wrong with the next request, as the server describes it.
    void Expect(const QJsonObject& fault) {
        // A client of its own asks for the fault, so the one under test keeps its session and
        // sends nothing extra.
        ssc::Client other;
        SignIn(other, "b@clinic.test");
        const ssc::Call<void> call{{"fault", true, {}, QJsonValue(fault), {}, {}}, &ssc::ReadNothing};
        ASSERT_TRUE(other.Run(call));
    }

    Context m_context;
    QTemporaryDir m_home;
    QProcess m_server;
    QUrl m_address;
};
