#include "foundation/paths/server.h"

#include <QSettings>
#include <mutex>

#include "foundation/crypto/ProtectedValues.h"
#include "foundation/paths/Paths.h"

namespace {
// Nobody is reached until a real server is named in the settings.
constexpr char defaultServer[] = "https://cloud.quvero.invalid/api/";

std::mutex sourceMutex;
std::function<QString()> accountServer = [] { return ReadProtectedValue("Server"); };
}  // namespace

void SetAccountServerSource(std::function<QString()> source) {
    const std::lock_guard lock(sourceMutex);
    accountServer = std::move(source);
}

QString GetServerUrl() {
    std::function<QString()> source;
    {
        const std::lock_guard lock(sourceMutex);
        source = accountServer;
    }
    if (const QString account = source ? source() : QString(); !account.isEmpty()) return account;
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
