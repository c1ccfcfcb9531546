#pragma once

#include <QString>
#include <functional>
#include <optional>
#include <string>

class QObject;
class QWidget;

namespace ssc {
class Client;
}

/// A page that the cloud server makes for the signed-in user.
struct ServerLinkRequest {
    enum Kind { Elearning = 9, HelpdeskTicket = 10, VideoTutorial = 11, RemoteSupport = 12 };
    Kind kind;
    bool usesEditionStyle = true;
    std::optional<std::string> username;
    std::optional<std::string> versionCommit;
};

/// What the help entries need of the cloud client and the dialogs, which install themselves here.
struct HelpServices {
    struct User {
        std::string username;
        bool isElearningEnabled = false;
        std::string elearningURL;
    };
    /// Nothing without a client or an open session.
    std::function<std::optional<User>(ssc::Client*)> sessionUser;
    /// Answers on any thread, with an empty address when there is none.
    std::function<void(ssc::Client*, const ServerLinkRequest&, std::function<void(const QString& url)>)> requestLink;
    /// Tells, now and at each change while `context` lives, whether the server that the user is signed in to answers.
    std::function<void(ssc::Client*, QObject* context, std::function<void(bool isAlive)>)> followLine;
    /// Over the planning window when no parent is given.
    std::function<void(const QString& message, const QString& title, QWidget* parent)> showError;
};

/// The help entries of the toolbars.
namespace HelpSupportUtil {

HelpServices& services();

bool isElearningConfigured(ssc::Client* client);
bool isTicketConfigured();
bool isRemoteSupportConfigured();

void openVideoTutorial(ssc::Client* client);
void openElearning(ssc::Client* client, QWidget* parent);
void openTicket(ssc::Client* client);
void openRemoteSupport(ssc::Client* client);

}  // namespace HelpSupportUtil
