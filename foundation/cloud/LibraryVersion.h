#pragma once

#include <QString>

/// Which of the server's versions of a library this folder holds; empty for one from elsewhere.
QString LibraryVersion(const QString& folder);
bool NoteLibraryVersion(const QString& folder, const QString& version);
