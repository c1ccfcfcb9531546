#pragma once

#include <QDialog>

#include "cloud/records.h"

class QLineEdit;
class QTextBrowser;
namespace ssc {
class Client;
}

/// What those who see a patient in the cloud write each other, and what the server tells them there. News appear while
/// it is open.
class ChatDialog : public QDialog {
    Q_OBJECT
public:
    ChatDialog(ssc::Client& client, const QString& study, const QString& patient, QWidget* parent);

private:
    void Fetch();
    void Send();
    void Show(const QList<ssc::ChatMessage>& messages);

    ssc::Client& m_client;
    const QString m_study;
    QTextBrowser* m_view;
    QLineEdit* m_text;
};
