#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

class xMeshLabel;

/// The object's mesh where it lies in the patient, with its colours. It may share arrays with the document, but is
/// never the mesh that the views draw.
MeshPtr PatientMesh(const xMeshLabel& object);
/// Whether both surfaces have their points at the same places, in the same order. `within`: in mm.
bool HaveSamePoints(xPolyData& a, xPolyData& b, float within);
