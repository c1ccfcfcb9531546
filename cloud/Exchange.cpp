/*
 * Carries out one HTTP request on the network's thread and hands the outcome to a caller who waits
 * on another. The constructor builds the address and Begin sends; Read gathers the bytes in the
 * target file or in memory, End goes back to Begin for a redirect or lets Received judge the
 * reply, and Give publishes the result. Give also deletes the object, so it has to be made with
 * new on a thread with an event loop. The threads share just the Outcome: isCancelled is read
 * here, the rest is written here.
 */
#include "cloud/Exchange.h"

#include <QHttpMultiPart>
#include <QJsonArray>
#include <QUrlQuery>

#include "foundation/paths/server.h"

namespace ssc {

namespace {

constexpr int longestSilence = 30000, mostRedirects = 5;
// 256 << 20 is 268435456 bytes, the limit for an answer that Read keeps in m_body; what goes to a
// file isn't bound by it.
constexpr qint64 largestInMemory = 256 << 20;

Failure Io(const char* text) {
    return {Failure::Kind::Io, text};
}

bool IsSameOrigin(const QUrl& a, const QUrl& b) {
    const auto port = [](const QUrl& url) { return url.port(url.scheme() == "https" ? 443 : 80); };
    return a.scheme() == b.scheme() && a.host() == b.host() && port(a) == port(b);
}

/// Null when the file can't be opened.
QHttpMultiPart* Form(const Request& request) {
    auto* const form = new QHttpMultiPart(QHttpMultiPart::FormDataType);
    for (const auto& [name, value] : request.values) {
        QHttpPart part;
        part.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; name=\"" + name + '"');
        part.setBody(value.toUtf8());
        form->append(part);
    }
    if (request.upload.isEmpty()) return form;
    // The form owns the file, so the file stays open as long as the form lives: the part reads
    // from it during the upload instead of holding its bytes.
    auto* const file = new QFile(request.upload, form);
    if (!file->open(QIODevice::ReadOnly)) {
        delete form;
        return nullptr;
    }
    QHttpPart part;
    part.setHeader(QNetworkRequest::ContentDispositionHeader, "form-data; name=\"file\"; filename=\"file\"");
    part.setHeader(QNetworkRequest::ContentTypeHeader, "application/octet-stream");
    part.setBodyDevice(file);
    form->append(part);
    return form;
}

// A value that is neither array nor object becomes "{}".
QByteArray Text(const QJsonValue& json) {
    return (json.isArray() ? QJsonDocument(json.toArray()) : QJsonDocument(json.toObject()))
        .toJson(QJsonDocument::Compact);
}

/// The server's refusals, as the user reads them.
Failure Refusal(const Answer& answer) {
    static const QHash<QString, const char*> texts = {
        {"already-shared", "Project already shared with this user"},
        {"cant-share-with-self", "You can't share project with yourself"},
        {"cant-share-with-owner", "User is the owner of this project"},
        {"user-not-found", "There is no user with this e-mail address."},
        {"too-many-patients", "Too many patients. Please delete some cloud patients before creating a new one."},
        {"too-many-projects", "You have reached the maximum number of projects. Please contact support!"},
        {"changed-meanwhile", "Somebody has changed the project in the cloud meanwhile."}};
    // A body that isn't JSON, or has no "error", gives an empty code. That isn't in the table, so
    // value() returns null and the status decides.
    const QString code = QJsonDocument::fromJson(answer.body).object()["error"].toString();
    if (const char* text = texts.value(code)) return {Failure::Kind::BadInput, text};
    if (answer.status == 401) return {Failure::Kind::BadInput, "Not authenticated. Check username/password"};
    // A portal says so of single files that it doesn't give.
    if (answer.status == 400) return {Failure::Kind::BadFile, "The server has refused this (400)."};
    if (answer.status == 404) return {Failure::Kind::NotFound, "The server doesn't have this any more."};
    return {Failure::Kind::Io, "The server has refused this (" + std::to_string(answer.status) + ")."};
}

}  // namespace

Exchange::Exchange(QNetworkAccessManager& network, const Request& request, const QUrl& server, const QString& sessionId,
                   std::shared_ptr<Outcome> outcome)
    : m_network(network),
      m_request(request),
      m_server(server),
      m_sessionId(sessionId),
      m_outcome(std::move(outcome)),
      m_target(request.download) {
    // Cancelling only sets a flag and raises no signal, so timerEvent looks at it every 50 ms.
    startTimer(50);
    QUrl address = server.resolved(QUrl(request.path));
    if (!request.isPost && !request.values.isEmpty()) {
        QUrlQuery query;
        // Encoded beforehand because QUrlQuery leaves a plus sign as it is, and servers commonly
        // read that as a space: "1+1" goes out as "1%2B1".
        for (const auto& [name, value] : request.values)
            query.addQueryItem(name, QString::fromLatin1(QUrl::toPercentEncoding(value)));
        address.setQuery(query);
    }
    Begin(address);
}

// Runs for the first address and again for each redirect, so the address check, the opening of the
// file and the choice of the token are repeated for every hop.
void Exchange::Begin(const QUrl& address) {
    if (!IsSafeAddress(address)) return Give(tl::unexpected(Io("There is no safe connection to the server.")));
    if (!m_request.download.isEmpty() && !m_target.open(QIODevice::WriteOnly))
        return Give(tl::unexpected(Io("The file can't be written.")));
    QNetworkRequest request(address);
    // This limits the silence, not the whole transfer: a long download goes on as long as bytes
    // keep moving.
    request.setTransferTimeout(longestSilence);
    // Qt must not follow redirects itself, since End counts them and the token is decided anew for
    // each address.
    request.setAttribute(QNetworkRequest::RedirectPolicyAttribute, QNetworkRequest::ManualRedirectPolicy);
    request.setAttribute(QNetworkRequest::CookieLoadControlAttribute, QNetworkRequest::Manual);
    request.setAttribute(QNetworkRequest::CookieSaveControlAttribute, QNetworkRequest::Manual);
    const bool isOther = !m_request.token.isEmpty();
    const QString& token = isOther ? m_request.token : m_sessionId;
    // The session's token goes only to the server's origin. A request's own token goes only to the
    // origin of its path, which may be a full address elsewhere. After a redirect to another
    // origin the header is left out.
    if (!token.isEmpty() && IsSameOrigin(address, isOther ? m_server.resolved(QUrl(m_request.path)) : m_server))
        request.setRawHeader("Authorization", "Bearer " + token.toUtf8());
    if (!m_request.verb.isEmpty()) {
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        m_reply = m_network.sendCustomRequest(request, m_request.verb, m_request.json ? Text(*m_request.json) : "");
    } else if (!m_request.isPost) {
        m_reply = m_network.get(request);
    } else if (m_request.json) {
        request.setHeader(QNetworkRequest::ContentTypeHeader, "application/json");
        m_reply = m_network.post(request, Text(*m_request.json));
    } else {
        QHttpMultiPart* const form = Form(m_request);
        if (!form) return Give(tl::unexpected(Io("The file can't be read.")));
        m_reply = m_network.post(request, form);
        // The form is read while the request is being sent, so it must live as long as the reply;
        // the reply in turn goes with this object.
        form->setParent(m_reply);
    }
    m_reply->setParent(this);
    const auto report = [this](qint64 done, qint64 all) {
        // Qt gives -1 as the total when it isn't known; the progress then stays as it was. 30 of
        // 120 bytes give 0.25.
        if (all > 0) m_outcome->progress = static_cast<double>(done) / static_cast<double>(all);
    };
    if (!m_request.upload.isEmpty()) connect(m_reply, &QNetworkReply::uploadProgress, this, report);
    if (!m_request.download.isEmpty()) connect(m_reply, &QNetworkReply::downloadProgress, this, report);
    connect(m_reply, &QNetworkReply::readyRead, this, &Exchange::Read);
    connect(m_reply, &QNetworkReply::finished, this, &Exchange::End);
}

void Exchange::timerEvent(QTimerEvent*) {
    // Aborting makes the reply finish, so a cancelled request takes the usual way through End to
    // Give. Before the first sending m_reply is null.
    if (m_outcome->isCancelled && m_reply && m_reply->isRunning()) m_reply->abort();
}

void Exchange::Read() {
    // Only the content of a 200 goes to the file. The body of a refusal or redirect stays in
    // memory, where Refusal can look for its code.
    const bool isContent = m_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt() == 200;
    // An aborted reply is closed already when End calls this once more.
    const QByteArray bytes = m_reply->isOpen() ? m_reply->readAll() : QByteArray();
    if (isContent && m_target.isOpen()) {
        if (m_target.write(bytes) != bytes.size()) m_reply->abort();
    } else if (m_body.size() + bytes.size() <= largestInMemory) {
        m_body += bytes;
    } else {
        m_reply->abort();
    }
}

void Exchange::End() {
    // Bytes may still be waiting when the reply finishes.
    Read();
    const QUrl next = m_reply->attribute(QNetworkRequest::RedirectionTargetAttribute).toUrl();
    // What was posted isn't sent to another place.
    if (!next.isEmpty() && !m_request.isPost && ++m_redirects <= mostRedirects) {
        const QUrl address = m_reply->url().resolved(next);
        m_reply->deleteLater();
        m_body.clear();
        // An open file can't be opened again; Begin reopens it and thereby empties it.
        m_target.close();
        return Begin(address);
    }
    Give(Received());
}

Result<Answer> Exchange::Received() {
    // Cancelling comes first because an abort leaves an error in the reply too. The server's
    // refusal comes before the reply's error, as it tells more. Status 0 means that no HTTP answer
    // came.
    if (m_outcome->isCancelled) return Cancelled();
    const Answer answer{m_reply->attribute(QNetworkRequest::HttpStatusCodeAttribute).toInt(), m_body};
    const bool isOwn = m_request.token.isEmpty() && IsSameOrigin(m_reply->url(), m_server);
    // A 401 speaks of the session only if the session's token was used at the server itself, not
    // with a request's own token or after a redirect elsewhere.
    m_outcome->isSignedOut = answer.status == 401 && isOwn;
    if (answer.status != 0 && answer.status != 200) return tl::unexpected(Refusal(answer));
    if (m_target.error() != QFile::NoError) return tl::unexpected(Io("The file can't be written."));
    if (m_reply->error() != QNetworkReply::NoError) {
        const bool wasThere =
            answer.status != 0 || m_outcome->progress > 0 || m_reply->error() == QNetworkReply::RemoteHostClosedError;
        return tl::unexpected(Io(wasThere ? "The connection to the server was lost." : "Server is not reachable."));
    }
    // QFile buffers, so a full disk may show only here. It has to be found before Give closes the
    // file.
    if (m_target.isOpen() && !m_target.flush()) return tl::unexpected(Io("The file can't be written."));
    return answer;
}

// The file is closed, or removed after a failure, before the result is published, so the waiting
// caller finds it in its final state. Deletion is deferred because this can run inside the
// constructor or a signal of the reply.
void Exchange::Give(Result<Answer> result) {
    m_target.close();
    if (!result && !m_request.download.isEmpty()) m_target.remove();
    {
        const std::lock_guard lock(m_outcome->mutex);
        m_outcome->result = std::move(result);
    }
    m_outcome->ended.notify_all();
    deleteLater();
}

}  // namespace ssc
