/*
 * Picks the cloud server's address, brings it into the form that calls need and judges whether it
 * may be used.
 */
#include "foundation/paths/server.h"

#include <QSettings>
#include <QUrl>

#include "foundation/crypto/ProtectedValues.h"
#include "foundation/paths/Paths.h"

// Nobody is reached until a real server is named in the settings.
static constexpr char defaultServer[] = "https://cloud.quvero.invalid/api/";

QString GetServerUrl() {
    if (const QString account = ReadProtectedValue("Server"); !account.isEmpty()) return account;
    return QSettings(HOMEDIR + "options.ini", QSettings::IniFormat)
        .value("Cloud/CloudServerName", defaultServer)
        .toString();
}

QString GetServerBaseUrl() {
    QString url = GetServerUrl();
    // Both "host/api/" and "host/api" give "host"; an address with neither ending is returned as
    // it is.
    for (const char* tail : {"/api/", "/api"})
        if (url.endsWith(tail)) return url.chopped(static_cast<int>(qstrlen(tail)));
    return url;
}

QUrl ServerApi(const QString& server) {
    QString base = server.trimmed();
    while (base.endsWith('/')) base.chop(1);
    // After the trimming above, "host", "host//" and "host/api" all end up as "host/api/".
    return base.endsWith("/api") ? base + '/' : base + "/api/";
}

bool HasServer() {
    // The built-in address uses https and would pass the first test, so it has to be ruled out by
    // comparison.
    return IsSafeAddress(GetServerUrl()) && GetServerUrl() != defaultServer;
}

bool IsSafeAddress(const QUrl& address) {
    const QString host = address.host();
    // QUrl gives the host in lower case and an IPv6 address without brackets, so these plain
    // comparisons are enough.
    const bool isOwnComputer = host == "localhost" || host == "127.0.0.1" || host == "::1";
    return address.isValid() && !host.isEmpty() &&
           (address.scheme() == "https" || (isOwnComputer && address.scheme() == "http"));
}
