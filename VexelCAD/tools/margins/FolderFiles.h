#pragma once

#include <QByteArray>
#include <QFileInfoList>

/// Files that other programs put beside a scan.

/// Those with exactly that suffix, in small letters, by name: so the last one wins wherever the folder lies.
QFileInfoList FilesOfKind(const QString& folder, const QString& kind);
/// Nothing when the file can't be read or is too large to be one of these.
QByteArray ReadWhole(const QString& path);
/// The last one in a file's name, which tells the tooth; 0 without one.
int LastNumber(const QString& name);
