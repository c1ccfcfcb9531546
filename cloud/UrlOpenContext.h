#pragma once

#include <QString>
#include <QUrl>
#include <optional>

/// What a link of the program's own scheme asks for: a project on a server, and a token that signs in there. The token
/// is a secret.
struct UrlOpenContext {
    enum class Type { Cloud = 0, Zazadaz = 1 };
    QString serverURL;
    QString serverLoginToken;
    Type type = Type::Cloud;
    QString studyUID;
    QString projectId;
    int schemaVersion = 1;
};

namespace UrlOpenContextParser {
/// "qv-...://v1/CLOUD/" and a JSON object in base64url. Nothing for any other link; the log then says why.
std::optional<UrlOpenContext> parse(const QUrl& url);
}  // namespace UrlOpenContextParser
