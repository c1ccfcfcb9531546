#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "foundation/Result.h"

class TObject3DCollection;
class TPolyObjectVTK;
class TRawData;

/// What becomes of the plan's visible bodies.
enum class MeshSet {
    Anatomy,   ///< nerves and scans, a file each
    Separate,  ///< every body in a file of its own
    Grouped,   ///< a file for each kind of body; nerves and scans by themselves
};

/// One mesh file: what follows the chosen name, and the bodies in it.
struct MeshFile {
    QString Suffix;
    std::vector<const TPolyObjectVTK*> Bodies;
};
std::vector<MeshFile> MeshFiles(const TObject3DCollection& items, MeshSet set);

/// Writes binary STL in patient millimetres, `stem` + suffix + ".stl". `overwrite` is asked once, before the first file
/// that is there already; when it says no, all such files stay. Returns how many were written.
Result<int> WriteMeshes(const QString& stem, const std::vector<MeshFile>& files, const TRawData& volume,
                        const std::function<bool()>& overwrite);
