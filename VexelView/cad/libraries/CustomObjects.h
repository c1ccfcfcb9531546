#pragma once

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

}  // namespace CustomObjects
