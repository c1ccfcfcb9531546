// What the server tells the user, and the logs that he lets it have.

#include <QDialog>
#include <QJsonArray>
#include <QJsonDocument>
#include <QPushButton>
#include <QTextBrowser>
#include <QVBoxLayout>

#include "VexelOpen/browser/cloud/BrowserCloud.h"
#include "VexelOpen/browser/cloud/ChatDialog.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/study/ForEach.h"
#include "cloud/calls.h"
#include "foundation/cloud/ProductionOrders.h"
#include "foundation/jobs/RunWithProgress.h"
#include "foundation/log/xLogger.h"
#include "foundation/reports/privacy.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/Named.h"
#include "foundation/widgets/ScreenScale.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"

namespace {

// The messages of all studies are merged into one list by date, so each has to carry the name of
// its patient along.
struct Notice {
    QString patient;
    ssc::ChatMessage message;
};

void Show(const QList<Notice>& notices, QWidget* parent) {
    QDialog dialog(parent);
    dialog.setObjectName("notificationsDialog");
    dialog.setWindowTitle(BrowserCloud::tr("Notifications"));
    auto* const column = new QVBoxLayout(&dialog);
    column->setContentsMargins(20, 16, 20, 16);
    column->setSpacing(12);
    auto* const view = Named(new QTextBrowser, "messages");
    QString text;
    for (const auto& [patient, message] : notices) text += ChatText(message, patient + " // " + message.fromUser);
    view->setHtml(text.isEmpty() ? BrowserCloud::tr("There are no notifications.") : text);
    column->addWidget(view);
    auto* const close = Named(new QPushButton(BrowserCloud::tr("Close")), "closeButton");
    column->addWidget(close, 0, Qt::AlignRight);
    QObject::connect(close, &QPushButton::clicked, &dialog, &QDialog::accept);
    dialog.resize(adjustSz({760, 620}));
    // The window behind stays dimmed as long as this object lives. It needs a name, since a
    // temporary would be gone before the dialog is shown.
    const auto dimmed = xBackgroundOverlay::ShowScoped(parent, 0.5);
    dialog.exec();
}

/// One line in each text. Names, paths and passwords stay here.
QString Cleaned(const std::string& lines) {
    // The input is a JSON array of strings. Text that isn't an array gives "[]", and an entry that
    // isn't a string is handled as an empty one.
    QJsonArray clean;
    for (const QJsonValue& line : QJsonDocument::fromJson(QByteArray::fromStdString(lines)).array())
        clean << WithoutPrivateParts(line.toString());
    return QJsonDocument(clean).toJson(QJsonDocument::Compact);
}

}  // namespace

void BrowserCloud::showNotifications() {
    // Ids and names are copied first, so that the job doesn't touch the models. The position ties
    // the lists together: chats[i] belongs to studies[i].
    QList<std::pair<QString, QString>> studies;
    for (const StudyModel* const study : m_list.database().getStudies())
        if (study->isInCloud()) studies << std::pair(study->studyInstanceUID(), study->patientName());
    // The server tells them by patient. Most of the time goes into waiting for it.
    std::vector<QList<ssc::ChatMessage>> chats(static_cast<std::size_t>(studies.size()));
    // Each call writes only to its own place in a vector that already has its full size. So calls
    // that run side by side need no lock for the results.
    const auto fetch = [&](std::size_t i) -> Status {
        auto messages = m_client.Run(ssc::calls::Chat(studies[int(i)].first));
        if (!messages) return tl::unexpected(messages.error());
        chats[i] = std::move(*messages);
        return {};
    };
    const Status read =
        RunWithProgress(tr("Notifications"), [&](Job& job) { return ForEach(chats.size(), fetch, job); });
    // After a failure or a cancel no dialog opens, rather than one with an incomplete list.
    if (!Succeeded(read, tr("Notifications"), m_window)) return;
    QList<Notice> notices;
    for (std::size_t i = 0; i < chats.size(); ++i)
        for (const ssc::ChatMessage& message : chats[i])
            if (message.type == ssc::ChatMessage::Notification) notices << Notice{studies[int(i)].second, message};
    // The oldest comes first. Messages with the same date keep the order in which the studies were
    // listed.
    std::stable_sort(notices.begin(), notices.end(),
                     [](const Notice& a, const Notice& b) { return a.message.date < b.message.date; });
    Show(notices, m_window);
}

// The remembered setting changes only once the server has confirmed it. After a failure
// m_getsMails still says what the server last accepted.
void BrowserCloud::SetMails(bool wanted) {
    m_client.Start<void>(ssc::calls::SetUserParameter("receiveEmailNotifications", wanted ? "true" : "false"), this,
                         [=, this](const Status& set) {
                             if (Succeeded(set, tr("Receive email notifications"), m_window)) m_getsMails = wanted;
                         });
}

// At most one count is on its way. Calls that come in the meantime only leave a mark: three of
// them during one request lead to a single further count.
void BrowserCloud::CountOrderMessages() {
    if (!m_versions) return;
    // Whatever happens while the server counts needs one more count.
    if (std::exchange(m_isCounting, true)) {
        m_countsAgain = true;
        return;
    }
    // The captured versions stand for the session that asked. If the user has logged out or
    // changed the account since, the number is dropped. The counting mark is cleared before that
    // test, so that a failed or outdated answer doesn't block later counts.
    m_client.Start<int>(ssc::calls::OrderMessages(), this, [=, this, versions = m_versions](const Result<int>& count) {
        m_isCounting = false;
        if (versions == m_versions && count) {
            m_orderMessages = *count;
            ShowUser();
        }
        // This needs m_isCounting to be false already, or the new call would only set the mark
        // again.
        if (std::exchange(m_countsAgain, false)) CountOrderMessages();
    });
}

void BrowserCloud::FollowLogs() {
    // What is pending when the user forbids it stays here, too.
    m_uploadsLogs = ReadIntegerSetting("Cloud", "UploadLogs", 0) != 0;
    // The flag is already false here, so the condition given to the sink below refuses, too, while
    // the sink is being taken down.
    if (!m_uploadsLogs) return logging::xLogger::CleanupServerSink();
    // The first function sends the cleaned lines and drops the result, so a failed upload isn't
    // reported. The second tells whether sending is possible now: it needs both the permission and
    // an open session.
    logging::xLogger::InitializeServerSink(
        [this](const std::string& lines) { (void)m_client.Run(ssc::calls::AddLogs(Cleaned(lines))); },
        [this] { return m_uploadsLogs && m_client.isSessionOpen(); });
}

BrowserCloud::~BrowserCloud() {
    // The order hooks and the log sink hold a pointer to this object, so both must be gone before
    // its members are.
    ProductionOrders::installed() = {};
    m_uploadsLogs = false;
    logging::xLogger::CleanupServerSink();
}
