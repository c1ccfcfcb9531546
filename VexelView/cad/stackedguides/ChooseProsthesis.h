#pragma once

#include "VexelCAD/reconstructions/engine/Design.h"

class TMainForm;

/// A surface of one of these types, where it lies in the patient: one of the project, or from a file that the user
/// chooses. Null when he did neither.
MeshPtr ChooseSurface(const QString& title, const QString& import, const std::vector<TCADObjectType>& types,
                      TMainForm& form);
MeshPtr ChooseProsthesis(const QString& title, const QString& import, TMainForm& form);
