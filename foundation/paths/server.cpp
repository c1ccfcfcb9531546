#include "foundation/paths/server.h"

#include <QSettings>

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
    for (const char* tail : {"/api/", "/api"})
        if (url.endsWith(tail)) return url.chopped(static_cast<int>(qstrlen(tail)));
    return url;
}
