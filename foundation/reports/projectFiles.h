#pragma once

#include <QStringList>

#include "foundation/reports/CrashHandler.h"

/// The paths that a project at `location` can have in this state.
QStringList getProjectFileList(const QString& location, ViewerCADState state);
