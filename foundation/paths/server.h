#pragma once

#include <QString>
#include <QUrl>

/// The cloud server's address, normally ending in "/api/": that of the signed-in account, else the
/// one in the settings, else the edition's.
QString GetServerUrl();
/// The same without "/api/" or "/api" at its end.
QString GetServerBaseUrl();
/// The address that calls follow, however the settings write it.
QUrl ServerApi(const QString& server = GetServerBaseUrl());
/// Without a server's address in the settings the program works alone and offers nothing that needs one.
bool HasServer();

/// Passwords and patients' data go only where nobody can read along: by https, or within this computer.
bool IsSafeAddress(const QUrl& address);
