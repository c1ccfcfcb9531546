/*
 * Shows a study's chat as one rich text page and sends new messages, with a file if one is
 * attached. The constructor loads the messages, and so do a NEW_CHAT_MESSAGE signal from the
 * client and a successful send; each load replaces the whole page. An attached file is uploaded
 * first, through the callback the dialog was given, and the message then refers to it by name.
 * Messages that hold a JSON object are taken apart before they are shown, while others appear as
 * they were written.
 */
#include "VexelOpen/browser/cloud/ChatDialog.h"

#include <QFileDialog>
#include <QJsonDocument>
#include <QLabel>
#include <QLineEdit>
#include <QLocale>
#include <QPushButton>
#include <QScrollBar>
#include <QTextBrowser>
#include <QUrl>
#include <QVBoxLayout>

#include "cloud/Client.h"
#include "cloud/calls.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"

namespace {

/// One that came with a file is an object.
QJsonObject PartsOf(const ssc::ChatMessage& message) {
    // Plain text doesn't parse as JSON and gives an empty object, by which ChatText tells it from
    // a structured message.
    return QJsonDocument::fromJson(message.text.toUtf8()).object();
}

/// What the portal tells names a state, or has a title.
QString Told(const QJsonObject& parts) {
    // A state counts only together with one of the two known types. Otherwise the title is
    // returned, which may be empty; ChatText then falls back on the text and file name.
    const QString state = parts["state"].toString(), type = parts["type"].toString();
    if (!state.isEmpty() && type == "STEP_CHANGE") return ChatDialog::tr("Order step changed to: %1").arg(state);
    if (!state.isEmpty() && type == "STATUS_CHANGE") return ChatDialog::tr("Order status changed to: %1").arg(state);
    return parts["title"].toString();
}

}  // namespace

QString ChatText(const ssc::ChatMessage& message, const QString& heading, const QString& picture) {
    const QJsonObject parts = PartsOf(message);
    QString text = parts.isEmpty() ? message.text : Told(parts);
    // Either part may be missing. The trimming below removes the line break left over, so a lone
    // "jaw.png" gets no blank line above it.
    if (text.isEmpty()) text = parts["text"].toString() + '\n' + parts["imageName"].toString();
    const QString day = QLocale::system().toString(message.date.toLocalTime(), QLocale::ShortFormat);
    // The encoded URL keeps spaces and quotes in a path from breaking the attribute: "a b.png"
    // becomes "a%20b.png".
    const QString shown = picture.isEmpty()
                              ? QString()
                              : "<br><img width=\"320\" src=\"" + QUrl::fromLocalFile(picture).toEncoded() + "\">";
    // Escaping has to come before the line breaks are replaced, or the inserted tags would be
    // shown as text.
    return "<p><b>" + heading.toHtmlEscaped() + "</b> " + day + "<br>" +
           text.trimmed().toHtmlEscaped().replace('\n', "<br>") + shown + "</p>";
}

ChatDialog::ChatDialog(ssc::Client& client, const ssc::Project& study, const QString& patient, Files files,
                       QWidget* parent)
    : QDialog(parent),
      m_client(client),
      m_study(study.name),
      m_project(study.id),
      m_files(std::move(files)),
      m_view(Named(new QTextBrowser, "messages")),
      m_text(Named(new QLineEdit, "messageText")),
      m_attach(Named(new QPushButton(tr("Attach")), "attachButton")) {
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
    row->addWidget(m_attach);
    row->addWidget(send);
    row->addWidget(close);
    // Enter in the text field sends. The other two buttons give up autoDefault, since a focused
    // one would otherwise take Enter over.
    send->setDefault(true);
    close->setAutoDefault(false);
    m_attach->setAutoDefault(false);
    connect(m_attach, &QPushButton::clicked, this, &ChatDialog::Attach);
    resize(adjustWidth(640), adjustHeight(560));
    connect(send, &QPushButton::clicked, this, &ChatDialog::Send);
    connect(close, &QPushButton::clicked, this, &QDialog::accept);
    // Looks at the type alone, so news of a message in another study reloads this chat too.
    connect(&client, &ssc::Client::told, this, [this](const QString& type) {
        if (type == "NEW_CHAT_MESSAGE") Fetch();
    });
    Fetch();
}

void ChatDialog::Fetch() {
    const auto show = [this](const Result<QList<ssc::ChatMessage>>& messages) {
        // A failure takes the place of the messages in the view and leaves m_lastRead as it was.
        messages ? Show(*messages) : m_view->setPlainText(QString::fromStdString(messages.error().text));
    };
    m_client.Start<QList<ssc::ChatMessage>>(ssc::calls::Chat(m_study), this, show);
}

void ChatDialog::Attach() {
    const QString file = QFileDialog::getOpenFileName(
        this, tr("Select filename"), ReadStringSetting("MainSettings", "AddObjectPath", {}),
        tr("Pictures, 3D files, documents") + " (*.png *.jpg *.jpeg *.bmp *.stl *.ply *.obj *.off *.x3d *.pdf *.zip)");
    // Cancelling keeps a file that was chosen earlier.
    if (file.isEmpty()) return;
    m_attached = file;
    m_attach->setText(QFileInfo(file).fileName());
}

void ChatDialog::Send() {
    const QString text = m_text->text().trimmed(), name = QFileInfo(m_attached).fileName();
    // A file without text is enough for a message, and so is text without a file.
    if (text.isEmpty() && name.isEmpty()) return;
    if (!name.isEmpty()) {
        // The upload comes before the message that names the file. If it fails, no message is
        // sent, and the text and attachment stay for another try.
        const Status sent = RunWithProgress(tr("Upload"), [this](Job& job) { return m_files.send(m_attached, job); });
        if (!Succeeded(sent, windowTitle(), this)) return;
    }
    // Locked until the answer is there, because success clears the field and would take newly
    // typed words with it.
    m_text->setEnabled(false);
    const auto call =
        name.isEmpty() ? ssc::calls::AddToChat(m_study, text) : ssc::calls::AddFileToChat(m_study, text, name);
    m_client.Start<void>(call, this, [this](const Status& sent) {
        m_text->setEnabled(true);
        m_text->setFocus();
        // What didn't arrive can be sent again.
        if (!Succeeded(sent, windowTitle(), this)) return;
        m_text->clear();
        m_attached.clear();
        m_attach->setText(tr("Attach"));
        Fetch();
    });
}

void ChatDialog::Show(const QList<ssc::ChatMessage>& messages) {
    QString shown;
    for (const ssc::ChatMessage& message : messages) {
        // Empty for plain messages. If the picture isn't on this computer, the message still shows
        // its file name.
        const QString file = PartsOf(message)["imageName"].toString();
        shown += ChatText(message, message.fromUser, file.isEmpty() ? QString() : m_files.findPicture(file));
    }
    // Relies on the newest message being last. With m_lastRead at 40, a last id of 41 is reported
    // once; loading the same list again sends nothing.
    if (!messages.isEmpty() && messages.back().id > m_lastRead) {
        m_lastRead = messages.back().id;
        // Without it the messages count as new once more, which harms nobody.
        m_client.Start<void>(ssc::calls::SetChatRead(m_project, m_lastRead), this, [](const Status&) {});
    }
    m_view->setHtml(shown.isEmpty() ? tr("There are no messages yet.") : shown);
    // Has to follow setHtml, as the scroll bar's maximum depends on the new content.
    m_view->verticalScrollBar()->setValue(m_view->verticalScrollBar()->maximum());
}
