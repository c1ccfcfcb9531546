#pragma once

#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class QWidget;
class vtkImageData;

struct NamedBone {
    QString name;
    bool isUpper;
    MeshPtr surface;
};
/// Asks for a file, and writes the CT there, beside it a volume in which all bones are marked, those of the upper jaw
/// by 2 and others by 1, and one for each alone.
void ExportBones(const std::vector<NamedBone>& bones, vtkImageData* ct, QWidget* parent);
/// The surface of what a volume file marks, in its place in the patient. Null when the user chose none or it failed,
/// which he knows then.
MeshPtr ImportBone(QWidget* parent);
