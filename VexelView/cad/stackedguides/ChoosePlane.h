#pragma once

#include <vector>

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;
class xVisualObject;

/// One of the plan's reference planes. The user is only asked when there are several. Null when none was chosen.
MeshPtr ChoosePlannedPlane(TMainForm& form);
/// One of the planes that designs of the project have, except that one.
MeshPtr ChoosePlane(const xVisualObject* except, TMainForm& form);
/// Four places around the middle of a flat body.
std::vector<ml::vec3d> PlacesOn(xPolyData& plane);
