#pragma once

#include <QString>
#include <functional>

#include "VexelCAD/reconstructions/engine/Workflows.h"

class QWidget;

/// Workflows that begin with what another program has written into a folder, in place of scans.
namespace FolderImport {

/// Asks for the folder, and reads it.
using Read = std::function<Result<WorkflowCase>(QWidget* parent)>;
/// `element`: the workflow's name in projects.
void Register(const QString& element, Read read);
/// Empty for other workflows.
Read Find(const QString& element);

}  // namespace FolderImport
