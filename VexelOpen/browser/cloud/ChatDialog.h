#pragma once

#include <QDialog>
#include <functional>

#include "cloud/records.h"
#include "foundation/Job.h"
#include "foundation/Result.h"

class QLineEdit;
class QPushButton;
class QTextBrowser;
namespace ssc {
class Client;
}

/// What those who see a patient in the cloud write each other about him.
class ChatDialog : public QDialog {
    Q_OBJECT
public:
    /// The patient's files, from which messages can take one along.
    struct Files {
        std::function<QString(const QString& name)> findPicture;  ///< empty when it isn't on this computer
        std::function<Status(const QString& path, Job& job)> send;
    };
    ChatDialog(ssc::Client& client, const ssc::Project& study, const QString& patient, Files files, QWidget* parent);

    /// Shows the messages as they are on the server.
    void Fetch();

private:
    void Attach();
    void Send();
    void Show(const QList<ssc::ChatMessage>& messages);

    ssc::Client& m_client;
    const QString m_study;
    const qint64 m_project;  ///< its number there
    int m_lastRead = 0;
    const Files m_files;
    QString m_attached;  ///< goes with the next message
    QTextBrowser* m_view;
    QLineEdit* m_text;
    QPushButton* m_attach;
};

/// As rich text. `picture`: a file to show below it, or empty.
QString ChatText(const ssc::ChatMessage& message, const QString& heading, const QString& picture = {});
