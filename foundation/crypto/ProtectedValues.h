#pragma once

#include <QString>

/// Passwords and keys of this user, enciphered on the disk. The key lies outside the data folder, so
/// copies and backups of that folder don't reveal them. Any thread may call.

/// Empty when there is no such value or the store can't be read.
QString ReadProtectedValue(const QString& key);
/// An empty value removes the key. False when nothing could be stored.
bool WriteProtectedValue(const QString& key, const QString& value);
