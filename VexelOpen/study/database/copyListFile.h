#pragma once

#include <QString>

#include "foundation/Result.h"

/// Keeps the list under a second name, replacing what that held. Lists are replaced, never changed in place, so
/// another name for the file is enough where the disk knows such.
Status copyListFile(const QString& list, const QString& copy);
