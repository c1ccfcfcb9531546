#pragma once

#include <QString>
#include <optional>
#include <vector>

#include "VexelCAD/library/ml/vec3.h"
#include "foundation/Result.h"

/// A margin line that a scanner or another program stored beside its scan, in the coordinates of the scan's file.
struct StoredMargin {
    int tooth = 0;                    ///< 11 to 48
    std::vector<ml::vec3f> points{};  ///< closed
    std::optional<ml::vec3f> axis{};  ///< out of the tooth
};

/// The margin lines of a folder: from its "qvmargin" files, or else from "scaninfo", "constructioninfo", the newest
/// exported order, or "xyz" files. What is damaged is left out. Fails when nothing is found.
Result<std::vector<StoredMargin>> ReadMarginFiles(const QString& folder);
