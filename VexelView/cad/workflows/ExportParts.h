#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;

/// One file of a design. The name that the user gives is followed by `ending`.
struct ExportPart {
    QString ending;
    std::function<Status(const QString& path)> write;

    /// "_name.stl"
    static ExportPart Stl(const QString& name, const MeshPtr& mesh);
};

/// Asks where the workflow's parts go and writes each into a file of its own, where the CT lies on the disk. Asks
/// before it replaces any. Tells what was written, or why not, and of `missing` what isn't there.
void ExportParts(const xReconstruction& workflow, const std::vector<ExportPart>& parts, TMainForm& form,
                 const QString& missing = {});
