#pragma once

#include "VexelCAD/reconstructions/shells/PreOpDesign.h"

/// Virtual preparations of teeth that still stand whole, and crowns or shells over them before anything is ground.
namespace ThimblePreOp {

/// The jaw as it will be then.
inline constexpr Role Thimble{"ThimbleMergedId", TCADObjectType{107}, "Thimble Merged"};

/// For a printer.
inline constexpr Role PrintedModel{"ThimbleModelId", TCADObjectType::Model, "Thimble Model"};

const WorkflowTable& Table();

/// Prepares that tooth anew, or all.
Act<CrownDesign> Shrink(const TAbutmentParams& params, std::optional<int> tooth = {});
/// Its crown comes off along another direction, and so do those of its bridge.
Act<CrownDesign> Redirect(int tooth, const ml::vec3f& direction);

void Register();

}  // namespace ThimblePreOp
