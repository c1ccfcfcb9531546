#pragma once

#include <optional>

#include "VexelOpen/study/importDir.h"

class QWidget;

/// Imports files, folders and ZIP archives with a progress window that can cancel, asks what only the user
/// can decide, and tells what was refused. Nothing when nothing was added.
std::optional<ImportReport> RunImport(TDatabase& database, ImportRequest request, QWidget* parent);
