#pragma once

#include <memory>

class xMeshLabel;
class xObject;

/// The mesh that a tool is started for, or without one the first that is selected; null when there is none.
xMeshLabel* GetMeshToEdit(const std::unique_ptr<xObject>& parameters);
/// Lets the input mode make the tools that cut meshes.
void RegisterCuttingTools();
