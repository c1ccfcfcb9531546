#pragma once

#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class QWidget;
class vtkImageData;

struct MarkedBody {
    QString name;
    short mark;  ///< of its voxels
    MeshPtr surface;
};
/// Asks for a file, and writes the CT there, beside it a volume in which all bodies are marked.
struct MarkedFiles {
    QString name, all;  ///< proposed for the CT's file, and added to that for the marks
    bool each;          ///< with another volume for each body alone
};
void ExportBodies(const std::vector<MarkedBody>& bodies, const MarkedFiles& files, vtkImageData* ct, QWidget* parent);
/// The surface of what a volume file marks, in its place in the patient. Null when the user chose none or it failed,
/// which he knows then.
MeshPtr ImportBone(QWidget* parent);
