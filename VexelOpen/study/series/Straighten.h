#pragma once

#include "VexelOpen/study/SeriesReader.h"
#include "VexelOpen/study/series/Vec.h"

/// Turns a stack that lies at an angle, or whose slices lean, into a volume along the patient's axes that holds
/// all of it. Values between voxels are interpolated; what lies outside gets `background`.
Status Straighten(const TMemoryStream& stack, const std::array<int, 3>& counts, const Vec& origin,
                  const std::array<Vec, 3>& steps, std::int16_t background, StudyVolume& volume, Job& job);
