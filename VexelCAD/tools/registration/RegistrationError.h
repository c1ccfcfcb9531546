#pragma once

class vtkMatrix4x4;
class xMeshLabel;

/// Shows a surface where a match brings it, in colours that tell how far it lies from the other one, with the figures.
/// True when the user agrees. `move` leads from where the object stands, in the world.
bool ShowRegistrationErrorDialog(const xMeshLabel& from, const xMeshLabel& to, vtkMatrix4x4* move);
