/*
 * Turns a link into a UrlOpenContext, checking from the outside in: scheme, path, type, transport
 * version, base64url, then JSON. The first check that fails ends in Refuse, which logs the reason
 * and returns nothing.
 */
#include "cloud/UrlOpenContext.h"

#include <QDebug>
#include <QJsonDocument>
#include <QJsonObject>

namespace {

/// The link without what follows its type: there the secret lies.
std::nullopt_t Refuse(const QUrl& url, const QString& why) {
    const QString type = url.path().section('/', 0, 0, QString::SectionSkipEmpty).left(16);
    qDebug().noquote() << "[UrlParser] Error:" << why << "url=" << url.scheme() + "://" + url.host() + '/' + type;
    return std::nullopt;
}

// "v2" gives 2. A host without a number after the "v", or without the "v", counts as version 1,
// and so does "v0".
int TransportVersion(const QString& host) {
    const int version = host.startsWith('v', Qt::CaseInsensitive) ? host.mid(1).toInt() : 1;
    return version > 0 ? version : 1;
}

}  // namespace

std::optional<UrlOpenContext> UrlOpenContextParser::parse(const QUrl& url) {
    if (!url.isValid()) return Refuse(url, "Invalid QUrl.");
    if (!url.scheme().startsWith("qv-", Qt::CaseInsensitive))
        return Refuse(url, "Unsupported scheme (must start with qv-).");
    // Base64url has no slash, so the payload stays in one piece; further pieces are ignored.
    const QStringList path = url.path(QUrl::FullyDecoded).split('/', Qt::SkipEmptyParts);
    if (path.size() < 2) return Refuse(url, "Malformed path. Expected '/<type>/<base64>'.");
    const QString type = path[0].trimmed().toUpper();
    if (type != "CLOUD" && type != "ZAZADAZ") return Refuse(url, QString("Unknown type '%1'.").arg(path[0]));
    const int version = TransportVersion(url.host(QUrl::FullyDecoded));
    if (version != 1) return Refuse(url, QString("Unsupported transport version v%1.").arg(version));

    const QByteArray payload = QByteArray::fromBase64(path[1].toLatin1(), QByteArray::Base64UrlEncoding);
    if (payload.isEmpty()) return Refuse(url, "Failed to base64url-decode payload (v1).");
    QJsonParseError error;
    const QJsonDocument document = QJsonDocument::fromJson(payload, &error);
    // Qt skips characters that aren't base64 when it decodes, so a damaged payload often shows
    // only here.
    if (!document.isObject()) return Refuse(url, "Invalid JSON payload: " + error.errorString());
    const QJsonObject values = document.object();
    UrlOpenContext context;
    context.serverURL = values["serverURL"].toString();
    context.serverLoginToken = values["serverLoginToken"].toString();
    context.type = type == "CLOUD" ? UrlOpenContext::Type::Cloud : UrlOpenContext::Type::Zazadaz;
    context.studyUID = values["studyUID"].toString();
    context.projectId = values["projectId"].toString();
    // A missing version, or one that isn't a number, counts as 1.
    context.schemaVersion = values["schemaVersion"].toInt(1);
    // Both types need the server's address; the other texts may be empty.
    if (context.serverURL.isEmpty()) return Refuse(url, "Missing 'serverURL' for CLOUD.");
    return context;
}
