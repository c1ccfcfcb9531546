#pragma once

#include <QDialog>
#include <QNetworkAccessManager>
#include <QPointer>
#include <future>
#include <string>
#include <vector>

class QLabel;
class QNetworkReply;
class QProgressBar;
class QPushButton;

/// What a report sends: UTF-8 paths of files and folders, and the id under which it is filed.
struct XVexelProject {
    std::vector<std::string> files;
    std::string id;
};

/// Packs the files of a report and sends them to the report server, which has to be reached through
/// HTTPS. Show it only after the user has agreed.
class CrashUploadProgressDialog : public QDialog {
    Q_OBJECT

public:
    explicit CrashUploadProgressDialog(QWidget* parent);
    ~CrashUploadProgressDialog() override;

    void showDialog();
    /// True when the report has arrived. The user was told of a failure.
    bool uploadAttachmentsExec(XVexelProject project);
    void uploadAttachment(const QString& archivePath, const QString& reportId);

signals:
    void compressionFinished(const QString& archivePath, const QString& reportId);
    void error(const QString& error);

protected:
    void showEvent(QShowEvent* event) override;
    void reject() override;

private:
    void Finish();

    QNetworkAccessManager m_network;
    std::vector<std::future<void>> m_tasks;
    XVexelProject m_project;
    QString m_archive;
    QPointer<QNetworkReply> m_reply;
    QLabel* m_action;
    QProgressBar* m_bar;
    QPushButton* m_cancel;
};
