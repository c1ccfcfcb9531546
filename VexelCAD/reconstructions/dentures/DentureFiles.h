#pragma once

#include "VexelCAD/reconstructions/crowns/ConstructionWriter.h"
#include "VexelCAD/reconstructions/dentures/DentureWorkflow.h"

/// A mesh that a milling partner gets of a finished denture.
struct DentureFile {
    QString name;
    MeshPtr mesh;
    const char* type = "";  ///< by which the partner's program knows it
    QString part;           ///< for people
};

namespace DentureFiles {

/// All of it, but not the scan of the other jaw.
DentureDesign Moved(DentureDesign design, const teeth::ToothPose& way);
/// As it lies in files: upper dentures are turned over, so that both jaws are milled from above, and imported ones lie
/// where they lay in the other program.
DentureDesign Laid(DentureDesign design);
/// Teeth that can be bought ready-made get none; `bought` counts them.
std::vector<DentureFile> Find(const DentureDesign& design, int& bought);

/// What belongs to the files, as XML. Their names begin with `stem`.
QByteArray MakeInfo(const std::vector<DentureDesign>& designs, const QString& stem,
                    ConstructionFormat format = ConstructionFormat::ProductionMetadata);

/// The margins and axes of the teeth of a denture of several materials, with a line for each point.
QByteArray MakePoints(const DentureDesign& design);
/// The same of the line between its top and its bottom; empty without one.
QByteArray MakeTopMargin(const DentureDesign& design);

/// Whether it has ready-made teeth, which aren't produced, and each of them by itself.
bool HasBoughtTeeth(const DentureDesign& design);
/// Whether all teeth are of one library of the maker for whose teeth denture guides are meant.
bool AreGenuine(const std::vector<DentureDesign>& designs);

/// "Mandible" or "Maxilla", in files.
QString JawName(const DentureDesign& design);

}  // namespace DentureFiles
