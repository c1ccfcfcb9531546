#pragma once

#include <map>

#include "VexelCAD/reconstructions/engine/Design.h"

class QWidget;
class vtkImageData;

/// Asks for a file, and writes the CT there, beside it a volume in which all bones are marked, and one for each alone.
void ExportBones(const std::map<int, MeshPtr>& bones, vtkImageData* ct, QWidget* parent);
/// The surface of what a volume file marks, in its place in the patient. Null when the user chose none or it failed,
/// which he knows then.
MeshPtr ImportBone(QWidget* parent);
