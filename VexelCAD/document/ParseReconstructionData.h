#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "VexelCAD/io/StudyFrame.h"
#include "VexelCAD/io/project/TMode.h"
#include "foundation/Result.h"

/// What a project's description tells of a reconstruction at once.
struct ReconstructionHeader {
    QString name;
    int type = -1, id = -1;
    unsigned long long hash = 0;
    std::optional<studyframe::Matrix> plan;  ///< how the plan lay when it was begun; older ones don't tell
};

/// Those in the files of a project, without what they hold; none when there is no project.
Result<std::vector<ReconstructionHeader>> ParseReconstructionData(const QString& folder, const QString& name,
                                                                  TMode mode);
