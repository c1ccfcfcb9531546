#pragma once

#include <functional>

class QWidget;
class vtkMatrix4x4;
class xMeshLabel;

/// Shows a surface where a match brings it, in colours that tell how far it lies from the other one, with the figures
/// of all of it or of a region that the user draws around. True when he agrees. `move` leads from where the object
/// stands, in the world. Unless the match `isSure` he is warned that the scans may be of two patients.
bool ShowRegistrationErrorDialog(const xMeshLabel& from, const xMeshLabel& to, vtkMatrix4x4* move, bool isSure = true);

/// The window that the views are in keeps pictures of them.
void OfferRegistrationPictures(std::function<void(QWidget* view)> save);
