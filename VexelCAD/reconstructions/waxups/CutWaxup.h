#pragma once

#include <memory>

#include "VexelCAD/reconstructions/engine/Design.h"

namespace WaxupWorkflow {

/// Takes off each jaw's waxup what reaches into that scan, or comes nearer to it than `offset` mm. `cut` counts those
/// that changed.
Act<Design> CutWaxup(const Role& scan, float offset, float roundness, std::shared_ptr<int> cut);

}  // namespace WaxupWorkflow
