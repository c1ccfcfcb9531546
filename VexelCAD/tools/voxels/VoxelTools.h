#pragma once

/// Lets the input mode make the tools that work on volumes.
void RegisterVoxelTools();
