#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;

/// Where it lies in the patient: one of the project, or from a file that the user chooses. Null when he did neither.
MeshPtr ChooseProsthesis(const QString& title, const QString& import, TMainForm& form);
