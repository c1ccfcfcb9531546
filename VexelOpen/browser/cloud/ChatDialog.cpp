#include "VexelOpen/browser/cloud/ChatDialog.h"

#include <QJsonDocument>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPushButton>
#include <QScrollBar>
#include <QTextBrowser>
#include <QVBoxLayout>

#include "cloud/Client.h"
#include "cloud/calls.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

ChatDialog::ChatDialog(ssc::Client& client, const QString& study, const QString& patient, QWidget* parent)
    : QDialog(parent),
      m_client(client),
      m_study(study),
      m_view(Named(new QTextBrowser, "messages")),
      m_text(Named(new QLineEdit, "messageText")) {
    setObjectName("chatDialog");
    setWindowTitle(tr("Chat"));
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(20, 16, 20, 16);
    column->setSpacing(12);
    column->addWidget(new QLabel(patient));
    column->addWidget(m_view, 1);
    auto* const row = new QHBoxLayout;
    column->addLayout(row);
    m_text->setPlaceholderText(tr("Write a message"));
    auto* const send = Named(new QPushButton(tr("Send")), "sendButton");
    auto* const close = Named(new QPushButton(tr("Close")), "closeButton");
    row->addWidget(m_text, 1);
    row->addWidget(send);
    row->addWidget(close);
    send->setDefault(true);
    close->setAutoDefault(false);
    resize(adjustWidth(640), adjustHeight(560));
    connect(send, &QPushButton::clicked, this, &ChatDialog::Send);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    connect(&client, &ssc::Client::told, this, [this](const QString& type) {
        if (type == "NEW_CHAT_MESSAGE") Fetch();
    });
    Fetch();
}

void ChatDialog::Fetch() {
    const auto show = [this](const Result<QList<ssc::ChatMessage>>& messages) {
        messages ? Show(*messages) : m_view->setPlainText(QString::fromStdString(messages.error().text));
    };
    m_client.Start<QList<ssc::ChatMessage>>(ssc::calls::Chat(m_study), this, show);
}

void ChatDialog::Send() {
    const QString text = m_text->text().trimmed();
    if (text.isEmpty()) return;
    m_text->setEnabled(false);
    m_client.Start<void>(ssc::calls::AddToChat(m_study, text), this, [this](const Status& sent) {
        m_text->setEnabled(true);
        m_text->setFocus();
        // What didn't arrive can be sent again.
        if (!Succeeded(sent, windowTitle(), this)) return;
        m_text->clear();
        Fetch();
    });
}

void ChatDialog::Show(const QList<ssc::ChatMessage>& messages) {
    QString shown;
    for (const ssc::ChatMessage& message : messages) {
        // One with a picture is an object.
        const QJsonObject parts = QJsonDocument::fromJson(message.text.toUtf8()).object();
        const QString text =
            parts.isEmpty() ? message.text : parts["text"].toString() + '\n' + parts["imageName"].toString();
        const QString day = QLocale::system().toString(message.date.toLocalTime(), QLocale::ShortFormat);
        shown += "<p><b>" + message.fromUser.toHtmlEscaped() + "</b> " + day + "<br>" +
                 text.trimmed().toHtmlEscaped().replace('\n', "<br>") + "</p>";
    }
    m_view->setHtml(shown.isEmpty() ? tr("There are no messages yet.") : shown);
    m_view->verticalScrollBar()->setValue(m_view->verticalScrollBar()->maximum());
}
