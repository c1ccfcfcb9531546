#pragma once

#include "VexelCAD/reconstructions/engine/Workflows.h"

/// Shows how far scans or finished work differ from an existing prosthesis.
namespace CompareWorkflow {

/// What is compared, by numbers from 1.
inline constexpr Role Generic{"ComparedId", TCADObjectType::Generic, "Generic"};

const Workflow<Design>& Table();
void Register();

}  // namespace CompareWorkflow
