#pragma once

#include <QDomDocument>
#include <QStringList>
#include <optional>

/// Libraries of implants and of analogs have a folder each, with a description that may be enciphered. Those
/// subfolders, at any depth, that hold one.
QStringList FindLibraryFolders(const QStringList& folders);
/// Nothing when it can't be read, or isn't what its maker signed.
std::optional<QDomDocument> ReadLibraryDescription(const QString& folder);
