#pragma once

/// Lets the input mode make the tools that mend meshes.
void RegisterRepairTools();
