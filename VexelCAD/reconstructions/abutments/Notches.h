#pragma once

#include "VexelCAD/reconstructions/abutments/AbutmentDesign.h"

/// Notches that the user places on abutments: their sizes are in the plans, their bodies among the design's meshes.
namespace AbutmentNotches {

/// Where the user has put it.
inline constexpr Role Notch{"AbutmentNotchId", TCADObjectType::Generic, "Notch"};

/// One more for that tooth's abutment, on the side that looks towards `side`; the user moves it from there.
void Add(Design& design, AbutmentPlans& plans, int tooth, const TAbutmentNotchParams& params, const ml::vec3f& side);
/// The same where the user has put it.
void Put(Design& design, AbutmentPlans& plans, int tooth, const TAbutmentNotchParams& params, const MeshPtr& notch);
/// Its n-th one gets other sizes.
void Change(Design& design, AbutmentPlans& plans, int tooth, std::size_t n, const TAbutmentNotchParams& params);
/// Those of all abutments do.
void ChangeAll(Design& design, AbutmentPlans& plans, const TAbutmentNotchParams& params);
void Remove(Design& design, AbutmentPlans& plans, int tooth, std::size_t n);
void RemoveLast(Design& design, AbutmentPlans& plans, int tooth);
void RemoveAll(Design& design, AbutmentPlans& plans, int tooth);
/// In their order; null where the user has deleted one, or where it is too thin to cut anything.
abutments::Notches Of(const Design& design, const AbutmentPlans& plans, int tooth);

}  // namespace AbutmentNotches
