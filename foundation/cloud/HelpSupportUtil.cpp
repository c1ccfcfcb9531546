/*
 * Opens help pages whose addresses come from a server, using functions that other code installs in
 * services(). Each open call first looks for the session's user and reports an error without one;
 * otherwise Open requests the link and shows it in the browser once the answer arrives. The
 * isConfigured queries open nothing.
 */
#include "foundation/cloud/HelpSupportUtil.h"

#include <QDesktopServices>
#include <QObject>
#include <QUrl>

#include "foundation/build/BuildInfo.h"
#include "foundation/paths/edition.h"
#include "foundation/paths/server.h"
#include "foundation/qt/QtUtil.h"

namespace {

using User = HelpServices::User;

std::optional<User> SessionUser(ssc::Client* client) {
    const auto& sessionUser = HelpSupportUtil::services().sessionUser;
    // A null client or a lookup that isn't installed counts as having no session.
    return client && sessionUser ? sessionUser(client) : std::nullopt;
}

void ShowError(const QString& message, QWidget* parent = nullptr) {
    // Without an installed function the error is dropped silently.
    if (const auto& show = HelpSupportUtil::services().showError) show(message, QObject::tr("Not available"), parent);
}

void ShowSessionRequiredError() {
    ShowError(QObject::tr("Cloud session is required to open this link."));
}

void Open(ssc::Client* client, const ServerLinkRequest& request, const QString& failure, QWidget* parent = nullptr) {
    HelpSupportUtil::services().requestLink(client, request, [failure, parent](const QString& address) {
        // The answer may arrive on another thread, but widgets belong to the main one. The copying
        // capture matters, because `address` is a reference that may end with the callback.
        QtUtil::postToMainThread([=] {
            // Only pages: other addresses could start programs.
            const QUrl url(address);
            if (IsSafeAddress(url))
                QDesktopServices::openUrl(url);
            else
                ShowError(failure, parent);
        });
    });
}

}  // namespace

HelpServices& HelpSupportUtil::services() {
    // Returned by reference, so what a caller installs here is seen by all later calls.
    static HelpServices services;
    return services;
}

bool HelpSupportUtil::isElearningConfigured(ssc::Client* client) {
    const auto user = SessionUser(client);
    // The user's address only has to be present; the page opened later comes from the requested
    // link.
    return user && user->isElearningEnabled && !user->elearningURL.empty();
}

bool HelpSupportUtil::isTicketConfigured() {
    // Depends on the vendor compiled in, not on the session, so openTicket still checks for a
    // user.
    return qstrcmp(VendorInfo::VENDOR_ID, "quvero") == 0;
}

bool HelpSupportUtil::isRemoteSupportConfigured() {
    return true;
}

void HelpSupportUtil::openVideoTutorial(ssc::Client* client) {
    if (!SessionUser(client)) return ShowSessionRequiredError();
    Open(client, {ServerLinkRequest::VideoTutorial, true, {}, {}}, QObject::tr("Video tutorial is not available yet."));
}

void HelpSupportUtil::openElearning(ssc::Client* client, QWidget* parent) {
    const QString failure = QObject::tr("E-learning is not available yet");
    // Unlike the other links, a missing session gives the same message as a missing page.
    if (!SessionUser(client)) return ShowError(failure, parent);
    Open(client, {ServerLinkRequest::Elearning, false, {}, {}}, failure, parent);
}

void HelpSupportUtil::openTicket(ssc::Client* client) {
    const auto user = SessionUser(client);
    if (!user) return ShowSessionRequiredError();
    // The username and build go along with the request. A development build names its commit
    // twice, as in 6.development(abc)-abc, because getVersion already contains it.
    Open(client,
         {ServerLinkRequest::HelpdeskTicket, true, user->username,
          BuildInfo::getVersion() + '-' + BuildInfo::getCommitId()},
         QObject::tr("Ticketing is not available yet."));
}

void HelpSupportUtil::openRemoteSupport(ssc::Client* client) {
    if (!SessionUser(client)) return ShowSessionRequiredError();
    Open(client, {ServerLinkRequest::RemoteSupport, true, {}, {}}, QObject::tr("Remote support is not available yet."));
}
