/*
 * Drives the report dialogs from question to upload against a small HTTP server in the same
 * process, and checks what arrives there. The crash handler works in a temporary folder with a
 * tiny project. Each test first registers what to do when a dialog opens and then makes the call
 * that opens it, because that call returns only after the dialog has closed.
 */
#include <gtest/gtest.h>

#include <QApplication>
#include <QCheckBox>
#include <QDialog>
#include <QFile>
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>

#include "foundation/reports/CrashHandler.h"
#include "foundation/reports/dialogs/CrashUploadProgressDialog.h"
#include "foundation/reports/dialogs/reportIssue.h"
#include "foundation/widgets/Look.h"
#include "testing/kit/screen.h"

namespace {

/// Takes one upload and answers with `status`.
class Server : public QTcpServer {
public:
    explicit Server(const QByteArray& status) {
        // No port is given, so the system picks a free one, which Address() reads back.
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, [this, status] {
            QTcpSocket* socket = nextPendingConnection();
            connect(socket, &QTcpSocket::readyRead, [this, socket, status] {
                received += socket->readAll();
                // The request arrives in pieces. A multipart body ends with its boundary followed
                // by "--" and a line break, so the answer waits for that.
                if (!received.endsWith("--\r\n")) return;
                socket->write("HTTP/1.1 " + status + "\r\nContent-Length: 0\r\nConnection: close\r\n\r\n");
                socket->disconnectFromHost();
            });
        });
    }
    QString Address() const { return QString("http://127.0.0.1:%1").arg(serverPort()); }
    QByteArray received;
};

struct ReportDialogs : testing::Test {
    QTemporaryDir dir;
    QWidget window;

    void SetUp() override {
        InstallLook(*qApp);
        InstallCrashPictures();
        kit::Show(window, {600, 400});
    }

    // Writes a project file of four bytes and makes it the current project. The caller must keep
    // the returned guard, since crash handling ends with it.
    auto Start(const QString& server) {
        auto guard = CrashHandler::initializeCrashHandler("Quvero", server, "test", "1", dir.path() + '/', {},
                                                          CrashHandler::HandlerScope::Application);
        QFile project(dir.filePath("case.pr"));
        EXPECT_TRUE(project.open(QIODevice::WriteOnly) && project.write("plan") == 4);
        CrashHandler::setCurrentProject(dir.filePath("case"), PlanOnly);
        return guard;
    }
};

}  // namespace

TEST_F(ReportDialogs, SendOnlyWhatTheUserAgreedTo) {
    // The run without the project shows that the missing name is due to the box and not to a
    // failed upload, as both runs must reach the server.
    for (const bool withProject : {false, true}) {
        Server server("200 OK");
        const auto guard = Start(server.Address());
        kit::WhenOpen("ReportIssueDialog", [&](QDialog& dialog) {
            dialog.findChild<QPlainTextEdit*>()->setPlainText("The crown is upside down.");
            dialog.findChild<QCheckBox*>("uploadProjectFilesCheckBox")->setChecked(withProject);
            kit::Save(dialog, "report-issue");
            dialog.findChild<QPushButton*>("btnOk")->click();
        });
        ReportIssue(&window);
        EXPECT_TRUE(server.received.startsWith("POST /upload-item/"));
        // A ZIP archive stores file names uncompressed, so the name can be found in the raw bytes.
        EXPECT_EQ(server.received.contains("case.pr"), withProject);
        // The screenshot box is never ticked in this test.
        EXPECT_FALSE(server.received.contains("active.png"));
    }
}

TEST_F(ReportDialogs, CancelSendsNothing) {
    Server server("200 OK");
    const auto guard = Start(server.Address());
    kit::WhenOpen("ReportIssueDialog", [](QDialog& dialog) { dialog.findChild<QPushButton*>("btnCancel")->click(); });
    ReportIssue(&window);
    // Gives an unwanted upload time to arrive before the check.
    kit::Settle(200);
    EXPECT_TRUE(server.received.isEmpty());
}

TEST_F(ReportDialogs, FailuresAreShown) {
    Server broken("500 No");
    // Two ways to fail: a server that answers with an error, and a plain HTTP address on another
    // host.
    for (const QString& address : {broken.Address(), QString("http://reports.example")}) {
        const auto guard = Start(address);
        CrashUploadProgressDialog dialog(&window);
        dialog.showDialog();
        kit::Save(dialog, "report-upload");
        bool told = false;
        kit::WhenOpen("showWarningDialog", [&](QDialog& message) {
            told = true;
            kit::Save(message, "report-failed");
            // Closing the message lets the error handler go on to close the upload dialog, which
            // ends the blocking call below with false.
            message.reject();
        });
        EXPECT_FALSE(dialog.uploadAttachmentsExec({{dir.filePath("case.pr").toStdString()}, "id"}));
        EXPECT_TRUE(told) << address.toStdString();
    }
}
