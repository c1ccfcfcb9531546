#pragma once

#include <QString>

class vtkCamera;

/// What lies at the edges of a picture of the patient: above, below, left and right of it, a letter each. They are read
/// off the camera, so they hold however it came to look that way. Blank where the patient lies aslant.
/// +x is the patient's left, +y his back, +z his head.
QString SideLetters(vtkCamera& camera);
/// The same for a picture that no camera took: which ways of the patient lead to its right edge and its upper one.
QString SideLetters(const double* right, const double* up);
/// Of a section across the dental arch: cheek (B) and tongue (L) at its left and right. `outwards` leads out of the
/// arch there; without one nothing is told.
QString SectionLetters(const double* right, const double* outwards);
