#pragma once

#include <QString>

/// The cloud server's address, normally ending in "/api/": that of the signed-in account, else the
/// one in the settings, else the edition's.
QString GetServerUrl();
/// The same without "/api/" or "/api" at its end.
QString GetServerBaseUrl();
