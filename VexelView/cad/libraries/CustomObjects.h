#pragma once

#include <QString>

#include "VexelCAD/document/drawing/ObjectTypes.h"

class QMenu;
class TMainForm;
class xVisualObject;

/// The objects that the user keeps for other patients.
namespace CustomObjects {

/// "Save To Library" for meshes.
void AddEntries(QMenu& menu, const xVisualObject& object);
/// Puts one that the user chooses into the CAD project, into the middle of the view.
void Load(TMainForm& form);
/// The same with a simple body.
void AddPrimitive(TMainForm& form);
/// As an object of that kind and name, on which its number is returned; -1 when the user cancels.
int AddPrimitive(TMainForm& form, TCADObjectType type, const QString& name);

}  // namespace CustomObjects
