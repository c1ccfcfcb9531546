#pragma once

#include <vector>

/// What the menus of a slice view offer, in millimetres: one slice, steps that suit the volume's extent, and a quarter,
/// half and all of it.
std::vector<double> ThicknessValues(double sliceSpacing, double extent);
std::vector<double> SpacingValues(double sliceSpacing, double extent);
