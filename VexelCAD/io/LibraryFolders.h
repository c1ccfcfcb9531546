#pragma once

#include <QStringList>

/// Where libraries of a sort lie: those that come with the program, then those that were downloaded.
QStringList LibraryFolders(const QString& sort);
