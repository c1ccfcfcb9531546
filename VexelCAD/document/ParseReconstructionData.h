#pragma once

#include <QString>
#include <vector>

#include "VexelCAD/io/project/TMode.h"
#include "foundation/Result.h"

/// What a project's description tells of a reconstruction at once.
struct ReconstructionHeader {
    QString name;
    int type = -1, id = -1;
    unsigned long long hash = 0;
};

/// Those in the files of a project, without what they hold; none when there is no project.
Result<std::vector<ReconstructionHeader>> ParseReconstructionData(const QString& folder, const QString& name,
                                                                  TMode mode);
