#pragma once

/// What a view shows. The slices lie across x, y and z, in this order.
enum class TViewMode : int { WholeVolume = -1, View3D = 0, Sagittal = 1, Coronal = 2, Axial = 3 };
