#pragma once

#include "VexelCAD/reconstructions/teeth/SetupWorkflow.h"

/// Makes a library of a patient's own teeth: those of the fuller side are separated from both scans and put right, then
/// mirrored to the other side.
namespace TeethLibraryWorkflow {

enum Step : int { Placement = 0, Chain = 1, Directions = 2, Gingiva = 3, Separation = 5 };

extern const Workflow<SetupDesign> Table;

/// Of both jaws.
Act<SetupDesign> SetMirror(teeth::Midline plane);
Act<SetupDesign> SetDirection(int jaw, int tooth, ml::vec3d direction);
/// In which a tooth comes off.
ml::vec3d DirectionOf(const SetupDesign& design, int tooth);

void Register();

}  // namespace TeethLibraryWorkflow
