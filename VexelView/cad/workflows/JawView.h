#pragma once

#include <array>
#include <memory>
#include <span>

#include "VexelCAD/library/ml/vec3.h"

class xPolyData;
class xReconstruction;
struct Role;

/// As the document counts them.
int JawOf(int tooth);
/// Shows the step's objects, those of the other jaw excepted: it would cover the teeth. The tree of objects shows it
/// again.
void ShowOneJaw(const xReconstruction& workflow, int jaw);
/// The scans of the lower and the upper jaw: each design has its `own`, and maybe the one of the `other` jaw.
std::array<std::shared_ptr<xPolyData>, 2> ScansOfJaws(const xReconstruction& workflow, const Role& own,
                                                      const Role& other);
/// From where its teeth are seen, unless the view is on that side already. Once for each step: when undo makes the
/// panel anew, the view stays as the user has turned it.
void LookAtJaw(int jaw);
/// Where both jaws are seen, and the front of a model. `aside`, in degrees: engraved letters have no shade when they
/// are looked at straight.
void LookFromFront(double aside = 0);
/// Out of the view of space, to whoever looks at it.
ml::vec3f TowardsViewer();
/// Brings the points near, with `around` mm of what surrounds them.
void LookAt(std::span<const ml::vec3f> points, double around);
/// What is seen around a tooth that is worked on, in mm.
inline constexpr double AroundTooth = 9;
/// Whether the view has to go to that tooth: panels that follow each other leave it where it is as long as they work on
/// the same one. 0: none.
bool TurnsTo(int tooth);
