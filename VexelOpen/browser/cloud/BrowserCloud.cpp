/*
 * Ties the study browser to the server through one shared session. Construction installs the hooks
 * for help and planner, then subscribes to changes of session and line and to server messages. A
 * change of session drops the cloud's studies and previews and, if one is open, loads the list
 * page by page; later messages merge single changes or start that pass again. `m_versions` also
 * serves as the mark of the current session: fetches of pages and previews capture the pointer,
 * and their answers are dropped once it differs.
 */
#include "VexelOpen/browser/cloud/BrowserCloud.h"

#include <QApplication>
#include <QDesktopServices>
#include <QMenu>

#include "VexelOpen/browser/cloud/ChatDialog.h"
#include "VexelOpen/browser/cloud/CloudLoginForm.h"
#include "VexelOpen/browser/cloud/ProgramAssets.h"
#include "VexelOpen/browser/list/PatientList.h"
#include "VexelOpen/browser/models/FileItemModel.h"
#include "VexelOpen/browser/models/PLManager.h"
#include "VexelOpen/browser/models/QVPatientsProjectDatabase.h"
#include "VexelOpen/browser/models/StudyModel.h"
#include "VexelOpen/browser/portals/PortalDialog.h"
#include "VexelOpen/browser/settings/Languages.h"
#include "VexelOpen/study/TLoader.h"
#include "VexelOpen/study/studyNames.h"
#include "cloud/calls.h"
#include "cloud/transfers/ProjectTransfer.h"
#include "foundation/cloud/DrillReports.h"
#include "foundation/cloud/HelpSupportUtil.h"
#include "foundation/cloud/OnlineLibraries.h"
#include "foundation/crypto/ProtectedValues.h"
#include "foundation/paths/server.h"
#include "foundation/reports/CrashHandler.h"
#include "foundation/settings/xIni.h"
#include "foundation/widgets/HelpMenu.h"
#include "foundation/widgets/Succeeded.h"
#include "foundation/widgets/xBackgroundOverlay.h"

namespace {

/// The help entries of all windows ask the server for their pages.
void InstallHelp() {
    HelpServices& help = HelpSupportUtil::services();
    help.sessionUser = [](ssc::Client* client) -> std::optional<HelpServices::User> {
        if (!client->isSessionOpen()) return std::nullopt;
        const ssc::User user = client->getSessionUser();
        return HelpServices::User{user.username.toStdString(), user.isElearningEnabled,
                                  user.elearningURL.toStdString()};
    };
    help.requestLink = [](ssc::Client* client, const ServerLinkRequest& request, auto answer) {
        static const QMap<int, QString> kinds = {{ServerLinkRequest::Elearning, "ELEARNING"},
                                                 {ServerLinkRequest::HelpdeskTicket, "HELPDESK_TICKET"},
                                                 {ServerLinkRequest::VideoTutorial, "VIDEO_TUTORIAL"},
                                                 {ServerLinkRequest::RemoteSupport, "REMOTE_SUPPORT"}};
        QJsonObject wanted{{"kind", kinds[request.kind]}};
        if (request.usesEditionStyle) wanted["style"] = "DEFAULT";
        if (request.username) wanted["username"] = QString::fromStdString(*request.username);
        if (request.versionCommit) wanted["versionCommit"] = QString::fromStdString(*request.versionCommit);
        // A failed request reaches `answer` as an empty string, so the receiver has one case to
        // test for.
        client->Start<QString>(ssc::calls::ServerLink(wanted), qApp,
                               [answer](const Result<QString>& address) { answer(address.value_or(QString())); });
    };
    help.followLine = [](ssc::Client* client, QObject* context, const std::function<void(bool)>& tell) {
        // Subscribing comes first and the present state is told right after, so the receiver
        // needn't wait for the first change. The connection ends with `context`.
        QObject::connect(client, &ssc::Client::lineChanged, context, tell);
        tell(client->isLineAlive());
    };
    help.showError = [](const QString& message, const QString& title, QWidget* parent) {
        xError::ShowError(message, title, false, parent ? parent : frmmainform.data());
    };
}

/// The planner asks the server through the browser's session.
void InstallPlannerServices(ssc::Client& client) {
    DrillReports& reports = DrillReports::installed();
    // These hooks hold `client` by reference and stay in an object shared by the program, so the
    // client has to outlive every use of them.
    reports.isOnline = [&client] { return client.isSessionOpen(); };
    reports.send = [&client](const QString& file, const QString& patient, Job& job) -> Status {
        const Result<QString> page = client.Run(ssc::calls::AddDrillReport(file, patient), job);
        if (!page) return tl::unexpected(page.error());
        // The job may run in another thread; invoking through `qApp` opens the page in the GUI
        // thread. The address is copied into the closure because `page` ends with this call. The
        // report counts as sent whether or not a page opens.
        if (IsSafeAddress(*page)) QMetaObject::invokeMethod(qApp, [page = *page] { QDesktopServices::openUrl(page); });
        return {};
    };
    OnlineLibraries& libraries = OnlineLibraries::installed();
    libraries.isOnline = [&client] { return client.isSessionOpen(); };
    libraries.catalogue = [&client](Job& job) { return client.Run(ssc::calls::LibraryCatalogue(), job); };
    libraries.mesh = [&client](quint64 id, Job& job) { return client.Run(ssc::calls::LibraryMesh(id), job); };
    libraries.assets = [&client](Job& job) {
        auto libraries = client.Run(ssc::calls::Assets(), job);
        // Archives named by ProgramAssets() are taken out, so callers see just the remaining ones.
        // An error is passed on unchanged.
        if (libraries)
            for (const QString& archive : ProgramAssets()) libraries->remove(archive);
        return libraries;
    };
    libraries.fetchAsset = [&client](const QString& name, const QString& target, Job& job) {
        return client.Run(ssc::calls::FetchAsset(name, target), job);
    };
}

}  // namespace

BrowserCloud::BrowserCloud(ssc::Client& client, TDatabase& database, PatientList& list, TLoader& loader,
                           QWidget* window)
    : QObject(window),
      m_client(client),
      m_transfers(list.transfers()),
      m_database(database),
      m_list(list),
      m_loader(loader),
      m_window(window) {
    InstallHelp();
    InstallPlannerServices(client);
    ServePlanner();
    FollowLogs();
    connect(&list, &PatientList::studySelectionChanged, this, &BrowserCloud::FetchPreviews);
    // Queued, so FollowSession() runs from the event loop after the code that changed the session
    // has returned, and reads the state that holds by then.
    connect(&client, &ssc::Client::sessionChanged, this, &BrowserCloud::FollowSession, Qt::QueuedConnection);
    connect(&client, &ssc::Client::signedOut, this, [this] {
        // The message waits until no loading runs and no modal dialog is open, so it doesn't
        // appear on top of either.
        WhenIdle([this] {
            xError::ShowError(tr("This user has logged in from another location. You will now be logged out."),
                              tr("Session logged out"), false, m_window);
        });
    });
    connect(&client, &ssc::Client::told, this, &BrowserCloud::Hear);
    connect(&client, &ssc::Client::lineChanged, this, [this](bool isAlive) {
        // Without a session the label belongs to FollowSession(), so a change of the line leaves
        // it alone. With one, ShowUser() replaces "Reconnecting" by the name again.
        if (!m_client.isSessionOpen()) return;
        if (!isAlive) emit stateChanged(tr("Reconnecting"));
        if (isAlive) ShowUser();
        if (isAlive) CountOrderMessages();
    });
}

void BrowserCloud::signInAgain() {
    const QString username = ReadProtectedValue("UserName"), password = ReadProtectedValue("Password");
    // Signing in without a form needs both stored values and the user's consent to remember them;
    // a missing setting counts as no.
    if (username.isEmpty() || password.isEmpty() || !ReadIntegerSetting("Cloud", "RememberCloudPassword", 0)) return;
    emit stateChanged(tr("Connecting"));
    m_client.StartOpening({ServerApi(), username, password, {}}, this, [this](const Status& open) {
        // Only failures are handled here. After a success the label comes from FollowSession(),
        // which shows the user's name.
        if (!open)
            emit stateChanged(open.error().kind == Failure::Kind::BadInput ? tr("Login failed")
                                                                           : tr("Connection failed"));
    });
}

void BrowserCloud::showLogin() {
    const auto dimmed = xBackgroundOverlay::ShowScoped(m_window, 0.5);
    CloudLoginForm(m_client, m_window).exec();
}

void BrowserCloud::fillMenu(QMenu& menu) {
    // A path with a leading slash replaces the whole path of ServerApi(), so only scheme, host and
    // port of that address remain.
    const auto page = [](const char* path) { QDesktopServices::openUrl(ServerApi().resolved(QUrl(path))); };
    const bool isOpen = m_client.isSessionOpen();
    if (isOpen) {
        menu.addAction(tr("User Account"), [this] {
            OpenServerPage({{"kind", "ACCOUNT_DASHBOARD"}}, tr("Failed to open profile information."));
        });
        menu.addAction(tr("Notifications"), this, &BrowserCloud::showNotifications);
        // With 3 messages the entry ends in " (3)"; with none nothing is added.
        const QString news = m_orderMessages > 0 ? QString(" (%1)").arg(m_orderMessages) : QString();
        menu.addAction(tr("ZazAdaz") + news, [this] {
            OpenServerPage({{"kind", "ZAZADAZ_PORTAL_SELECTION"}, {"authenticated", true}},
                           tr("Could not open Zazadaz portal."));
        });
        menu.addAction(tr("QV Web"), [this] {
            OpenServerPage({{"kind", "PLANNER"}, {"authenticated", true}}, tr("Could not open planner."));
        });
        QAction* const mails = menu.addAction(tr("Receive email notifications"));
        mails->setCheckable(true);
        // The state is set before `toggled` is connected; the other way round, merely filling the
        // menu would call SetMails(). The same order holds for the log entry below.
        mails->setChecked(m_getsMails);
        connect(mails, &QAction::toggled, this, &BrowserCloud::SetMails);
        QAction* const logs = menu.addAction(tr("Send log files"));
        logs->setCheckable(true);
        logs->setChecked(m_uploadsLogs);
        connect(logs, &QAction::toggled, this, [this](bool may) {
            WriteIntegerSetting("Cloud", "UploadLogs", may);
            FollowLogs();
        });
    } else {
        menu.addAction(tr("Login"), this, &BrowserCloud::showLogin);
    }
    menu.addAction(tr("Reset password"), [page] { page("/auth/forgot-password"); });
    menu.addAction(tr("Settings"), this, &BrowserCloud::settingsWanted);
    AddHelpPages(*menu.addMenu(tr("Help")), &m_client, m_window);
    if (isOpen)
        menu.addAction(tr("Logout"), [this] {
            // Refusing the question keeps the session open; agreeing cancels the transfers before
            // it closes.
            if (mayEnd(tr("Projects are still being sent or fetched. Stop that?"))) m_client.Close();
        });
    else
        menu.addAction(tr("Create new user"), [page] { page("/auth/register"); });
}

void BrowserCloud::OpenServerPage(const QJsonObject& page, const QString& failure, const QString& success) {
    m_client.Start<QString>(ssc::calls::ServerLink(page), this, [=, this](const Result<QString>& address) {
        // The checks run from left to right, so the address is read only if the request succeeded.
        // A failed request, a refused address and a browser that doesn't open lead to the same
        // `failure` text, while success stays silent unless a text was given.
        const bool isOpen = address && IsSafeAddress(*address) && QDesktopServices::openUrl(*address);
        if (!isOpen)
            xError::ShowError(failure, tr("Error"), false, Front());
        else if (!success.isEmpty())
            xError::ShowError(success, tr("Attachments uploaded successfully"), false, Front());
    });
}

bool BrowserCloud::fetchCase(const QString& portal, const QString& folder) {
    const auto dimmed = xBackgroundOverlay::ShowScoped(m_window, 0.5);
    // Any name other than "import_itero" leads to the second portal. `chosen` owns it and outlives
    // the dialog, which refers to it until exec() returns.
    const auto chosen = portal == "import_itero" ? MakeIteroPortal(m_client) : MakeThreeShapePortal(m_client);
    return PortalDialog(*chosen, folder, m_window).exec() == QDialog::Accepted;
}

bool BrowserCloud::mayEnd(const QString& question) {
    if (!m_transfers.isBusy()) return true;
    // Zero is the answer that lets the caller go on. With any other the transfers continue and the
    // caller has to stop.
    if (xError::ShowError(question, tr("Warning"), true, m_window, true) != 0) return false;
    m_transfers.CancelAll();
    return true;
}

void BrowserCloud::FollowSession() {
    // Whoever was signed in before may have seen other patients.
    m_versions.reset();
    // `m_versions` is empty by now, so late answers of the former session no longer match it, and
    // Hear() and FetchPreviews() do nothing until a new session fills it.
    m_transfers.CancelAll();
    m_list.database().clearCloud();
    // The noted dates have to go together with the folder: a date left here would make the fetch
    // of a deleted picture look done.
    m_previews.clear();
    QDir(PreviewFolder()).removeRecursively();
    m_list.setOnline(m_client.isSessionOpen());
    emit onlineChanged(m_client.isSessionOpen());
    m_orderMessages = 0;
    const ssc::User user = m_client.getSessionUser();
    CrashHandler::setUser(user.username);
    CrashHandler::setTag("qv.ssc.username", user.username);
    CrashHandler::setTag("qv.ssc.serverUrl", m_client.isSessionOpen() ? ServerApi().toString() : QString());
    if (!m_client.isSessionOpen()) {
        emit stateChanged(tr("Offline"));
        return;
    }
    // A new object is made even if the same user signs in again, so answers from before still
    // differ by pointer.
    m_versions = std::make_shared<KnownVersions>(m_client.account(), user.name);
    m_getsMails = user.receiveEmailNotifications;
    m_client.Start<void>(ssc::calls::SetUserParameter("language", Languages::Code()), this, [](const Status&) {});
    ShowUser();
    CountOrderMessages();
    // The set starts empty and collects the study names of this one pass over the pages.
    FetchPage(1, std::make_shared<QSet<QString>>());
    CheckLibraries();
    FetchProductionCenters();
}

void BrowserCloud::ShowUser() {
    const ssc::User user = m_client.getSessionUser();
    // Order messages and unread chat messages are added up: 2 and 3 show as " (5)" behind the
    // name, or behind the username if the name is empty.
    int unread = m_orderMessages;
    for (const StudyModel* const study : m_list.database().getStudies())
        if (study->isInCloud()) unread += study->unreadMessages();
    const QString news = unread > 0 ? QString(" (%1)").arg(unread) : QString();
    emit stateChanged((user.name.isEmpty() ? user.username : user.name) + news);
}

void BrowserCloud::Hear(const QString& type, const QJsonObject& message) {
    // Messages that come before FollowSession() has set up the session, or after it ended, are
    // ignored.
    if (!m_versions) return;
    if (type == "NEW_CHAT_MESSAGE") {
        // An open chat dialog or a message of the user's own adds nothing to the unread count.
        if (m_window->findChild<ChatDialog*>() || message["data"]["mine"].toBool()) return;
        // JSON numbers arrive as doubles, which hold whole numbers exactly up to 2^53.
        const auto id = static_cast<qint64>(message["projectId"].toDouble());
        for (StudyModel* const study : m_list.database().getStudies())
            if (study->isInCloud() && study->cloud().id == id) study->setUnreadMessages(study->unreadMessages() + 1);
        return ShowUser();
    }
    // This has to come before the general "PROJECT_" case, which would match a deletion too and
    // merge the deleted study. A whole pass is needed because its end hands over the names still
    // listed, see FetchPage().
    if (type == "PROJECT_DELETED" || type == "patient-list-changed")
        return FetchPage(1, std::make_shared<QSet<QString>>());
    if (type.startsWith("ZAZADAZ_ORDER_")) {
        ssc::PrescriptionOrder order;
        ssc::FromJson(message["data"], order);
        m_list.database().mergeOrders({order});
        return CountOrderMessages();
    }
    if (!type.startsWith("PROJECT_")) return;
    ssc::Project study;
    ssc::FromJson(message["data"], study);
    Merge(study);
}

void BrowserCloud::Merge(const ssc::Project& study) {
    m_list.database().mergeCloud({study}, m_versions);
    const QString shown = m_list.database().shownStudy(study.name);
    // Any study is merged, but only the selected one has its view updated and its previews
    // fetched; others get theirs once they are selected.
    if (m_list.manager().selectedStudyId() != shown) return;
    m_list.updateStudy(shown);
    FetchPreviews(shown);
}

void BrowserCloud::FetchPreviews(const QString& studyId) {
    if (!m_versions) return;
    for (const StudyModel* const study : m_list.database().withOrders(studyId))
        if (study->isInCloud()) FetchPreviewsOf(*study);
}

void BrowserCloud::FetchPreviewsOf(const StudyModel& study) {
    const QString studyId = study.studyInstanceUID();
    for (const ssc::ProjectFile& file : study.cloud().files) {
        if (file.type == "image" || file.type == "thumb") FetchPicture(studyId, file);
        const QString name = CloudBaseName(file.name);
        // The first match decides. "a.mobile.json" doesn't end in ".mobile", so it reaches the
        // third case; a name that matches none gets an empty suffix and is skipped below.
        const QString suffix = file.type == "project_attachment_preview" ? "png"
                               : file.name.endsWith(".mobile")           ? "mobile"
                               : file.name.endsWith(".mobile.json")      ? "mobile.json"
                                                                         : "";
        const ProjectDataModel* const project = Find(studyId, name);
        if (suffix.isEmpty() || !project || !project->project().cloud) continue;
        // One that is here has a picture of its own, until the cloud has another version.
        const ssc::ProjectFile& there = *project->project().cloud;
        if (project->project().isHere && m_versions->Find(studyId, there.name).changeDate == there.file.changeDate)
            continue;
        // A file not met before gets an empty entry here, which differs from any real date. The
        // date is noted before the fetch starts, so selecting the study again meanwhile doesn't
        // start a second one.
        QString& known = m_previews[studyId + '/' + file.name];
        if (known == file.file.changeDate) continue;
        known = file.file.changeDate;
        QDir().mkpath(PreviewFolder(studyId));
        const auto show = [=, this, versions = m_versions](const Status& got) {
            if (got && versions == m_versions) m_list.database().readAgain(studyId, name);
        };
        m_client.Start<void>(ssc::calls::FetchFile(studyId, file, PreviewFolder(studyId) + name + '.' + suffix), this,
                             show);
    }
}

void BrowserCloud::FetchPicture(const QString& studyId, const ssc::ProjectFile& file) {
    // 4,124,672 bytes, a little under 4 MiB. Larger pictures aren't fetched as previews.
    constexpr qint64 largest = 0x3EF000;
    // A thumbnail is looked up by the name of its picture, without the ending, so it isn't fetched
    // when the picture itself is here.
    const QString shown = file.type == "thumb" ? file.name.chopped(qstrlen(thumbnailEnd)) : file.name;
    const FileItemModel* const listed = m_list.database().getFileByName(studyId, shown);
    // The name becomes part of a path below, so one that isFolderName() refuses is left out.
    if ((listed && listed->isHere()) || file.file.size > largest || !isFolderName(file.name)) return;
    QString& known = m_previews[studyId + '/' + file.name];
    if (known == file.file.changeDate) return;
    known = file.file.changeDate;
    QDir().mkpath(PreviewFolder(studyId));
    // It is shown as soon as it has its name.
    const QString path = PreviewFolder(studyId) + file.name, partial = path + ".part";
    const auto show = [=, this, versions = m_versions](const Status& got) {
        // QFile::rename() doesn't replace an existing file, so the former picture has to go before
        // the finished download takes its name.
        QFile::remove(path);
        if (!got || versions != m_versions || !QFile::rename(partial, path)) return;
        m_list.updateStudy(studyId);
        if (auto* const chat = m_window->findChild<ChatDialog*>()) chat->Fetch();
    };
    m_client.Start<void>(ssc::calls::FetchFile(studyId, file, partial), this, show);
}

void BrowserCloud::FetchPage(int page, const std::shared_ptr<QSet<QString>>& seen) {
    constexpr int pageSize = 200;
    const auto show = [=, this, versions = m_versions](const Result<ssc::ProjectPage>& got) {
        if (versions != m_versions) return;  // another session by now
        // A failed page ends the pass before the clearing step, so studies on pages that weren't
        // reached aren't taken for deleted ones.
        if (!got) {
            Succeeded(got, tr("Cloud"), m_window);
            return;
        }
        m_list.database().mergeCloud(got->data, versions);
        for (const ssc::Project& study : got->data) seen->insert(study.name);
        const QString selected = m_list.manager().selectedStudyId();
        // The first page selects a study if none is selected. A selected one is updated only once
        // a page has listed it.
        if (selected.isEmpty())
            m_list.selectFirst();
        else if (seen->contains(selected))
            m_list.updateStudy(selected);
        FetchPreviews(m_list.manager().selectedStudyId());
        // A full page means that more may follow: 450 studies take pages of 200, 200 and 50, while
        // exactly 400 take a third, empty page that ends the pass.
        if (got->data.size() == pageSize) return FetchPage(page + 1, seen);
        // Reached only after the last page, when `seen` holds the names from the whole pass.
        m_list.database().clearCloud(*seen);
        ShowUser();
    };
    m_client.Start<ssc::ProjectPage>(ssc::calls::Projects(page, pageSize), this, show);
}

void BrowserCloud::WhenIdle(std::function<void()> work) {
    m_waiting.push_back(std::move(work));
    // One timer serves the whole queue, and zero means that none runs. Work starts at the next
    // idle tick, not within this call.
    if (!m_timer) m_timer = startTimer(200);
}

void BrowserCloud::timerEvent(QTimerEvent*) {
    // While loading or a modal dialog goes on, the tick passes and the queue stays as it is.
    if (m_loader.isBusy() || QApplication::activeModalWidget()) return;
    // The timer ends one idle tick after the last piece of work; WhenIdle() starts it again.
    if (m_waiting.empty()) {
        killTimer(m_timer);
        m_timer = 0;
        return;
    }
    // The work leaves the queue before it runs. It may open a dialog with an event loop of its
    // own, or queue more work, and a later tick must not find the same entry again.
    const auto work = std::move(m_waiting.front());
    m_waiting.pop_front();
    work();
}
