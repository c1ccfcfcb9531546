#pragma once

/// Tools that draw bodies of voxels in the slices. Panels that edit a volume offer them.
void RegisterSliceTools();
