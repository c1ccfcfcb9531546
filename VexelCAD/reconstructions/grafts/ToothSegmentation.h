#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Teeth of the patient's CT, with their roots, by their numbers.
struct ToothDesign : Design {};

namespace ToothSegmentation {

inline constexpr Role SegmentedTooth{"SegmentedToothId", TCADObjectType{130}, "Segmented Tooth"};

extern const Workflow<ToothDesign> Table;

std::map<int, MeshPtr> TeethOf(const ToothDesign& design);

/// In place of those that the jaw had.
Act<ToothDesign> TakeJaw(bool upper, const std::map<int, MeshPtr>& teeth);
/// In place of those with the same numbers; null: that one goes.
Act<ToothDesign> TakeTeeth(const std::map<int, MeshPtr>& teeth);
/// The new number of each tooth; 0: it goes.
Act<ToothDesign> Renumber(const std::map<int, int>& numbers);

void Register();

}  // namespace ToothSegmentation
