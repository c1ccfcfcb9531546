#pragma once

#include <QString>
#include <functional>
#include <vector>

#include "VexelView/items/ExportFrame.h"
#include "foundation/Result.h"

class TObject3D;
class TObject3DCollection;

/// What leaves the plan together. Bodies that are hidden now come along.
enum class MeshSet {
    Anatomy,  ///< scans and canals, a file each
    Guide,    ///< guides and models, a file each
    CadCam,   ///< what a prosthesis is designed on: the jaw, the scan abutments and the axes of the abutments
    All,      ///< a file for each kind of part that implants and pins have; nerves and surfaces by themselves
};

/// The surgical guides and models of a plan.
std::vector<const TSurface*> FindGuides(const TObject3DCollection& items);

/// The surfaces that leave with the set.
std::vector<const TObject3D*> ObjectsIn(MeshSet set, const TObject3DCollection& items);

/// One file: what follows the chosen name, and what is in it. It must go before the plan changes.
struct PlanFile {
    QString Suffix;
    std::function<QByteArray()> Content;
};
/// Binary STL in millimetres. With all of them come a file for navigation, and PLY for surfaces with colours.
std::vector<PlanFile> PlanFiles(const TObject3DCollection& items, const TRawData& volume, MeshSet set,
                                const ExportFrame& frame = {});

/// `overwrite` is asked once, before the first file that is there already; when it says no, all such files stay.
/// Returns how many were written.
Result<int> WriteFiles(const QString& stem, const std::vector<PlanFile>& files, const std::function<bool()>& overwrite);
