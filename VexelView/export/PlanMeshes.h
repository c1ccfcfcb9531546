#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "foundation/Result.h"

class TObject3DCollection;
class TRawData;

/// What becomes of the plan's visible bodies.
enum class MeshSet {
    Anatomy,   ///< nerves and scans, a file each
    Separate,  ///< every body in a file of its own
    Grouped,   ///< a file for each kind of body; nerves and scans by themselves
};

/// One file: what follows the chosen name, and what is in it. It must go before the plan changes.
struct PlanFile {
    QString Suffix;
    std::function<QByteArray()> Content;
};
/// Binary STL in patient millimetres. With the grouped ones come a file for navigation, and PLY for surfaces with
/// colours.
std::vector<PlanFile> PlanFiles(const TObject3DCollection& items, const TRawData& volume, MeshSet set);

/// `overwrite` is asked once, before the first file that is there already; when it says no, all such files stay.
/// Returns how many were written.
Result<int> WriteFiles(const QString& stem, const std::vector<PlanFile>& files, const std::function<bool()>& overwrite);
